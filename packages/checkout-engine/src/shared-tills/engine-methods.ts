/*
 * Turns functions that take a database first into engine methods whose callers leave it out:
 * `engine.loyaltyAllowance(tenantId, customerId)` ends in `loyaltyAllowance(db, tenantId,
 * customerId)`. Staff updates go through the context wrapper instead. Only the method for remote
 * staff has a body, because it must find the outlet before it can pass the data on.
 */
import type { CheckoutEngine } from '../checkout-engine.ts';
import { withContext, withDb } from '../contexts.ts';
import { getDevice } from '../devices/identity.ts';
import {
  creditAllowance,
  idleCreditAllowances,
  setCreditAllowanceGranted,
  unsyncedUnallocatedReceivable,
  withdrawCreditAllowance,
} from './credit-share.ts';
import { applyCustomerDirectory } from './customer-feed.ts';
import {
  idleLoyaltyAllowances,
  loyaltyAllowance,
  setLoyaltyAllowanceGranted,
  unsyncedLedgerSpent,
  withdrawLoyaltyAllowance,
} from './points-share.ts';
import { applyReturnClaims } from './return-claims.ts';
import { updateStaff } from './staff-changes.ts';
import { applyRemoteStaff, markStaffSynced, pendingStaffProposals, type RemoteStaff } from './staff-feed.ts';
import { multiTillState, setDeviceCount } from './till-count.ts';

/**
 * Callers use the key, which can differ from the function behind it: `unsyncedLoyaltySpent` runs
 * `unsyncedLedgerSpent`.
 */
export const sharedTillMethods = {
  multiTillState: withDb(multiTillState),

  setTenantDeviceCount: withDb(setDeviceCount),

  updateStaff: withContext(updateStaff),

  // The caller names a device and not an outlet, so the two cannot disagree.
  applyRemoteStaff(
    this: CheckoutEngine,
    p: Omit<RemoteStaff, 'outletId' | 'deviceId'> & { deviceId: string },
  ): { applied: number } {
    // Runs before any staff is applied: if the lookup throws, nothing has been written.
    const { outletId } = getDevice(this.db, p.deviceId, p.tenantId);
    // `outletId` follows the spread so that the looked-up value wins over one that an untyped
    // caller left in `p`.
    return applyRemoteStaff(this.db, { ...p, outletId });
  },

  pendingStaffProposals: withDb(pendingStaffProposals),

  markStaffSynced: withDb(markStaffSynced),

  applyCustomerDirectory: withDb(applyCustomerDirectory),
  applyReturnClaims: withDb(applyReturnClaims),

  // This till's share of a customer's credit
  creditAllowance: withDb(creditAllowance),
  setCreditAllowanceGranted: withDb(setCreditAllowanceGranted),
  idleCreditAllowances: withDb(idleCreditAllowances),
  withdrawCreditAllowance: withDb(withdrawCreditAllowance),
  unsyncedUnallocatedReceivable: withDb(unsyncedUnallocatedReceivable),

  // This till's share of a customer's points
  loyaltyAllowance: withDb(loyaltyAllowance),
  setLoyaltyAllowanceGranted: withDb(setLoyaltyAllowanceGranted),
  idleLoyaltyAllowances: withDb(idleLoyaltyAllowances),
  withdrawLoyaltyAllowance: withDb(withdrawLoyaltyAllowance),
  unsyncedLoyaltySpent: withDb(unsyncedLedgerSpent),
};
