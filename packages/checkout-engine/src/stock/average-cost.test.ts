import { expect, test } from 'vitest';
import { nextAverageCost } from './average-cost.ts';

test.each([
  ['10', '5.0000', '10', '6', '5.5000'],
  ['1', '0.0001', '1', '0', '0.0001'],
  ['-2', '9.0000', '5', '4', '4.0000'],
  ['0', '9.0000', '5', '4', '4.0000'],
  ['10', null, '1', '7.5', '7.5000'],
])('%s in stock at %s, and %s more at %s: the average is %s', (onHand, average, received, cost, expected) => {
  expect(nextAverageCost(onHand, average, received, cost)).toBe(expected);
});
