/*
 * Checks the rounded unit cost and its remainder, which turns negative when the cost was rounded
 * up. A price with three decimals gives null.
 */
import { expect, it } from 'vitest';
import { packUnitCost } from './pack-quantities.ts';

it.each([
  ['10.00', '3.000', { unitCost: '3.3333', residue: '0.0001' }],
  ['7', '0.333', { unitCost: '21.0210', residue: '0.000007' }],
  ['2', '0.003', { unitCost: '666.6667', residue: '-0.0000001' }],
  ['12,500', '0.500', { unitCost: '25.0000', residue: null }],
  ['1.005', '1.000', null],
])('%s for a pack of %s', (price, factor, cost) => {
  expect(packUnitCost(price, factor)).toEqual(cost);
});
