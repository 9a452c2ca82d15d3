import { expect, it } from 'vitest';
import { PIN_FORMAT } from './pin-format.ts';

it('takes PINs of 4 to 8 digits and nothing else', () => {
  expect(['1234', '12345678'].every((pin) => PIN_FORMAT.test(pin))).toBe(true);
  const refused = ['123', '123456789', '12a4', ' 1234', '12 34', '1234 ', '1234\n', '١٢٣٤'];
  expect(refused.filter((pin) => PIN_FORMAT.test(pin))).toEqual([]);
});
