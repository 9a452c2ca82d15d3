import type { ReturnLineRequest } from '@kavru/checkout-engine/returns/return-request';

/**
 * What a shop with several tills asks of the cloud around a sale or a return, so that two tills never lend the same
 * credit, spend the same points or take the same goods back.
 */
export interface SharedTillHooks {
  /** Reserves the lines of a sale that another till made; refuses when that cannot be done. */
  beforeReturn(request: {
    returnId: string;
    originalSaleId: string;
    lines: ReturnLineRequest[];
  }): Promise<void>;
  /**
   * Tops this till's share of the customer's credit up, and gives the cloud's code when it got none. Never fails: the
   * engine judges what it has.
   */
  beforeCreditSale(customerId: string, creditAmount: string): Promise<string | null>;
  /** Tops this till's share of the customer's points up. Never fails. */
  beforeLoyaltySpend(customerId: string, points: number): Promise<void>;
  /** Points that the cloud could still grant, or null when it cannot be asked. */
  loyaltyAvailable(customerId: string): Promise<number | null>;
  /** Gives an unspent share of points back, without anybody waiting for it. */
  releaseLoyaltyShare(customerId: string): void;
}
