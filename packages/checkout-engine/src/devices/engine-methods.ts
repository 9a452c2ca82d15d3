import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, writes } from '../contexts.ts';
import { localOutletId } from '../lookups.ts';
import {
  getCloudDeviceKey,
  markCloudDeviceKeyRegistered,
  saveCloudDeviceKey,
  signDeviceProof,
} from './cloud-key.ts';
import { deviceAtEpoch, deviceInScope, enrollDevice, getDevice, revokeDevice } from './identity.ts';

export const deviceMethods = {
  enrollDevice: reads(enrollDevice),
  getDevice: reads(getDevice),
  deviceInScope: reads(deviceInScope),
  revokeDevice: writes(revokeDevice),
  localOutletId: reads(localOutletId),
  /** Refuses a café write of a device that does not present its enrolled epoch. */
  cafeLanGate(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    deviceEpoch: string | null | undefined,
  ): void {
    deviceAtEpoch(this.db, deviceId, tenantId, deviceEpoch);
  },

  cloudDeviceKey: reads(getCloudDeviceKey),
  saveCloudDeviceKey: reads(saveCloudDeviceKey),
  markCloudDeviceKeyRegistered: reads(markCloudDeviceKeyRegistered),
  signDeviceProof: reads((db, deviceId: string, method: string, path: string, rawBody: string, at?: number) =>
    signDeviceProof(db, deviceId, method, path, rawBody, at),
  ),
};
