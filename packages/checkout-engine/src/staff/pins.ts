import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';
import { PIN_FORMAT } from '@kavru/domain/staff/pin-format';
import { InvalidPinFormatError } from './errors.ts';

// The hash travels with the account: every till of the tenant must compute it the same way.
const SCRYPT_COST = { N: 16384, r: 8, p: 1 };
const SCRYPT_KEYLEN = 64;

export interface PinHash {
  pinHash: string;
  pinSalt: string;
}

/** The salt counts as the 32 characters that are stored, not as the 16 bytes that they spell. */
export function hashPin(pin: string): PinHash {
  const pinSalt = randomBytes(16).toString('hex');
  return { pinHash: scryptSync(pin, pinSalt, SCRYPT_KEYLEN, SCRYPT_COST).toString('hex'), pinSalt };
}

/** An account whose secrets are kept elsewhere has an empty hash, which no PIN matches. */
export function verifyPinHash(pin: string, pinHash: string, pinSalt: string): boolean {
  const candidate = scryptSync(pin, pinSalt, SCRYPT_KEYLEN, SCRYPT_COST);
  const stored = Buffer.from(pinHash, 'hex');
  return stored.length === candidate.length && timingSafeEqual(stored, candidate);
}

export function assertPinFormat(pin: string): void {
  if (!PIN_FORMAT.test(pin)) throw new InvalidPinFormatError('the PIN must be 4 to 8 digits');
}
