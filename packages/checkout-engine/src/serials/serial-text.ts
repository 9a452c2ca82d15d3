import { daysInMonth } from '@kavru/domain/time/local-time';
import type { SerialTracking } from '../catalogue/product-record.ts';
import { SerialInvalidError } from './errors.ts';

export const MAX_SERIAL_LENGTH = 64;

/** The shape of a normalised serial number that is not an IMEI. */
export const SERIAL_RE = /^[A-Z0-9][A-Z0-9\-/._]{0,63}$/;

const IMEI_RE = /^[0-9]{15}$/;

/** How much of a refused text its refusal repeats. */
const SHOWN_LENGTH = 40;

/**
 * The one form in which a serial number is stored and compared, however it was typed or scanned. An IMEI's check
 * digit is not tested here: a unit that the till already knows may carry a false one.
 */
export function normaliseSerial(given: unknown, tracking: SerialTracking): string {
  if (typeof given !== 'string') throw new SerialInvalidError('a serial number is text');
  return tracking === 'imei' ? normaliseImei(given) : normaliseFreeSerial(given);
}

function normaliseImei(given: string): string {
  const digits = withoutSeparators(withoutBlanks(given));
  if (IMEI_RE.test(digits)) return digits;
  throw new SerialInvalidError(`an IMEI has 15 digits, got "${given.trim().slice(0, SHOWN_LENGTH)}"`);
}

function normaliseFreeSerial(given: string): string {
  const serial = withoutBlanks(given).toUpperCase();
  if (serial === '') throw new SerialInvalidError('a serial number cannot be blank');
  if (serial.length > MAX_SERIAL_LENGTH) {
    throw new SerialInvalidError(`a serial number has at most ${MAX_SERIAL_LENGTH} characters`);
  }
  if (SERIAL_RE.test(serial)) return serial;
  const shown = serial.slice(0, SHOWN_LENGTH);
  throw new SerialInvalidError(`serial number "${shown}": letters, digits and - / . _ only`);
}

export function withoutBlanks(text: string): string {
  return text.replace(/\s+/g, '');
}

/** An IMEI is often printed in groups: 35-120477-002146-0. */
export function withoutSeparators(text: string): string {
  return text.replace(/[-./]/g, '');
}

// Warranty

/** The last day of a warranty that starts with the sale; null without a warranty. */
export function warrantyEnd(businessDate: string, warrantyMonths: number | null): string | null {
  return warrantyMonths === null ? null : addMonths(businessDate, warrantyMonths);
}

/** The same day so many months later, or the last day of that month when it is shorter. */
export function addMonths(date: string, months: number): string {
  const parts = /^([0-9]{4})-([0-9]{2})-([0-9]{2})$/.exec(date);
  if (!parts) throw new RangeError(`invalid date ${date} (YYYY-MM-DD)`);
  const total = Number(parts[1]) * 12 + Number(parts[2]) - 1 + months;
  const year = Math.floor(total / 12);
  const month = total - year * 12 + 1;
  const day = Math.min(Number(parts[3]), daysInMonth(year, month));
  return `${String(year).padStart(4, '0')}-${twoDigits(month)}-${twoDigits(day)}`;
}

function twoDigits(n: number): string {
  return String(n).padStart(2, '0');
}
