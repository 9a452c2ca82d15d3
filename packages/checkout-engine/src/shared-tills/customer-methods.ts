/*
 * Adds methods to the engine that pass its database, `this.db`, to functions of the same names,
 * followed by the caller's arguments in their order. No method keeps state, changes a result or
 * catches an error, so the rules lie in the functions. The object has no `db` of its own: a method
 * works only when called on an engine, and a detached one loses `this`.
 */
import type { CheckoutEngine } from '../checkout-engine.ts';
import {
  type CreditAllowance,
  type CreditWithdrawal,
  creditAllowance,
  type IdleCreditAllowance,
  idleCreditAllowances,
  setCreditAllowanceGranted,
  unsyncedUnallocatedReceivable,
  withdrawCreditAllowance,
} from './credit-share.ts';
import {
  acceptCrossTillReservation,
  type CrossTillReservation,
  getReferenceSale,
  isLocalSale,
  type ReferenceSale,
} from './cross-till-returns.ts';
import { applyCustomerDirectory } from './customer-feed.ts';
import { applyReturnClaims, type ClaimsPage } from './return-claims.ts';

/** What the tenant's tills share about customers and returns. */
export const sharedCustomerMethods = {
  applyCustomerDirectory(
    this: CheckoutEngine,
    tenantId: string,
    customers: readonly unknown[],
  ): { applied: number } {
    // The bare name is the imported function, not this method, which is reachable only through
    // `this`. Hence no recursion here or below.
    return applyCustomerDirectory(this.db, tenantId, customers);
  },
  applyReturnClaims(this: CheckoutEngine, tenantId: string, p: ClaimsPage): { inserted: number } {
    return applyReturnClaims(this.db, tenantId, p);
  },

  acceptCrossTillReservation(this: CheckoutEngine, p: CrossTillReservation): void {
    acceptCrossTillReservation(this.db, p);
  },
  getReferenceSale(this: CheckoutEngine, tenantId: string, saleId: string): ReferenceSale | null {
    return getReferenceSale(this.db, tenantId, saleId);
  },
  isLocalSale(this: CheckoutEngine, tenantId: string, saleId: string): boolean {
    return isLocalSale(this.db, tenantId, saleId);
  },

  creditAllowance(this: CheckoutEngine, tenantId: string, customerId: string): CreditAllowance {
    return creditAllowance(this.db, tenantId, customerId);
  },
  setCreditAllowanceGranted(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string,
    grantedTotal: string,
  ): void {
    setCreditAllowanceGranted(this.db, tenantId, customerId, grantedTotal);
  },
  idleCreditAllowances(
    this: CheckoutEngine,
    tenantId: string,
    idleSince: string,
    limit: number = 50,
  ): IdleCreditAllowance[] {
    // An omitted or undefined `limit` arrives as 50, while an explicit 0 is passed on as 0.
    return idleCreditAllowances(this.db, tenantId, idleSince, limit);
  },
  withdrawCreditAllowance(this: CheckoutEngine, tenantId: string, customerId: string): CreditWithdrawal {
    return withdrawCreditAllowance(this.db, tenantId, customerId);
  },
  // The amount comes back as text, so `+` would join two of them instead of adding.
  unsyncedUnallocatedReceivable(this: CheckoutEngine, tenantId: string, customerId: string): string {
    return unsyncedUnallocatedReceivable(this.db, tenantId, customerId);
  },
};
