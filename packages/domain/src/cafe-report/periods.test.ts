/*
 * Checks the inclusive list of business dates, then the comparison period, whose shift follows
 * from the length of that list.
 */
import { describe, expect, it } from 'vitest';
import { businessDaysOf, CAFE_REPORT_MAX_DAYS, previousPeriod, weekdayOf } from './periods.ts';

describe('a report covers every day of its period, once', () => {
  it('knows leap years', () => {
    expect(businessDaysOf('2024-02-28', '2024-03-01')).toEqual(['2024-02-28', '2024-02-29', '2024-03-01']);
  });

  it('accepts a whole leap year and no day more', () => {
    expect(businessDaysOf('2024-01-01', '2024-12-31', CAFE_REPORT_MAX_DAYS)).toHaveLength(366);
    // This range holds 367 days. The limit is tested before a day is added, so the list stops at
    // 366 and throws.
    expect(() => businessDaysOf('2024-01-01', '2025-01-01', CAFE_REPORT_MAX_DAYS)).toThrow(
      'business date range 2024-01-01..2025-01-01 exceeds 366 days',
    );
  });

  it.each([
    ['2023-02-29', '2023-03-01', 'invalid business date "2023-02-29"'],
    ['2024-01-01', '2024-1-2', 'invalid business date "2024-1-2"'],
    ['2024-01-02', '2024-01-01', 'business date range 2024-01-02 > 2024-01-01'],
  ])('refuses %s to %s', (from, to, message) => {
    expect(() => businessDaysOf(from, to)).toThrow(new RangeError(message));
  });
});

// Eight days round up to two weeks, a shift of 14, since a shift of 7 would leave 1 March in both
// periods. Ten days give 14 as well.
it.each([
  ['2026-03-08', '2026-03-08', { from: '2026-03-01', to: '2026-03-01', shiftDays: 7 }],
  ['2026-03-01', '2026-03-08', { from: '2026-02-15', to: '2026-02-22', shiftDays: 14 }],
  ['2026-03-01', '2026-03-10', { from: '2026-02-15', to: '2026-02-24', shiftDays: 14 }],
])('%s to %s compares with the same weekdays', (from, to, expected) => {
  const previous = previousPeriod(from, to);
  expect(previous).toEqual(expected);
  expect(weekdayOf(previous.from)).toBe(weekdayOf(from));
});

// 8 March 2026 is a Sunday, for which `getUTCDay` gives 0 and `|| 7` makes 7.
it('counts weekdays from Monday', () => {
  expect(['2026-03-02', '2026-03-08'].map(weekdayOf)).toEqual([1, 7]);
});
