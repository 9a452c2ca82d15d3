/*
 * Fixes the stored form of typed serial numbers, the refusals with their messages, and the last
 * day of a warranty.
 */
import { expect, test } from 'vitest';
import { SerialInvalidError } from './errors.ts';
import { normaliseSerial, warrantyEnd } from './serial-text.ts';

// The two IMEIs differ in their last digit alone, so at most one has a right check digit, yet both
// pass.
test.each([
  ['imei', ' 351-204 770.021/460 ', '351204770021460'],
  ['imei', '351204770021461', '351204770021461'],
  ['serial', ' ab-12 / 3 ', 'AB-12/3'],
  ['serial', 'x'.repeat(64), 'X'.repeat(64)],
] as const)('one unit has one name however it is typed: %s %s', (tracking, given, serial) => {
  expect(normaliseSerial(given, tracking)).toBe(serial);
});

// The 65 hyphens show that length is tested before the format, and "-ab" that an allowed sign may
// still not come first.
test.each([
  ['imei', ' 35120477002146 ', 'an IMEI has 15 digits, got "35120477002146"'],
  ['imei', 42, 'a serial number is text'],
  ['serial', ' \t', 'a serial number cannot be blank'],
  ['serial', '-'.repeat(65), 'a serial number has at most 64 characters'],
  ['serial', '-ab', 'serial number "-AB": letters, digits and - / . _ only'],
  ['serial', 'écran1', 'serial number "ÉCRAN1": letters, digits and - / . _ only'],
] as const)('a text that names no unit is refused: %s %s', (tracking, given, message) => {
  expect(() => normaliseSerial(given, tracking)).toThrow(new SerialInvalidError(message));
});

// Where the target month is too short, the end falls on its last day: January 31 plus one month
// gives February 28, or 29 in 2028.
test.each([
  ['2026-01-31', 1, '2026-02-28'],
  ['2028-01-31', 1, '2028-02-29'],
  ['2026-03-15', 12, '2027-03-15'],
  ['2026-12-31', 120, '2036-12-31'],
  ['2026-11-30', 1, '2026-12-30'],
])('a warranty from %s over %i months ends on %s', (soldOn, months, endsOn) => {
  expect(warrantyEnd(soldOn, months)).toBe(endsOn);
});

test('no warranty, no end', () => {
  expect(warrantyEnd('2026-01-31', null)).toBeNull();
});
