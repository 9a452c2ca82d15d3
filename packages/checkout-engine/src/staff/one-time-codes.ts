import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';

const BASE32_ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';
export const STEP_SECONDS = 30;
const DIGITS = 6;
const SECRET_BYTES = 20;

/** Without I, L, O, 0 and 1, which are misread on paper. */
export const BACKUP_CODE_ALPHABET = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';
const BACKUP_CODE_COUNT = 10;
const BACKUP_CODE_LENGTH = 10;

// Authenticator codes (RFC 6238 over RFC 4226, SHA-1)

export function generateTotpSecret(): string {
  return base32Encode(randomBytes(SECRET_BYTES));
}

export function base32Encode(buf: Uint8Array): string {
  let text = '';
  let bits = 0;
  let bitCount = 0;
  for (const byte of buf) {
    bits = (bits << 8) | byte;
    bitCount += 8;
    while (bitCount >= 5) {
      bitCount -= 5;
      text += BASE32_ALPHABET.charAt((bits >> bitCount) & 31);
    }
    bits &= (1 << bitCount) - 1;
  }
  return bitCount > 0 ? text + BASE32_ALPHABET.charAt((bits << (5 - bitCount)) & 31) : text;
}

/** Reads a secret as people type it: in either case, with blanks and dashes. */
export function base32Decode(secret: string): Buffer {
  const bytes: number[] = [];
  let bits = 0;
  let bitCount = 0;
  for (const char of secret.toUpperCase().replace(/[^A-Z2-7]/g, '')) {
    bits = (bits << 5) | BASE32_ALPHABET.indexOf(char);
    bitCount += 5;
    if (bitCount >= 8) {
      bitCount -= 8;
      bytes.push((bits >> bitCount) & 255);
    }
    bits &= (1 << bitCount) - 1;
  }
  return Buffer.from(bytes);
}

export function hotp(secret: Uint8Array, counter: number): string {
  const message = Buffer.alloc(8);
  // Signed: a clock that lost its battery starts in 1970, where the step before the first one is −1.
  message.writeBigInt64BE(BigInt(counter));
  const digest = createHmac('sha1', secret).update(message).digest();
  const offset = digest.readUInt8(digest.length - 1) & 15;
  const number = digest.readUInt32BE(offset) & 0x7fffffff;
  return String(number % 10 ** DIGITS).padStart(DIGITS, '0');
}

/** The time step whose code this is: now, the step before or the step after, since clocks differ a little. */
export function matchTotpStep(base32Secret: string, code: string, time = Date.now()): number | null {
  const secret = base32Decode(base32Secret);
  const current = Math.floor(time / (STEP_SECONDS * 1000));
  return [current, current - 1, current + 1].find((step) => hotp(secret, step) === code) ?? null;
}

/** What an authenticator application reads from the QR code. */
export function otpauthUrl(base32Secret: string, accountLabel: string, issuer = 'Kavru'): string {
  const label = encodeURIComponent(`${issuer}:${accountLabel}`);
  const issuerPart = encodeURIComponent(issuer);
  return `otpauth://totp/${label}?secret=${base32Secret}&issuer=${issuerPart}&digits=${DIGITS}&period=${STEP_SECONDS}`;
}

// Backup codes, each good for one sign-in without the authenticator

export function generateBackupCodes(count = BACKUP_CODE_COUNT): string[] {
  return Array.from({ length: count }, () => {
    const letters = [...randomBytes(BACKUP_CODE_LENGTH)].map((byte) =>
      BACKUP_CODE_ALPHABET.charAt(byte % BACKUP_CODE_ALPHABET.length),
    );
    return `${letters.slice(0, 5).join('')}-${letters.slice(5).join('')}`;
  });
}

export function hashBackupCode(code: string): { hash: string; salt: string } {
  const salt = randomBytes(16).toString('hex');
  return { hash: sha256Hex(salt + code), salt };
}

/** The code counts exactly as it was shown, capitals and dash included. */
export function verifyBackupCodeHash(code: string, hash: string, salt: string): boolean {
  const candidate = Buffer.from(sha256Hex(salt + code));
  const stored = Buffer.from(hash);
  return stored.length === candidate.length && timingSafeEqual(stored, candidate);
}
