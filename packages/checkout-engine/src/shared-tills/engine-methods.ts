import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, writes } from '../contexts.ts';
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

export const sharedTillMethods = {
  multiTillState: reads(multiTillState),

  setTenantDeviceCount: reads(setDeviceCount),

  updateStaff: writes(updateStaff),

  applyRemoteStaff(
    this: CheckoutEngine,
    p: Omit<RemoteStaff, 'outletId' | 'deviceId'> & { deviceId: string },
  ): { applied: number } {
    const { outletId } = getDevice(this.db, p.deviceId, p.tenantId);
    return applyRemoteStaff(this.db, { ...p, outletId });
  },

  pendingStaffProposals: reads(pendingStaffProposals),

  markStaffSynced: reads(markStaffSynced),

  applyCustomerDirectory: reads(applyCustomerDirectory),
  applyReturnClaims: reads(applyReturnClaims),

  // This till's share of a customer's credit
  creditAllowance: reads(creditAllowance),
  setCreditAllowanceGranted: reads(setCreditAllowanceGranted),
  idleCreditAllowances: reads(idleCreditAllowances),
  withdrawCreditAllowance: reads(withdrawCreditAllowance),
  unsyncedUnallocatedReceivable: reads(unsyncedUnallocatedReceivable),

  // This till's share of a customer's points
  loyaltyAllowance: reads(loyaltyAllowance),
  setLoyaltyAllowanceGranted: reads(setLoyaltyAllowanceGranted),
  idleLoyaltyAllowances: reads(idleLoyaltyAllowances),
  withdrawLoyaltyAllowance: reads(withdrawLoyaltyAllowance),
  unsyncedLoyaltySpent: reads(unsyncedLedgerSpent),
};
