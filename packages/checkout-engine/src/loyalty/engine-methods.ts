import type { Fixed } from '@kavru/decimal/fixed';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, writes } from '../contexts.ts';
import {
  earnLoyaltyInTx,
  ledgerBalance,
  listLoyaltyLedger,
  type PointsChange,
  type PointsRefunded,
  type ReturnedSaleRow,
  refundLoyaltyTenderInTx,
  reverseLoyaltyInTx,
} from './points-ledger.ts';
import { checkLoyaltyTender, loyaltySpendable } from './redemption.ts';
import {
  getLoyaltyProgram,
  getRedemptionSettings,
  setLoyaltyProgram,
  setLoyaltyRedemption,
} from './settings.ts';

export const loyaltyMethods = {
  getLoyaltyProgram: reads(getLoyaltyProgram),
  setLoyaltyProgram: writes(setLoyaltyProgram),
  getLoyaltyRedemption: reads(getRedemptionSettings),
  setLoyaltyRedemption: writes(setLoyaltyRedemption),

  // A customer's points
  getLoyaltyBalance: reads(ledgerBalance),
  listLoyaltyLedger: reads(listLoyaltyLedger),
  loyaltySpendable: reads(loyaltySpendable),

  // Inside the transaction of a sale or a return
  checkLoyaltyTender: reads(checkLoyaltyTender),
  earnLoyaltyInTx(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string,
    saleId: string,
    paid: Fixed,
    staffId: string,
    at: string,
  ): PointsChange | null {
    return earnLoyaltyInTx(this.db, { tenantId, customerId, saleId, paid, staffId, at });
  },
  reverseLoyaltyInTx(
    this: CheckoutEngine,
    tenantId: string,
    sale: ReturnedSaleRow,
    returnId: string,
    staffId: string,
    at: string,
  ): PointsChange | null {
    return reverseLoyaltyInTx(this.db, { tenantId, sale, returnId, staffId, at });
  },
  refundLoyaltyTenderInTx(
    this: CheckoutEngine,
    tenantId: string,
    sale: ReturnedSaleRow,
    returnId: string,
    available: Fixed,
    staffId: string,
    at: string,
  ): PointsRefunded | null {
    return refundLoyaltyTenderInTx(this.db, { tenantId, sale, returnId, available, staffId, at });
  },
};
