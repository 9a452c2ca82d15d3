/*
 * Checks that an amount stored with two decimals is rounded to the scale of the session's
 * currency, and that a negative rounded away loses its minus.
 */
import { afterEach, expect, it } from 'vitest';
import { setSessionLocale } from '../format/locale.ts';
import { inCoins } from './purchase-money.tsx';

const shopIn = (currency: string) =>
  setSessionLocale({ locale: { currency } } as Parameters<typeof setSessionLocale>[0]);
afterEach(() => shopIn('MAD'));

it.each([
  ['XOF', '28005.67', '28006'],
  ['XOF', '-0.33', '0'],
  ['MAD', '-0.33', '-0.33'],
])('in %s, a balance of %s reads as %s', (currency, balance, shown) => {
  shopIn(currency);
  expect(inCoins(balance)).toBe(shown);
});
