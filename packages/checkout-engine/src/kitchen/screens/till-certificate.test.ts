import { createPrivateKey, createPublicKey, X509Certificate } from 'node:crypto';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import { expect, test } from 'vitest';
import { CERTIFICATE, filled, HUB } from '../../../../../tests/support/shop-network/channel-vector.ts';
import { buildSelfSignedCertificate, lanCertificatePem, lanIdentityFingerprint } from './till-certificate.ts';

test('the certificate comes out to the byte, and TLS accepts it', () => {
  const key = Buffer.concat([
    Buffer.from('30310201010420', 'hex'),
    filled(0x11),
    Buffer.from('a00a06082a8648ce3d030107', 'hex'),
  ]);
  const privateKey = createPrivateKey({ key, format: 'der', type: 'sec1' });
  const publicKey = createPublicKey(privateKey);
  const serial = Uint8Array.from({ length: 16 }, (_, index) => index + 1);
  const der = buildSelfSignedCertificate(
    privateKey,
    publicKey,
    Date.parse('2026-03-01T08:30:15.250Z'),
    serial,
  );

  expect(sha256Hex(der.subarray(4, 4 + 209))).toBe(CERTIFICATE.signedPartSha256);
  expect(new X509Certificate(lanCertificatePem(der)).verify(publicKey)).toBe(true);
  expect(lanIdentityFingerprint(Buffer.from(CERTIFICATE.certificate, 'base64'))).toBe(HUB);
});
