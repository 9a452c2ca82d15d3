import { addMonths } from '@kavru/domain/time/local-time';
import type { SerialTracking } from '../catalogue/product-record.ts';
import { SerialInvalidError } from './errors.ts';

const MAX_SERIAL_LENGTH = 64;

/** The shape of a normalised serial number that is not an IMEI. */
const SERIAL_RE = /^[A-Z0-9][A-Z0-9\-/._]{0,63}$/;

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
