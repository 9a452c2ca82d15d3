/*
 * Pins the exact results of the small functions behind the report pages, with no page drawn.
 * Amounts go in as decimal strings, and the cases dwell on signs, ties and absent values.
 */
import { expect, it } from 'vitest';
import { minutesAndSeconds } from '../format/duration.ts';
import { busiestOf, heatLevel, heatmapRows } from './cafe/busy-hours.ts';
import { marginGapPoints } from './cafe/cafe-texts.ts';
import { cashOfSales, netOf } from './daily-figures.ts';
import { formatSignedDecimal } from './report-texts.ts';

it("the day's net and cash are exact, and the cash is without tips", () => {
  expect(netOf({ total: '1000.00', refundTotal: '250.50' })).toBe('749.50');
  // Refunds above the sales give a negative net, with two decimals even where the input had none.
  expect(netOf({ total: '1500', refundTotal: '2000' })).toBe('-500.00');
  expect(cashOfSales({ cashTendered: '120.00', changeGiven: '10.00', tips: { cashTaken: '10.00' } })).toBe(
    '100.00',
  );
});

// The expected minus is the typographic sign and the thousands are parted by a narrow no-break
// space, not by their keyboard lookalikes. A negative zero loses its sign.
it.each([
  ['-1234.50', '−1\u202f234,50'],
  ['3', '+3'],
  ['-0.0', '0,0'],
  [null, '—'],
])('the difference %s reads %s', (delta, text) => {
  expect(formatSignedDecimal(delta)).toBe(text);
});

it('margins differ by points, and kitchens take minutes', () => {
  expect([
    marginGapPoints('31.5', '34'),
    marginGapPoints('40.0', '40'),
    marginGapPoints('1.0', null),
  ]).toEqual(['−2,5', '0,0', null]);
  // Negative durations stop at zero, and minutes do not roll over into hours: 3605 seconds are 60
  // minutes and 5 seconds.
  expect([-4, 75, 3605].map(minutesAndSeconds)).toEqual(['0:00', '1:15', '60:05']);
});

it('the busiest hour is the first of its equals, and quiet hours between busy ones keep their row', () => {
  const hours = [
    { hour: 7, saleCount: 0, salesTotal: '0.00' },
    { hour: 8, saleCount: 1, salesTotal: '50.00' },
    { hour: 10, saleCount: 3, salesTotal: '50.00' },
  ];
  expect([busiestOf(hours, 'amount')?.hour, busiestOf(hours, 'count')?.hour]).toEqual([8, 10]);
  expect(busiestOf(hours.slice(0, 1), 'count')).toBeUndefined();
  // Hour 7 has no sales and is dropped at the edge; hour 9 is absent from the data but filled in.
  expect(heatmapRows(hours)).toEqual([8, 9, 10]);
  // Levels go by quarters of the peak, rounded up: 25 of 100 is still level 1, and 26 is level 2.
  expect([0n, 1n, 25n, 26n, 100n].map((value) => heatLevel(value, 100n))).toEqual([0, 1, 1, 2, 4]);
});
