import { describe, expect, it } from 'vitest';
import { formatMoney, money, paddedAmount, storedAmount } from './money.ts';

describe('an amount as the customer reads it', () => {
  it.each([
    ['-1234567.5', 'MAD', 'fr', '\u22121\u202f234\u202f567,50 DH'],
    ['-1234567.5', 'MAD', 'en', '\u22121,234,567.50 MAD'],
    ['1500', 'XOF', 'fr', '1\u202f500 F CFA'],
    ['1500', 'XAF', 'ar', '1\u202f500 F CFA'],
    ['1500', 'XOF', 'en', '1,500 XOF'],
    ['0', 'MAD', 'fr', '0,00 DH'],
    ['999', 'MAD', 'en', '999.00 MAD'],
    ['-0.00', 'MAD', 'en', '0.00 MAD'],
    ['007', 'EUR', 'fr', '7,00 EUR'],
    ['1', 'constructor', 'fr', '1,00 constructor'],
  ])('%s %s in %s', (amount, currency, lang, shown) => {
    expect(formatMoney(amount, { currency, lang })).toBe(shown);
  });

  it('leaves the currency out when asked', () => {
    expect(formatMoney('1000', { currency: 'MAD', lang: 'fr', symbol: false })).toBe('1\u202f000,00');
  });
});

it('refuses decimals that the currency does not have in what a request brings', () => {
  for (const amount of ['1500.5', '1500.00']) {
    expect(() => money(amount, 'XOF')).toThrow(RangeError);
  }
  expect(paddedAmount('1500.00', 0).toString()).toBe('1500');
  expect(() => paddedAmount('12.50', 0)).toThrow(
    new RangeError('value 12.50 has more precision than scale 0 allows; round explicitly first'),
  );
});

describe('stored money outlives a change of currency', () => {
  it.each([
    ['500.00', 0, '500'],
    ['500', 2, '500.00'],
    ['-12.500', 2, '-12.50'],
    ['12.34', 2, '12.34'],
  ])('%s at scale %i is %s for prices and posted amounts', (text, scale, read) => {
    expect(storedAmount(text, scale).toString()).toBe(read);
  });

  it('rounds half up, so that it is always read and shown', () => {
    expect(storedAmount('12.49', 0).toString()).toBe('12');
    expect(storedAmount('12.50', 0).toString()).toBe('13');
    expect(storedAmount('-166.67', 0).toString()).toBe('-167');
    expect(formatMoney('200.50', { currency: 'XOF' })).toBe('201 F CFA');
    expect(() => storedAmount('12,50', 0)).toThrow(SyntaxError);
  });
});
