import { addDays, isCalendarDate } from '../time/local-time.ts';

/** The most business days that one report covers. */
export const CAFE_REPORT_MAX_DAYS = 366;

/** Reads a business date. Anything but a real calendar date YYYY-MM-DD is a `RangeError`. */
function parseBusinessDay(s: string): { year: number; month: number; day: number } {
  if (!isCalendarDate(s)) throw new RangeError(`invalid business date ${JSON.stringify(s)}`);
  const [year = 0, month = 0, day = 0] = s.split('-').map(Number);
  return { year, month, day };
}

/** Every business date of a period, both ends included. */
export function businessDaysOf(from: string, to: string, limit = Number.POSITIVE_INFINITY): string[] {
  parseBusinessDay(from);
  parseBusinessDay(to);
  if (from > to) throw new RangeError(`business date range ${from} > ${to}`);

  const days = [from];
  let day = from;
  while (day !== to) {
    if (days.length >= limit) {
      throw new RangeError(`business date range ${from}..${to} exceeds ${limit} days`);
    }
    day = addDays(day, 1);
    days.push(day);
  }
  return days;
}

/** Monday 1 to Sunday 7. */
export function weekdayOf(day: string): number {
  parseBusinessDay(day);
  return new Date(`${day}T00:00Z`).getUTCDay() || 7;
}

/** The earlier period that a report compares with: whole weeks before, so that weekdays line up. */
export function previousPeriod(from: string, to: string): { from: string; to: string; shiftDays: number } {
  const shiftDays = 7 * Math.ceil(businessDaysOf(from, to, CAFE_REPORT_MAX_DAYS).length / 7);
  return { from: addDays(from, -shiftDays), to: addDays(to, -shiftDays), shiftDays };
}
