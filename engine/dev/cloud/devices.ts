import { createPublicKey, randomBytes, verify } from 'node:crypto';
import type { IncomingHttpHeaders } from 'node:http';
import { DEVICE_PROOF_WINDOW_MS, deviceProofMessage } from '@kavru/checkout-engine/devices/cloud-key';
import type { Db } from '@kavru/checkout-engine/store/db';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import { Refusal, type Routes, requireSignature, type Till, textIn } from './calls.ts';
import { shelf } from './memory.ts';

// The shop's tills: who they are, and how they prove it.

interface Device extends Till {
  /** How many tills were there before it. */
  place: number;
  secretHash: string;
  /** The public half of the key with which it signs. */
  proofKey: string;
  lastSeenAt: string | null;
  /** How many events it last said it had yet to send. */
  pending: number | null;
}

export const devices = shelf<Device>('devices');

/** Gives the device's secret, which is told this once. An earlier one stops working. */
export function admitDevice(db: Db, { deviceId, registerId, outletId }: Till, proofKey: string): string {
  const secret = randomBytes(32).toString('hex');
  const place = devices.get(db, deviceId)?.place ?? devices.list(db).length;
  const device = { deviceId, registerId, outletId, place, proofKey, secretHash: sha256Hex(secret) };
  devices.put(db, deviceId, { ...device, lastSeenAt: new Date().toISOString(), pending: null });
  return secret;
}

/** The device whose credential the request carries. It counts as seen. */
export function authenticate(db: Db, headers: IncomingHttpHeaders): Device {
  const [, deviceId = '', secret = ''] = /^Bearer ([^.]+)\.(.+)$/.exec(headers.authorization ?? '') ?? [];
  const device = devices.get(db, deviceId);
  if (device?.secretHash !== sha256Hex(secret)) throw new Refusal(401, 'device_auth_required');
  const reported = Number(headers['x-kavru-pending']);
  const pending = Number.isSafeInteger(reported) ? reported : device.pending;
  return devices.put(db, deviceId, { ...device, lastSeenAt: new Date().toISOString(), pending });
}

export function isSignedBy(
  device: Device,
  request: { method: string; url: string; headers: IncomingHttpHeaders; text: string },
): boolean {
  const [time, signature = ''] = String(request.headers['x-kavru-device-proof']).split('.');
  const at = Number(time);
  if (!(Math.abs(Date.now() - at) <= DEVICE_PROOF_WINDOW_MS)) return false;
  const message = deviceProofMessage(device.deviceId, request.method, request.url, request.text, at);
  const key = createPublicKey({ key: Buffer.from(device.proofKey, 'base64'), format: 'der', type: 'spki' });
  return verify(null, Buffer.from(message), key, Buffer.from(signature, 'base64url'));
}

export const deviceRoutes: Routes = {
  // Every device brought its key when it came in, and keeps it.
  'POST /v1/devices/proof-key': ({ db, till, body }) => {
    const isKnown = devices.get(db, till.deviceId)?.proofKey === textIn(body, 'publicKey');
    if (!isKnown) throw new Refusal(409, 'device_key_conflict');
    return {};
  },

  'POST /v1/devices/rotate-credential': (call) => {
    requireSignature(call);
    const { db, till } = call;
    return { deviceSecret: admitDevice(db, till, devices.get(db, till.deviceId)!.proofKey) };
  },
};
