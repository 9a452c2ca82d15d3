/*
 * Pins the rounding up of points: 12.34 at 10 gives 123.4 and costs 124, while 12.30 gives exactly
 * 123 and stays there.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { expect, it } from 'vitest';
import { pointsForAmount } from './loyalty-points.ts';

it.each([
  ['0.05', 2, '10.0000', 1],
  ['12.34', 2, '10.0000', 124],
  ['12.30', 2, '10.0000', 123],
  ['3.01', 2, '0.5', 2],
  ['500', 0, '10', 5000],
])(
  'paying %s (%i decimals) at %s costs %i points, never fewer than it is worth',
  (amount, scale, rate, points) => {
    expect(pointsForAmount(Fixed.fromString(amount, scale), rate)).toBe(points);
  },
);
