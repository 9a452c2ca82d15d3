import type { Fixed } from '@kavru/decimal/fixed';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import {
  type IdleLoyaltyAllowance,
  idleLoyaltyAllowances,
  type LoyaltyAllowance,
  loyaltyAllowance,
  setLoyaltyAllowanceGranted,
  unsyncedLedgerSpent,
  withdrawLoyaltyAllowance,
} from '../shared-tills/points-share.ts';
import {
  earnLoyaltyInTx,
  ledgerBalance,
  listLoyaltyLedger,
  type PointsChange,
  type PointsEntry,
  type PointsRefunded,
  type ReturnedSaleRow,
  refundLoyaltyTenderInTx,
  reverseLoyaltyInTx,
} from './points-ledger.ts';
import {
  checkLoyaltyTender,
  loyaltySpendable,
  type PointsPaymentRequest,
  type Redemption,
  type SpendablePoints,
} from './redemption.ts';
import {
  getLoyaltyProgram,
  getRedemptionSettings,
  type LoyaltyProgram,
  type RedemptionSettings,
  type SetLoyaltyProgram,
  type SetLoyaltyRedemption,
  setLoyaltyProgram,
  setLoyaltyRedemption,
} from './settings.ts';

export const loyaltyMethods = {
  getLoyaltyProgram(this: CheckoutEngine, tenantId: string): LoyaltyProgram {
    return getLoyaltyProgram(this.db, tenantId);
  },
  setLoyaltyProgram(this: CheckoutEngine, params: SetLoyaltyProgram): LoyaltyProgram {
    return setLoyaltyProgram(engineContext(this), params);
  },
  getLoyaltyRedemption(this: CheckoutEngine, tenantId: string): RedemptionSettings {
    return getRedemptionSettings(this.db, tenantId);
  },
  setLoyaltyRedemption(this: CheckoutEngine, params: SetLoyaltyRedemption): RedemptionSettings {
    return setLoyaltyRedemption(engineContext(this), params);
  },

  // A customer's points

  getLoyaltyBalance(this: CheckoutEngine, tenantId: string, customerId: string): number {
    return ledgerBalance(this.db, tenantId, customerId);
  },
  listLoyaltyLedger(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string,
    limit?: number,
  ): PointsEntry[] {
    return listLoyaltyLedger(this.db, tenantId, customerId, limit);
  },
  loyaltySpendable(this: CheckoutEngine, tenantId: string, customerId: string): SpendablePoints {
    return loyaltySpendable(this.db, tenantId, customerId);
  },

  // Inside the transaction of a sale or a return

  checkLoyaltyTender(
    this: CheckoutEngine,
    request: PointsPaymentRequest,
    amount: Fixed,
    staffId: string,
  ): Redemption | null {
    return checkLoyaltyTender(this.db, request, amount, staffId);
  },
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

  // This till's share of a customer's points

  loyaltyAllowance(this: CheckoutEngine, tenantId: string, customerId: string): LoyaltyAllowance {
    return loyaltyAllowance(this.db, tenantId, customerId);
  },
  setLoyaltyAllowanceGranted(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string,
    grantedTotal: unknown,
    cloudBalance?: unknown,
  ): void {
    setLoyaltyAllowanceGranted(this.db, tenantId, customerId, grantedTotal, cloudBalance);
  },
  idleLoyaltyAllowances(
    this: CheckoutEngine,
    tenantId: string,
    idleSince: string,
    limit: number = 50,
  ): IdleLoyaltyAllowance[] {
    return idleLoyaltyAllowances(this.db, tenantId, idleSince, limit);
  },
  withdrawLoyaltyAllowance(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string,
  ): { consumed: number; released: number } {
    return withdrawLoyaltyAllowance(this.db, tenantId, customerId);
  },
  unsyncedLoyaltySpent(this: CheckoutEngine, tenantId: string, customerId: string): number {
    return unsyncedLedgerSpent(this.db, tenantId, customerId);
  },
};
