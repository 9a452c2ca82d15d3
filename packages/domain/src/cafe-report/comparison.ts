import { Fixed } from '@kavru/decimal/fixed';
import { MAD_SCALE } from '../money.ts';
import { partInPercent } from '../percent.ts';
import { instantOfLocalDateTime, utcOffsetMinutes } from '../time/local-time.ts';

export interface CafeDelta {
  previous: string | null;
  /** Current minus previous. */
  delta: string | null;
  /** The change in percent of the earlier value's magnitude; null when that was zero. */
  percent: string | null;
}

/** What a comparison reads of a period's sales summary. Averages are null without orders. */
export interface CafeSalesFigures {
  salesTotal: string;
  net: string;
  orders: number;
  averageTicket: string | null;
  itemsPerOrder: string | null;
}

export function cafeDeltaOf(current: string | null, previous: string | null, scale: number): CafeDelta {
  if (current === null || previous === null) return { previous, delta: null, percent: null };
  const before = Fixed.fromString(previous, scale);
  const delta = Fixed.fromString(current, scale).sub(before);
  const magnitude = before.isNegative() ? before.neg() : before;
  return { previous, delta: delta.toString(), percent: partInPercent(delta, magnitude) };
}

export function cafeDeltasOf(
  current: CafeSalesFigures,
  previous: CafeSalesFigures,
): Record<keyof CafeSalesFigures, CafeDelta> {
  const amounts = (field: Exclude<keyof CafeSalesFigures, 'orders'>) =>
    cafeDeltaOf(current[field], previous[field], MAD_SCALE);
  return {
    salesTotal: amounts('salesTotal'),
    net: amounts('net'),
    orders: cafeDeltaOf(String(current.orders), String(previous.orders), 0),
    averageTicket: amounts('averageTicket'),
    itemsPerOrder: amounts('itemsPerOrder'),
  };
}

const RAMADAN = '9';

let islamicMonths: Intl.DateTimeFormat | null | undefined;

/** Month names of the Umm al-Qura calendar, or null where the platform lacks it. */
function islamicMonthFormat(): Intl.DateTimeFormat | null {
  if (islamicMonths === undefined) {
    // A platform without this calendar silently formats in another one.
    const format = new Intl.DateTimeFormat('en-u-ca-islamic-umalqura', { timeZone: 'UTC', month: 'numeric' });
    islamicMonths = format.resolvedOptions().calendar === 'islamic-umalqura' ? format : null;
  }
  return islamicMonths;
}

/** Whether a business date falls in Ramadan, when cafés live by other hours. */
export function inRamadan(day: string): boolean {
  return islamicMonthFormat()?.format(new Date(`${day}T12:00Z`)) === RAMADAN;
}

export interface CafeCaveats {
  /** Pairs of days that were on different clocks. */
  clockChangedDays: number;
  ramadanDays: { current: number; previous: number };
}

/** What makes two periods of equal length hard to compare. */
export function cafeCaveatsOf(
  days: readonly string[],
  previousDays: readonly string[],
  timeZone: string,
): CafeCaveats {
  const offsetAtNoon = (day: string) =>
    utcOffsetMinutes(timeZone, instantOfLocalDateTime(timeZone, `${day}T12:00`));
  return {
    clockChangedDays: days.filter((day, i) => offsetAtNoon(day) !== offsetAtNoon(previousDays[i]!)).length,
    ramadanDays: {
      current: days.filter(inRamadan).length,
      previous: previousDays.filter(inRamadan).length,
    },
  };
}
