/*
 * Checks the comparison of two report periods: the change of each figure, with null where there is
 * nothing to compare or divide by, and the caveats counted over days paired by position.
 */
import { expect, it } from 'vitest';
import { cafeCaveatsOf, cafeDeltaOf, cafeDeltasOf, inRamadan } from './comparison.ts';
import { businessDaysOf } from './periods.ts';

it.each([
  ['-25.00', '-50.00', { previous: '-50.00', delta: '25.00', percent: '50.0' }],
  ['10.00', '30.00', { previous: '30.00', delta: '-20.00', percent: '-66.7' }],
  ['10.00', '0.00', { previous: '0.00', delta: '10.00', percent: null }],
  ['10.00', null, { previous: null, delta: null, percent: null }],
  [null, '10.00', { previous: '10.00', delta: null, percent: null }],
])('%s after %s', (current, previous, expected) => {
  expect(cafeDeltaOf(current, previous, 2)).toEqual(expected);
});

it('a period without orders before it has no averages to compare with', () => {
  const current = {
    salesTotal: '90.00',
    net: '80.00',
    orders: 3,
    averageTicket: '30.00',
    itemsPerOrder: '1.50',
  };
  const previous = { salesTotal: '0.00', net: '0.00', orders: 0, averageTicket: null, itemsPerOrder: null };
  const nothing = { previous: null, delta: null, percent: null };
  expect(cafeDeltasOf(current, previous)).toEqual({
    salesTotal: { previous: '0.00', delta: '90.00', percent: null },
    net: { previous: '0.00', delta: '80.00', percent: null },
    orders: { previous: '0', delta: '3', percent: null },
    averageTicket: nothing,
    itemsPerOrder: nothing,
  });
});

// The two caveats are counted apart: all four pairs of days differ in their UTC offset at noon,
// yet only the last two days fall in Ramadan.
it('a comparison with Ramadan says so, and names the days on another clock', () => {
  const days = businessDaysOf('2026-02-16', '2026-02-19');
  const previousDays = businessDaysOf('2026-02-09', '2026-02-12');
  expect(days.map(inRamadan)).toEqual([false, false, true, true]);
  expect(cafeCaveatsOf(days, previousDays, 'Africa/Casablanca')).toEqual({
    clockChangedDays: 4,
    ramadanDays: { current: 2, previous: 0 },
  });
});
