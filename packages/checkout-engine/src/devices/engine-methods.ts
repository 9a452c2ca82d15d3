import { reads, writes } from '../contexts.ts';
import {
  getCloudDeviceKey,
  markCloudDeviceKeyRegistered,
  saveCloudDeviceKey,
  signDeviceProof,
} from './cloud-key.ts';
import { enrollDevice, revokeDevice } from './identity.ts';

export const deviceMethods = {
  enrollDevice: reads(enrollDevice),
  revokeDevice: writes(revokeDevice),

  cloudDeviceKey: reads(getCloudDeviceKey),
  saveCloudDeviceKey: reads(saveCloudDeviceKey),
  markCloudDeviceKeyRegistered: reads(markCloudDeviceKeyRegistered),
  signDeviceProof: reads((db, deviceId: string, method: string, path: string, rawBody: string, at?: number) =>
    signDeviceProof(db, deviceId, method, path, rawBody, at),
  ),
};
