import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { localOutletId } from '../lookups.ts';
import {
  type CloudDeviceKey,
  type CloudPublicKey,
  getCloudDeviceKey,
  markCloudDeviceKeyRegistered,
  saveCloudDeviceKey,
  signDeviceProof,
} from './cloud-key.ts';
import {
  type Device,
  type DeviceScope,
  deviceAtEpoch,
  deviceInScope,
  enrollDevice,
  getDevice,
  type RevokeDevice,
  revokeDevice,
} from './identity.ts';

export const deviceMethods = {
  enrollDevice(this: CheckoutEngine, device: Device): void {
    enrollDevice(this.db, device);
  },
  getDevice(this: CheckoutEngine, deviceId: string, tenantId: string): Device {
    return getDevice(this.db, deviceId, tenantId);
  },
  deviceInScope(
    this: CheckoutEngine,
    deviceId: string,
    scope: Pick<DeviceScope, 'tenantId' | 'outletId' | 'registerId'>,
  ): Device {
    return deviceInScope(this.db, deviceId, scope);
  },
  revokeDevice(this: CheckoutEngine, params: RevokeDevice): void {
    revokeDevice(engineContext(this), params);
  },
  localOutletId(this: CheckoutEngine, tenantId: string): string | null {
    return localOutletId(this.db, tenantId);
  },
  /** Refuses a café write of a device that does not present its enrolled epoch. */
  cafeLanGate(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    deviceEpoch: string | null | undefined,
  ): void {
    deviceAtEpoch(this.db, deviceId, tenantId, deviceEpoch);
  },

  cloudDeviceKey(this: CheckoutEngine, deviceId: string): CloudPublicKey {
    return getCloudDeviceKey(this.db, deviceId);
  },
  saveCloudDeviceKey(
    this: CheckoutEngine,
    deviceId: string,
    key: CloudDeviceKey,
    opts: { registered: boolean },
  ): void {
    saveCloudDeviceKey(this.db, deviceId, key, opts);
  },
  markCloudDeviceKeyRegistered(this: CheckoutEngine, deviceId: string): void {
    markCloudDeviceKeyRegistered(this.db, deviceId);
  },
  signDeviceProof(
    this: CheckoutEngine,
    deviceId: string,
    method: string,
    path: string,
    rawBody: string,
    at?: number,
  ): string {
    return signDeviceProof(this.db, deviceId, method, path, rawBody, at);
  },
};
