/*
 * Checks the barcode and Luhn arithmetic, and which serials the IMEI mark applies to.
 */
import { expect, it } from 'vitest';
import { ean13CheckDigit, imeiUnverified, isValidEan13, luhnValid } from './check-digits.ts';

it('a barcode with a wrong digit is no EAN-13', () => {
  // Weights 1 and 3 alternate from the left: 20 + 3 × 23 = 89, and 1 more reaches 90.
  expect(ean13CheckDigit('400638133393')).toBe(1);
  // A sum of 0 gives 10 - 0, which the outer `% 10` turns into 0.
  expect(ean13CheckDigit('000000000000')).toBe(0);
  expect(() => ean13CheckDigit('40063813339')).toThrow(new RangeError('EAN-13 needs 12 data digits'));
  expect(isValidEan13('4006381333931')).toBe(true);
  for (const code of ['4006381333932', '400638133393', '40063813339310', '400638133393 ']) {
    expect(isValidEan13(code)).toBe(false);
  }
});

it('a mistyped IMEI is marked, other serials never are', () => {
  for (const digits of ['79927398713', '0']) expect(luhnValid(digits)).toBe(true);
  for (const digits of ['79927398710', '', '12a4', ' 123']) expect(luhnValid(digits)).toBe(false);
  // The last digit has weight 1, so 9 in place of 8 leaves the Luhn sum one above a multiple of
  // ten.
  expect(imeiUnverified('490154203237519', 'imei')).toBe(true);
  expect(imeiUnverified('490154203237518', 'imei')).toBe(false);
  expect(imeiUnverified('490154203237519', 'serial')).toBe(false);
  // Fourteen digits are not put to the check, so they stay unmarked.
  expect(imeiUnverified('49015420323751', 'imei')).toBe(false);
});
