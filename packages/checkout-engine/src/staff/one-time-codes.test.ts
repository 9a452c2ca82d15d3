/*
 * Checks the one-time codes against published values and round trips, without a database. The
 * authenticator tests go from raw HOTP codes to the time window, the base32 secret and the QR
 * address; the backup code tests cover format and exact matching.
 */
import { describe, expect, it } from 'vitest';
import {
  BACKUP_CODE_ALPHABET,
  base32Decode,
  base32Encode,
  generateBackupCodes,
  generateTotpSecret,
  hashBackupCode,
  hotp,
  matchTotpStep,
  otpauthUrl,
  verifyBackupCodeHash,
} from './one-time-codes.ts';

/**
 * Raw ASCII bytes, as `hotp` takes them; `matchTotpStep` wants base32, so the window test encodes
 * them first.
 */
const RFC_SECRET = Buffer.from('12345678901234567890');

describe('authenticator codes', () => {
  it('are those of every authenticator application', () => {
    const firstTen = Array.from({ length: 10 }, (_, counter) => hotp(RFC_SECRET, counter));
    expect(firstTen.join(' ')).toBe('755224 287082 359152 969429 338314 254676 287922 162583 399871 520489');
  });

  it.each([
    [59, '287082'],
    [1111111109, '081804'],
    [1234567890, '005924'],
    [20000000000, '353130'],
  ])('match at second %i', (second, code) => {
    const secret = base32Encode(RFC_SECRET);
    const step = Math.floor(second / 30);
    // For second 59 the step is 1. One step early, at 29 s, it is found as the next step; two
    // steps late, at 119 s, steps 3, 2 and 4 are tried and none fits.
    const at = (steps: number) => matchTotpStep(secret, code, (second + steps * 30) * 1000);
    expect([at(-2), at(-1), at(0), at(1), at(2)]).toEqual([null, step, step, step, null]);
    expect(matchTotpStep(secret, ` ${code}`, second * 1000)).toBeNull();
  });

  it('come from a secret that can be typed by hand', () => {
    const secret = generateTotpSecret();
    expect(secret).toMatch(/^[A-Z2-7]{32}$/);
    // Lower case with a blank, dash and blank after every four characters; decoding must drop all
    // of it.
    const typed = secret.toLowerCase().replace(/(.{4})/g, '$1 - ');
    expect(base32Encode(base32Decode(typed))).toBe(secret);
    // The byte 01100110 splits into 01100 (12, M) and 110 padded to 11000 (24, Y).
    expect(base32Encode(Buffer.from('f'))).toBe('MY');
    expect(base32Decode('MY======').toString()).toBe('f');
  });

  it('are offered under the name of the person and the store', () => {
    expect(otpauthUrl('ABC', 'Awa Diop · Épicerie')).toBe(
      'otpauth://totp/Kavru%3AAwa%20Diop%20%C2%B7%20%C3%89picerie?secret=ABC&issuer=Kavru&digits=6&period=30',
    );
  });
});

describe('backup codes', () => {
  it('are ten, in letters that nobody misreads', () => {
    const codes = generateBackupCodes();
    expect(new Set(codes).size).toBe(10);
    const group = `[${BACKUP_CODE_ALPHABET}]{5}`;
    for (const code of codes) expect(code).toMatch(new RegExp(`^${group}-${group}$`));
  });

  it('match only as they were shown', () => {
    const { hash, salt } = hashBackupCode('ABCDE-FGHJK');
    const matches = (code: string) => verifyBackupCodeHash(code, hash, salt);
    // The dash and the case are part of the hashed text, so changing either gives another hash.
    expect(['ABCDE-FGHJK', 'abcde-fghjk', 'ABCDEFGHJK', ''].map(matches)).toEqual([
      true,
      false,
      false,
      false,
    ]);
  });
});
