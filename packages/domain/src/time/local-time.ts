import { DAY_MS, HOUR_MS, MINUTE_MS } from './spans.ts';
import { builtInOffsetMinutes, isBuiltInZone } from './zone-file.ts';

/** Milliseconds since 1970, or a date. */
export type Instant = number | Date;

interface WallClock {
  y: number;
  /** 1 to 12. */
  m: number;
  d: number;
  h: number;
  mi: number;
  s: number;
}

/** The zone of a tenant that has none yet. */
export const DEFAULT_TIME_ZONE = 'Africa/Casablanca';

/** Every zone's clock stands still or jumps at a multiple of this, so searches may take such steps. */
const SEARCH_STEP_MS = 15 * MINUTE_MS;
/** No zone is further from Greenwich than this. */
const FURTHEST_OFFSET_MS = 15 * HOUR_MS;

const formatters = new Map<string, Intl.DateTimeFormat>();

/** The platform's clock of a zone that is not built in. They are costly to make, so each is kept. */
function formatter(timeZone: string): Intl.DateTimeFormat {
  let format = formatters.get(timeZone);
  if (format === undefined) {
    format = newFormatter(timeZone);
    formatters.set(timeZone, format);
  }
  return format;
}

function newFormatter(timeZone: string): Intl.DateTimeFormat {
  return new Intl.DateTimeFormat('en-US', {
    timeZone,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
    hourCycle: 'h23',
  });
}

export function isValidTimeZone(timeZone: unknown): timeZone is string {
  if (typeof timeZone !== 'string' || timeZone.trim() === '') return false;
  // The zone in force is asked about with every sale, and a new formatter takes the platform a while.
  if (isBuiltInZone(timeZone) || formatters.has(timeZone)) return true;
  try {
    newFormatter(timeZone);
    return true;
  } catch {
    return false;
  }
}

/** What a clock on the wall shows in a zone. */
function wallClock(timeZone: string, instant: Instant): WallClock {
  const ms = Number(instant);
  const offset = builtInOffsetMinutes(timeZone, ms);
  return offset === null ? platformClock(timeZone, ms) : clockAtOffset(ms, offset);
}

function clockAtOffset(ms: number, offsetMinutes: number): WallClock {
  const local = new Date(ms + offsetMinutes * MINUTE_MS);
  return {
    y: local.getUTCFullYear(),
    m: local.getUTCMonth() + 1,
    d: local.getUTCDate(),
    h: local.getUTCHours(),
    mi: local.getUTCMinutes(),
    s: local.getUTCSeconds(),
  };
}

function platformClock(timeZone: string, ms: number): WallClock {
  const parts = formatter(timeZone).formatToParts(ms);
  const read = (type: Intl.DateTimeFormatPartTypes) =>
    Number(parts.find((part) => part.type === type)?.value);
  return {
    y: read('year'),
    m: read('month'),
    d: read('day'),
    h: read('hour'),
    mi: read('minute'),
    s: read('second'),
  };
}

/** Whole minutes east of Greenwich. */
export function utcOffsetMinutes(timeZone: string, instant: Instant = Date.now()): number {
  const ms = Number(instant);
  const builtIn = builtInOffsetMinutes(timeZone, ms);
  if (builtIn !== null) return builtIn;
  const { y, m, d, h, mi, s } = platformClock(timeZone, ms);
  return Math.round((Date.UTC(y, m - 1, d, h, mi, s) - Math.floor(ms / 1000) * 1000) / MINUTE_MS);
}

/** The local calendar date, YYYY-MM-DD, under which everything made at this instant is filed. */
export function businessDateIn(timeZone: string, instant: Instant = Date.now()): string {
  return dateText(wallClock(timeZone, instant));
}

/** YYYY-MM-DDTHH:MM. Such texts compare in the order of time, and promotion and price windows rely on it. */
export function localDateTimeIn(timeZone: string, instant: Instant = Date.now()): string {
  const clock = wallClock(timeZone, instant);
  return `${dateText(clock)}T${timeText(clock)}`;
}

/** Whether a text is a date YYYY-MM-DD that the calendar has. */
export function isCalendarDate(text: string): boolean {
  if (!/^[0-9]{4}-[0-9]{2}-[0-9]{2}$/.test(text)) return false;
  // 30 February parses as 2 March, so the date must also read back as it was written.
  const midnight = Date.parse(`${text}T00:00Z`);
  return !Number.isNaN(midnight) && new Date(midnight).toISOString().startsWith(text);
}

/** The form of a local date-time, whether or not the calendar has it. */
export const LOCAL_DATE_TIME = /^([0-9]{4}-[0-9]{2}-[0-9]{2})T([0-9]{2}):([0-9]{2})$/;

/** Whether a value is a real local date-time of the years 2000 to 2200. */
export function isLocalDateTime(v: unknown): v is string {
  const match = typeof v === 'string' ? LOCAL_DATE_TIME.exec(v) : null;
  if (match === null) return false;
  const [, date = '', hour, minute] = match;
  if (date < '2000-01-01' || date > '2200-12-31' || !isCalendarDate(date)) return false;
  return Number(hour) <= 23 && Number(minute) <= 59;
}

/** How many days a month (1 to 12) has. */
function daysInMonth(year: number, month: number): number {
  return new Date(Date.UTC(year, month, 0)).getUTCDate();
}

