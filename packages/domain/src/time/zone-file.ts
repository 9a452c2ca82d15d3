import { TZIF_BASE64 } from './zone-data.generated.ts';

/** The clock rules of one zone. Offsets are seconds east of Greenwich, instants seconds since 1970. */
export interface ParsedZone {
  /** Ascending instants at which the offset changes. */
  transitions: number[];
  /** The offset from each transition on. */
  offsets: number[];
  /** Applies before the first transition. */
  initialOffset: number;
  /** The rule that goes on after the last transition. */
  footer: PosixRule | null;
}

export interface PosixRule {
  std: number;
  /** The next three are there for a zone with summer time only. */
  dst?: number;
  start?: RuleDate;
  end?: RuleDate;
}

export interface RuleDate {
  month: number;
  /** 5 is the last one of the month. */
  week: number;
  /** 0 is Sunday. */
  weekday: number;
  /** Seconds after local midnight; may be negative or beyond 24 hours. */
  time: number;
}

const FILES: ReadonlyMap<string, string> = new Map(Object.entries(TZIF_BASE64));
const OTHER_NAMES_OF_UTC: readonly string[] = ['Etc/UTC', 'GMT'];

/** The zones that read the same on every device, whatever zone database its platform holds. */
export const BUILT_IN_TIME_ZONES: readonly string[] = Object.freeze([...FILES.keys()]);

const readZones = new Map<string, ParsedZone | null>();

/** The rules of a built-in zone, read once, or null for any other name. */
function zone(timeZone: string): ParsedZone | null {
  const known = readZones.get(timeZone);
  if (known !== undefined) return known;

  const file = FILES.get(OTHER_NAMES_OF_UTC.includes(timeZone) ? 'UTC' : timeZone);
  // Foreign names are not remembered: they may come from outside, in any number.
  if (file === undefined) return null;
  const parsed = parse(Uint8Array.from(atob(file), (character) => character.charCodeAt(0)));
  readZones.set(timeZone, parsed);
  return parsed;
}

export function isBuiltInZone(timeZone: string): boolean {
  return zone(timeZone) !== null;
}

/** A built-in zone's offset from Greenwich in whole minutes, or null when the platform has to be asked. */
export function builtInOffsetMinutes(timeZone: string, instantMs: number): number | null {
  const rules = zone(timeZone);
  return rules && Math.round(offsetAt(rules, Math.floor(instantMs / 1000)) / 60);
}

function offsetAt({ transitions, offsets, initialOffset, footer }: ParsedZone, t: number): number {
  const first = transitions[0];
  const last = transitions.at(-1);
  if (first === undefined || last === undefined) return footer ? footerOffset(footer, t) : initialOffset;
  if (t < first) return initialOffset;
  if (t >= last && footer) return footerOffset(footer, t);

  // The last transition at or before t lies in [low, high).
  let low = 0;
  let high = transitions.length;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (transitions[middle]! <= t) low = middle;
    else high = middle;
  }
  return offsets[low]!;
}

const HEADER_LENGTH = 44;
const LINE_FEED = 10;

/** Reads a TZif file (RFC 8536). A file that is damaged or that holds an unreadable rule gives null. */
export function parse(bytes: Uint8Array): ParsedZone | null {
  try {
    return readFile(new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength));
  } catch (error) {
    // Reading past the end of a cut file.
    if (error instanceof RangeError) return null;
    throw error;
  }
}

function readFile(view: DataView): ParsedZone | null {
  if (ascii(view, 0, 4) !== 'TZif') return null;
  // Later versions repeat everything with 8-byte times after a first block for old readers.
  const wide = view.getUint8(4) !== 0;
  const start = wide ? blockEnd(view, 0, 4) : 0;
  const timeSize = wide ? 8 : 4;
  const { transitionCount, typeCount } = counts(view, start);

  const timesAt = start + HEADER_LENGTH;
  const indicesAt = timesAt + transitionCount * timeSize;
  const typesAt = indicesAt + transitionCount;
  const types = Array.from({ length: typeCount }, (_, i) => ({
    offset: view.getInt32(typesAt + i * 6),
    isSummer: view.getUint8(typesAt + i * 6 + 4) === 1,
  }));
  const transitions = Array.from({ length: transitionCount }, (_, i) =>
    wide ? Number(view.getBigInt64(timesAt + i * 8)) : view.getInt32(timesAt + i * 4),
  );
  const offsets = transitions.map((_, i) => {
    const type = types[view.getUint8(indicesAt + i)];
    if (type === undefined) throw new RangeError('a transition names a local time type that is not there');
    return type.offset;
  });

  const footerText = wide ? footerAt(view, blockEnd(view, start, timeSize)) : '';
  const footer = footerText === '' ? null : parsePosix(footerText);
  if (footerText !== '' && footer === null) return null;

  const initialOffset = (types.find((type) => !type.isSummer) ?? types[0])?.offset ?? 0;
  return { transitions, offsets, initialOffset, footer };
}

