import type { MultiTillContext } from '../shared-tills/context.ts';

export interface StaffContext extends MultiTillContext {
  /** Refuses an unknown, foreign or revoked device. */
  device(deviceId: string, tenantId: string): { outletId: string };
}
