import { addDays, daysBetween, isCalendarDate } from '@kavru/domain/time/local-time';

/** Business dates "YYYY-MM-DD", both included. */
export interface Period {
  from: string;
  to: string;
}

/** A leap year. */
export const MAX_PERIOD_DAYS = 366;

/** Why no report can be asked for these days, if so. */
export function rangeProblem({ from, to }: Period, maxDays = MAX_PERIOD_DAYS): 'order' | 'span' | null {
  if (!isCalendarDate(from) || !isCalendarDate(to) || from > to) return 'order';
  return daysBetween(from, to) + 1 > maxDays ? 'span' : null;
}

/** Today and the days before it: seven days are a week with today. */
export function lastDays(today: string, count: number): Period {
  return { from: addDays(today, 1 - count), to: today };
}

/** This month so far, with whole months before it when more than one is asked. */
export function lastMonths(today: string, count = 1): Period {
  const month = new Date(`${today}T00:00Z`);
  month.setUTCDate(1);
  month.setUTCMonth(month.getUTCMonth() + 1 - count);
  return { from: month.toISOString().slice(0, 10), to: today };
}