function counts(view: DataView, header: number) {
  const count = (position: number) => view.getUint32(header + 20 + position * 4);
  return {
    utIndicatorCount: count(0),
    standardIndicatorCount: count(1),
    leapSecondCount: count(2),
    transitionCount: count(3),
    typeCount: count(4),
    abbreviationLength: count(5),
  };
}

/** Where the block ends whose header stands at `header`. */
function blockEnd(view: DataView, header: number, timeSize: number): number {
  const c = counts(view, header);
  return (
    header +
    HEADER_LENGTH +
    c.transitionCount * (timeSize + 1) +
    c.typeCount * 6 +
    c.abbreviationLength +
    c.leapSecondCount * (timeSize + 4) +
    c.standardIndicatorCount +
    c.utIndicatorCount
  );
}

function footerAt(view: DataView, position: number): string {
  if (position >= view.byteLength || view.getUint8(position) !== LINE_FEED) return '';
  return ascii(view, position + 1, view.byteLength).split('\n', 1)[0] ?? '';
}

function ascii(view: DataView, from: number, to: number): string {
  let text = '';
  for (let i = from; i < to; i += 1) text += String.fromCharCode(view.getUint8(i));
  return text;
}

const NAME = '(?:<[^>]*>|[A-Za-z]{3,})';
const OFFSET = '[+-]?[0-9]{1,3}(?::[0-9]{2}){0,2}';
const DATE = `M(0?[1-9]|1[0-2])\\.([1-5])\\.([0-6])(?:/(${OFFSET}))?`;
const POSIX_RULE = new RegExp(`^${NAME}(${OFFSET})(${NAME}(${OFFSET})?,${DATE},${DATE})?$`);

/**
 * Reads a footer such as "CET-1CEST,M3.5.0,M10.5.0/3". Dates given as a day of the year, and a summer time
 * without dates, are refused with null: no current zone uses them.
 */
export function parsePosix(text: string): PosixRule | null {
  const parts = POSIX_RULE.exec(text);
  if (parts === null) return null;
  // The text counts west of Greenwich. Subtracting from 0 keeps a zero offset from becoming −0.
  const std = 0 - seconds(parts[1]!);
  if (parts[2] === undefined) return { std };
  return {
    std,
    dst: parts[3] === undefined ? std + 3600 : 0 - seconds(parts[3]),
    start: ruleDate(parts.slice(4, 8)),
    end: ruleDate(parts.slice(8, 12)),
  };
}

function ruleDate([month, week, weekday, time]: (string | undefined)[]): RuleDate {
  return {
    month: Number(month),
    week: Number(week),
    weekday: Number(weekday),
    time: time === undefined ? 7200 : seconds(time),
  };
}

function seconds(offset: string): number {
  const [hours = 0, minutes = 0, rest = 0] = offset.replace(/^[+-]/, '').split(':').map(Number);
  const magnitude = hours * 3600 + minutes * 60 + rest;
  return offset.startsWith('-') ? 0 - magnitude : magnitude;
}

/** When a rule date takes effect in a year, given the offset in force until then. */
export function ruleInstant(year: number, rule: RuleDate, offsetBefore: number): number {
  const firstWeekday = new Date(Date.UTC(year, rule.month - 1, 1)).getUTCDay();
  const monthLength = new Date(Date.UTC(year, rule.month, 0)).getUTCDate();
  let day = 1 + ((rule.weekday - firstWeekday + 7) % 7) + 7 * (rule.week - 1);
  while (day > monthLength) day -= 7;
  return Date.UTC(year, rule.month - 1, day) / 1000 + rule.time - offsetBefore;
}

export function footerOffset({ std, dst, start, end }: PosixRule, t: number): number {
  if (dst === undefined || start === undefined || end === undefined) return std;

  const summerOf = (year: number) => ({
    from: ruleInstant(year, start, std),
    to: ruleInstant(year, end, dst),
  });
  const thisYear = new Date(t * 1000).getUTCFullYear();
  for (const year of [thisYear - 1, thisYear, thisYear + 1]) {
    const { from, to } = summerOf(year);
    if (from <= t && t < to) return dst;
  }
  // South of the equator summer spans the turn of the year.
  const { from, to } = summerOf(thisYear);
  return from > to && (t < to || t >= from) ? dst : std;
}
