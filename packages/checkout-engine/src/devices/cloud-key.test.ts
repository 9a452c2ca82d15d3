/*
 * Checks the device's cloud key in a real test shop: how it is made, registered and replaced, and
 * that its signature covers the request. Both tests share one device, and the first replaces its
 * key, so the second asks the engine for the current public key.
 */
import { createPublicKey, verify } from 'node:crypto';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { deviceProofMessage, newCloudDeviceKey } from './cloud-key.ts';

const { engine, db, device } = openTestShop();
const { deviceId } = device;

it('makes one key and registers it once', () => {
  const key = engine.cloudDeviceKey(deviceId);
  expect(key.registered).toBe(false);
  engine.markCloudDeviceKeyRegistered(deviceId);
  const registeredAt = () =>
    db.get<{ registered_at: string }>(
      'SELECT registered_at FROM cloud_device_key WHERE device_id = ?',
      deviceId,
    );
  const first = registeredAt();
  // Marking again must keep the first time.
  engine.markCloudDeviceKeyRegistered(deviceId);
  expect(registeredAt()).toEqual(first);
  expect(engine.cloudDeviceKey(deviceId)).toEqual({ ...key, registered: true });

  const fresh = newCloudDeviceKey();
  // A saved key takes the place of the old one, and its registration starts over.
  engine.saveCloudDeviceKey(deviceId, fresh, { registered: false });
  expect(engine.cloudDeviceKey(deviceId)).toEqual({ publicKey: fresh.publicKey, registered: false });
});

it('signs exactly the request that is sent', () => {
  const at = 1_772_877_600_000;
  // The method goes in as lower case but is signed as POST, which the message below relies on.
  const proof = engine.signDeviceProof(deviceId, 'post', '/v1/owner/link-codes', '{"a":1}', at);
  const [time, signature = ''] = proof.split('.');
  expect(time).toBe(String(at));
  // An Ed25519 signature has 64 bytes, which is 86 characters in base64url without padding.
  expect(signature).toMatch(/^[\w-]{86}$/);

  const publicKey = createPublicKey({
    key: Buffer.from(engine.cloudDeviceKey(deviceId).publicKey, 'base64'),
    format: 'der',
    type: 'spki',
  });
  const verifies = (message: string) =>
    verify(null, Buffer.from(message), publicKey, Buffer.from(signature, 'base64url'));
  const message = deviceProofMessage(deviceId, 'POST', '/v1/owner/link-codes', '{"a":1}', at);
  expect(message.split('\n').slice(0, 4)).toEqual([
    'kavru-device-proof/v1',
    deviceId,
    'POST /v1/owner/link-codes',
    String(at),
  ]);
  expect(verifies(message)).toBe(true);
  // One changed digit in the body must break the signature.
  expect(verifies(deviceProofMessage(deviceId, 'POST', '/v1/owner/link-codes', '{"a":2}', at))).toBe(false);
});
