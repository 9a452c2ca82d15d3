import { withContext, withDb } from '../contexts.ts';
import {
  getCloudDeviceKey,
  markCloudDeviceKeyRegistered,
  saveCloudDeviceKey,
  signDeviceProof,
} from './cloud-key.ts';
import { enrollDevice, revokeDevice } from './identity.ts';

export const deviceMethods = {
  enrollDevice: withDb(enrollDevice),
  revokeDevice: withContext(revokeDevice),

  cloudDeviceKey: withDb(getCloudDeviceKey),
  saveCloudDeviceKey: withDb(saveCloudDeviceKey),
  markCloudDeviceKeyRegistered: withDb(markCloudDeviceKeyRegistered),
  signDeviceProof: withDb(
    (db, deviceId: string, method: string, path: string, rawBody: string, at?: number) =>
      signDeviceProof(db, deviceId, method, path, rawBody, at),
  ),
};
