import { expect, it } from 'vitest';
import { isOutletPrice, priceChanges, termsOf, withEdit } from './price-edits.ts';

it.each([
  ['', 2, true],
  ['12,5', 2, true],
  ['12,505', 2, false],
  ['1234567890', 2, false],
  ['-1', 2, false],
  ['500,00', 0, true],
  ['500,50', 0, false],
])('"%s" is a price in a currency of %i decimals: %s', (text, scale, valid) => {
  expect(isOutletPrice(text, scale)).toBe(valid);
});

it('forgets a change that is undone, and sends a cleared price as none', () => {
  const stored = termsOf({ unitPrice: '9.50', listed: false });
  const cleared = withEdit(new Map(), 'tea', { ...stored, price: ' ' }, stored);
  const both = withEdit(cleared, 'mint', { price: '12,', listed: true }, termsOf(undefined));
  expect(priceChanges('maarif', both)).toEqual([
    { outletId: 'maarif', productId: 'tea', unitPrice: null, listed: false },
    { outletId: 'maarif', productId: 'mint', unitPrice: '12', listed: true },
  ]);
  expect(withEdit(cleared, 'tea', { price: '9,50', listed: false }, stored).size).toBe(0);
});
