/*
 * Checks that both ends of a report period count: 30 days up to 1 March 2026 go back 29 days,
 * across a 28-day February, to 31 January.
 */
import { expect, it } from 'vitest';
import { lastDays, lastMonths } from './periods.ts';

it('counts a report’s days and months with today', () => {
  expect(lastDays('2026-03-01', 1)).toEqual({ from: '2026-03-01', to: '2026-03-01' });
  expect(lastDays('2026-03-01', 30)).toEqual({ from: '2026-01-31', to: '2026-03-01' });
  expect(lastMonths('2026-03-31')).toEqual({ from: '2026-03-01', to: '2026-03-31' });
  expect(lastMonths('2026-03-15', 12)).toEqual({ from: '2025-04-01', to: '2026-03-15' });
});
