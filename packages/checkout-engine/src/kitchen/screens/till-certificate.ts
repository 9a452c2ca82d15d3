import { createHash, generateKeyPairSync, type KeyObject, randomBytes, sign } from 'node:crypto';
import { DAY_MS } from '@kavru/domain/time/spans';

// The shop's network has no certificate authority: devices remember the fingerprint of this self-signed certificate.

export interface LanIdentity {
  privateKeyPem: string;
  certDer: Buffer;
  fingerprint: string;
}

const VALID_DAYS = 36_525;
const SERIAL_BYTES = 16;
const FIRST_FOUR_DIGIT_YEAR = 2050;

const TAG = {
  integer: 0x02,
  bitString: 0x03,
  objectId: 0x06,
  utf8String: 0x0c,
  utcTime: 0x17,
  generalizedTime: 0x18,
  sequence: 0x30,
  set: 0x31,
  version: 0xa0,
} as const;

function element(tag: number, ...parts: Uint8Array[]): Buffer {
  const body = Buffer.concat(parts);
  const digits: number[] = [];
  for (let rest = body.length; rest > 0; rest >>= 8) digits.unshift(rest & 0xff);
  const length = body.length < 0x80 ? [body.length] : [0x80 + digits.length, ...digits];
  return Buffer.concat([Buffer.of(tag, ...length), body]);
}

const sequence = (...parts: Uint8Array[]) => element(TAG.sequence, ...parts);
const objectId = (hex: string) => element(TAG.objectId, Buffer.from(hex, 'hex'));

const VERSION_3 = element(TAG.version, element(TAG.integer, Buffer.of(2)));
const ECDSA_WITH_SHA256 = sequence(objectId('2a8648ce3d040302'));
const COMMON_NAME = objectId('550403');
const TILL_NAME = sequence(
  element(TAG.set, sequence(COMMON_NAME, element(TAG.utf8String, Buffer.from('kavru-till')))),
);

/** An instant to the second, in the form that RFC 5280 wants for its year. */
function time(ms: number): Buffer {
  const date = new Date(ms);
  const text = `${date.toISOString().slice(0, 19).replace(/\D/g, '')}Z`;
  return date.getUTCFullYear() < FIRST_FOUR_DIGIT_YEAR
    ? element(TAG.utcTime, Buffer.from(text.slice(2)))
    : element(TAG.generalizedTime, Buffer.from(text));
}

export function buildSelfSignedCertificate(
  privateKey: KeyObject,
  publicKey: KeyObject,
  now: number,
  drawn: Uint8Array = randomBytes(SERIAL_BYTES),
): Buffer {
  // Positive, and without a leading zero.
  const serial = Buffer.of((drawn[0]! & 0x7f) | 0x01, ...drawn.subarray(1));
  const signed = sequence(
    VERSION_3,
    element(TAG.integer, serial),
    ECDSA_WITH_SHA256,
    TILL_NAME,
    sequence(time(now - DAY_MS), time(now + VALID_DAYS * DAY_MS)),
    TILL_NAME,
    publicKey.export({ format: 'der', type: 'spki' }),
  );
  return sequence(
    signed,
    ECDSA_WITH_SHA256,
    element(TAG.bitString, Buffer.of(0), sign('sha256', signed, privateKey)),
  );
}

export function newLanIdentity(now: number = Date.now()): LanIdentity {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const certDer = buildSelfSignedCertificate(privateKey, publicKey, now);
  const privateKeyPem = privateKey.export({ format: 'pem', type: 'pkcs8' }).toString();
  return { privateKeyPem, certDer, fingerprint: lanIdentityFingerprint(certDer) };
}

export function lanIdentityFingerprint(certDer: Uint8Array): string {
  return createHash('sha256').update(certDer).digest('base64url');
}

export function lanCertificatePem(certDer: Uint8Array): string {
  const lines =
    Buffer.from(certDer)
      .toString('base64')
      .match(/.{1,64}/g) ?? [];
  return ['-----BEGIN CERTIFICATE-----', ...lines, '-----END CERTIFICATE-----', ''].join('\n');
}
