import { isCalendarDate } from '@kavru/domain/time/local-time';
import { textAsSent } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';

/** Business dates, both included. */
export interface DateRange {
  from: string;
  to: string;
}

/** An empty text is not an absent one: it is refused. */
export const RANGE_FIELDS = { from: textAsSent, to: textAsSent };

/** The days that a report or an export is asked for: up to today unless said, and one day unless said. */
export function parseRange(
  asked: { from?: string | undefined; to?: string | undefined },
  today: string,
  refusal = 'from/to must be YYYY-MM-DD with from <= to',
): DateRange {
  const to = asked.to ?? today;
  const from = asked.from ?? to;
  if (isCalendarDate(from) && isCalendarDate(to) && from <= to) return { from, to };
  throw new HttpError(400, 'invalid_range', refusal);
}
