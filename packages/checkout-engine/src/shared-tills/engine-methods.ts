import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import type { StaffContext } from '../staff/context.ts';
import { sharedCustomerMethods } from './customer-methods.ts';
import { type UpdateStaff, updateStaff } from './staff-changes.ts';
import {
  applyRemoteStaff,
  markStaffSynced,
  pendingStaffProposals,
  type RemoteStaff,
  type StaffProposal,
} from './staff-feed.ts';
import { type MultiTillState, multiTillState, setDeviceCount } from './till-count.ts';

export const sharedTillMethods = {
  ...sharedCustomerMethods,

  multiTillCtx(this: CheckoutEngine): StaffContext {
    const { db, auth, requirePermission, audit } = engineContext(this);
    return { db, auth, requirePermission, audit };
  },

  multiTillState(this: CheckoutEngine, tenantId: string): MultiTillState {
    return multiTillState(this.db, tenantId);
  },

  setTenantDeviceCount(this: CheckoutEngine, tenantId: string, n: number): void {
    setDeviceCount(this.db, tenantId, n);
  },

  updateStaff(this: CheckoutEngine, p: UpdateStaff): void {
    updateStaff(this.multiTillCtx(), p);
  },

  applyRemoteStaff(
    this: CheckoutEngine,
    p: Omit<RemoteStaff, 'outletId' | 'deviceId'> & { deviceId: string },
  ): { applied: number } {
    const { outletId } = this.getDevice(p.deviceId, p.tenantId);
    return applyRemoteStaff(this.db, { ...p, outletId });
  },

  pendingStaffProposals(this: CheckoutEngine, tenantId: string): StaffProposal[] {
    return pendingStaffProposals(this.db, tenantId);
  },

  markStaffSynced(this: CheckoutEngine, staffId: string, rev: number, version: number): void {
    markStaffSynced(this.db, staffId, rev, version);
  },
};