const MAX_KEPT_INSTANTS = 10_000;
const keptInstants = new Map<string, number>();

/**
 * The instant at which the clock of a zone shows a local date-time. A time that the clock skips gives the end
 * of the gap, a time that it shows twice gives the first. Price windows ask for the same few again and again,
 * so answers are kept.
 */
export function instantOfLocalDateTime(timeZone: string, local: string): number {
  const key = `${timeZone}|${local}`;
  const kept = keptInstants.get(key);
  if (kept !== undefined) return kept;
  if (!isLocalDateTime(local)) throw new RangeError(`not a local date-time YYYY-MM-DDTHH:MM: ${local}`);

  const instant = findLocalDateTime(timeZone, local);
  if (keptInstants.size > MAX_KEPT_INSTANTS) keptInstants.clear();
  keptInstants.set(key, instant);
  return instant;
}

function findLocalDateTime(timeZone: string, local: string): number {
  const asUtc = Date.parse(`${local}Z`);
  const isReached = (instant: number) => localDateTimeIn(timeZone, instant) >= local;

  let found = asUtc - FURTHEST_OFFSET_MS;
  while (!isReached(found)) {
    found += SEARCH_STEP_MS;
    if (found > asUtc + FURTHEST_OFFSET_MS) throw new RangeError(`cannot place ${local} in ${timeZone}`);
  }
  for (let minute = found - SEARCH_STEP_MS + MINUTE_MS; minute < found; minute += MINUTE_MS) {
    if (isReached(minute)) return minute;
  }
  return found;
}

/** The half-open range of instants that a business day covers: 23 or 25 hours when the clock changes. */
export function businessDayBoundsUtc(timeZone: string, ymd: string): { start: string; end: string } {
  const nextDay = addDays(ymd, 1);
  return { start: startOfDay(timeZone, ymd), end: startOfDay(timeZone, nextDay) };
}

/** The calendar date so many days later, or earlier when negative. A text that is no date is a `RangeError`. */
export function addDays(ymd: string, days: number): string {
  return new Date(Date.parse(`${ymd}T00:00Z`) + days * DAY_MS).toISOString().slice(0, 10);
}

/** The same day so many months later, or the last day of that month when it is shorter. */
export function addMonths(date: string, months: number): string {
  const parts = /^([0-9]{4})-([0-9]{2})-([0-9]{2})$/.exec(date);
  if (!parts) throw new RangeError(`invalid date ${date} (YYYY-MM-DD)`);
  const total = Number(parts[1]) * 12 + Number(parts[2]) - 1 + months;
  const year = Math.floor(total / 12);
  const month = total - year * 12 + 1;
  const day = Math.min(Number(parts[3]), daysInMonth(year, month));
  return dateText({ y: year, m: month, d: day });
}

/** Whole days from `a` to `b`, negative when `b` comes first. */
export function daysBetween(a: string, b: string): number {
  return Math.round((Date.parse(`${b}T00:00Z`) - Date.parse(`${a}T00:00Z`)) / DAY_MS);
}

function startOfDay(timeZone: string, ymd: string): string {
  const midnight = Date.parse(`${ymd}T00:00Z`);
  let start = midnight - 14 * HOUR_MS;
  while (start < midnight + FURTHEST_OFFSET_MS && businessDateIn(timeZone, start) < ymd)
    start += SEARCH_STEP_MS;
  while (businessDateIn(timeZone, start - MINUTE_MS) === ymd) start -= MINUTE_MS;
  return new Date(start).toISOString();
}

/** +HH:MM or -HH:MM. */
export function formatUtcOffset(minutes: number): string {
  const magnitude = Math.abs(minutes);
  return `${minutes < 0 ? '-' : '+'}${twoDigits(Math.floor(magnitude / 60))}:${twoDigits(magnitude % 60)}`;
}

/** DD/MM/YYYY HH:MM on the clock of a zone. */
export function formatLocalDateTime(timeZone: string, iso: string): string {
  return displayText(wallClock(timeZone, Date.parse(iso)));
}

/** DD/MM/YYYY HH:MM at the offset recorded on a document, so that a reprint shows the time as it was. */
export function formatAtOffset(iso: string, offsetMinutes: number): string {
  return displayText(clockAtOffset(Date.parse(iso), offsetMinutes));
}

/** The local weekday, Monday 1 to Sunday 7, and hour. */
export function localWeekdayHourIn(timeZone: string, instant: Instant): { weekday: number; hour: number } {
  const { y, m, d, h } = wallClock(timeZone, instant);
  return { weekday: new Date(Date.UTC(y, m - 1, d)).getUTCDay() || 7, hour: h };
}

function dateText({ y, m, d }: Pick<WallClock, 'y' | 'm' | 'd'>): string {
  return `${String(y).padStart(4, '0')}-${twoDigits(m)}-${twoDigits(d)}`;
}

function timeText({ h, mi }: WallClock): string {
  return `${twoDigits(h)}:${twoDigits(mi)}`;
}

function displayText(clock: WallClock): string {
  return `${twoDigits(clock.d)}/${twoDigits(clock.m)}/${clock.y} ${timeText(clock)}`;
}

function twoDigits(n: number): string {
  return String(n).padStart(2, '0');
}
