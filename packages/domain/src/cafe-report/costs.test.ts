/*
 * Checks recipe costs and the order of the margin table. One unknown unit cost makes the whole
 * line unknown, whereas a line without ingredients has a known cost of zero.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { describe, expect, it } from 'vitest';
import { partInPercent } from '../percent.ts';
import { cafeReturnedLineCost, cafeSoldLineCost, compareMarginRows } from './costs.ts';

/**
 * Costs 0.250 × 12.5000 = 3.1250000: three decimals and four make seven, so nothing is rounded.
 */
const MILK = { quantity: '0.250', unit_cost: '12.5000' };

describe('an unknown cost never makes a product look free', () => {
  // An `undefined` here is a null cost seen through `?.toString()`. `1.00001` has one decimal more
  // than a unit cost may have, and it is treated as unknown rather than rounded.
  it.each([
    ['a known cost is exact', [MILK], '3.1250000'],
    ['ingredients add up', [MILK, { quantity: '2.000', unit_cost: '0.0001' }], '3.1252000'],
    ['a line without ingredients costs nothing', [{ quantity: null, unit_cost: null }], '0.0000000'],
    ['a missing cost', [MILK, { quantity: '1.000', unit_cost: null }], undefined],
    ['a cost that cannot be read', [{ quantity: '1.000', unit_cost: '1.00001' }], undefined],
    ['a cost that is no number', [{ quantity: '1.000', unit_cost: 'free' }], undefined],
  ])('%s', (_, rows, cost) => {
    expect(cafeSoldLineCost(rows)?.toString()).toBe(cost);
    expect(cafeReturnedLineCost(false, rows)?.toString()).toBe(cost);
    expect(cafeReturnedLineCost(true, rows)).toBeNull();
  });
});

it('the margin is a share of the revenue', () => {
  const percent = (margin: string, revenue: string) =>
    partInPercent(Fixed.fromString(margin, 2), Fixed.fromString(revenue, 2));
  expect(percent('2.00', '3.00')).toBe('66.7');
  expect(percent('2.00', '-3.00')).toBe('-66.7');
  expect(percent('2.00', '0.00')).toBeNull();
});

// The rows start in the reverse of the expected order. Equal margins fall to the name and equal
// names to the id, and Éclair precedes Zeste, which plain code unit order would reverse.
it('the weakest margin comes first', () => {
  const row = (productId: string, nameFr: string, marginPercent: string | null) => ({
    productId,
    nameFr,
    marginPercent,
  });
  const rows = [
    row('6', 'Zeste', null),
    row('5', 'Éclair', null),
    row('4', 'Thé', '12.5'),
    row('3', 'Café', '12.5'),
    row('2', 'Café', '12.5'),
    row('1', 'Tarte', '-3.0'),
  ];
  expect(rows.sort(compareMarginRows).map((r) => r.productId)).toEqual(['1', '2', '3', '4', '5', '6']);
});
