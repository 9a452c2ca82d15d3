import { expect, it } from 'vitest';
import { batchCountText, parseBatchCount } from '../recipes/stock/batch-count.ts';
import { stepPieceQuantity } from '../selling/ticket/lines/piece-quantity.ts';
import { divideHalfUp, formatScaled, parseScaled, roundToCents } from './exact-numbers.ts';
import { displayQuantity, formatBytes } from './units.ts';

it('reads and writes the engine’s decimals exactly', () => {
  expect(parseScaled(' -1.23456 ', 4)).toBe(-12345n);
  expect(parseScaled('2', 3)).toBe(2000n);
  expect(() => parseScaled('1,5', 3)).toThrow();
  expect([formatScaled(-5n, 3), formatScaled(1500n, 3), formatScaled(1234n, 0)]).toEqual([
    '-0.005',
    '1.500',
    '1234',
  ]);
  expect([divideHalfUp(5n, 2n), divideHalfUp(-5n, 2n), divideHalfUp(4n, 3n), divideHalfUp(0n, 7n)]).toEqual([
    3n,
    -3n,
    1n,
    0n,
  ]);
});

it.each([
  ['1.005', '1.01'],
  ['1.0049999', '1.00'],
  ['-0.004', '0.00'],
  ['-0.005', '-0.01'],
  ['-2.345', '-2.35'],
  ['12', '12.00'],
])('a cost of %s shows as %s', (cost, shown) => {
  expect(roundToCents(cost)).toBe(shown);
});

it('steps a quantity by whole pieces and never below one', () => {
  expect(stepPieceQuantity('2', 1)).toBe('3');
  expect(stepPieceQuantity('1', -1)).toBe('1');
  expect(stepPieceQuantity('2.500', 1)).toBe('3');
  expect(stepPieceQuantity('', 1)).toBe('1');
});

it('takes half and whole production batches only', () => {
  expect(['0,5', '1.', ' 2,5 ', '20'].map(parseBatchCount)).toEqual([500n, 1000n, 2500n, 20000n]);
  for (const text of ['20,5', '0.25', '0', '.5', '100', '1,5000', '-1'])
    expect(parseBatchCount(text)).toBeNull();
  expect(batchCountText('20')).toBe('20.000');
});

it('shows stock in the unit people cook with', () => {
  expect(displayQuantity('1.5', 'kg')).toBe('1500');
  expect(displayQuantity('-0.040', 'litre')).toBe('-40');
  expect(displayQuantity('2.500', 'piece')).toBe('2.5');
  expect(() => displayQuantity('0.0005', 'kg')).toThrow();
});

it('names sizes', () => {
  const sizes = [null, 0, 1536, 1024 ** 2 - 1, 1024 ** 2, 1024 ** 3 - 1, 1.5 * 1024 ** 3];
  expect(sizes.map(formatBytes)).toEqual(['—', '1 Ko', '2 Ko', '1024 Ko', '1.0 Mo', '1024.0 Mo', '1.5 Go']);
});
