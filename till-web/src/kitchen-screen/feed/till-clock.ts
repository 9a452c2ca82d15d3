import { membersOf } from '@kavru/domain/json-values';
import { MINUTE_MS } from '@kavru/domain/time/spans';

const OFFSET_MAX_MINUTES = 840;

/** A tablet's own clock is often wrong. This is the hub's, with the monotonic moment at which it was heard. */
export interface HubClock {
  serverNow: number;
  anchor: number;
}

export function hubTimeAt({ serverNow, anchor }: HubClock, monotonic: number): number {
  return serverNow + (monotonic - anchor);
}

/** The minutes by which the shop's clocks are ahead of UTC, if the till has said something that can be. */
export function parseTillOffset(tillTime: unknown): number | null {
  const { timeZone, utcOffsetMinutes: offset } = membersOf(tillTime);
  if (typeof timeZone !== 'string' || timeZone.length < 1 || timeZone.length > 64) return null;
  return typeof offset === 'number' && Number.isInteger(offset) && Math.abs(offset) <= OFFSET_MAX_MINUTES
    ? offset
    : null;
}

const formatters = new Map<string, Intl.DateTimeFormat>();

/** "12:07" as the clock at the till has it; without an offset, in the tablet's own zone. */
export function formatTillTime(time: number | string, offsetMinutes: number | null, locale: string): string {
  const instant = new Date(time);
  if (Number.isNaN(instant.getTime())) return '';
  const formatter =
    formatters.get(locale) ??
    new Intl.DateTimeFormat(locale, {
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
      timeZone: 'UTC',
    });
  formatters.set(locale, formatter);
  return formatter.format(instant.getTime() + (offsetMinutes ?? -instant.getTimezoneOffset()) * MINUTE_MS);
}
