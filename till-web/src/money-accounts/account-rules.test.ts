/*
 * Fixes the edge of canPay: the whole balance passes, one cent more fails, an empty field passes.
 */
import { expect, it } from 'vitest';
import { canPay } from './account-rules.ts';

it.each([
  ['190,00', true],
  ['190,01', false],
  ['', true],
])('an account with 190.00 can pay "%s": %s', (typed, expected) => {
  expect(canPay({ balance: '190.00' }, typed)).toBe(expected);
});
