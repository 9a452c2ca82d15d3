import type { Device } from '../devices/identity.ts';
import type { PurchasingContext } from '../purchasing/context.ts';

/** What the operations on goods sent from one outlet to another are handed. */
export interface TransferContext
  extends Omit<PurchasingContext, 'device' | 'outletOf' | 'supplierRow' | 'openShiftId' | 'imeiOverride'> {
  /** Refuses an unknown, foreign or revoked device. */
  device(deviceId: string, tenantId: string): Device;
  /** Today, where the shop is. */
  businessDate(tenantId: string): string;
}
