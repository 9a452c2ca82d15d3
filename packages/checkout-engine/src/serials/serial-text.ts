import { IMEI_FORMAT, SERIAL_FORMAT, serialForm } from '@kavru/domain/serial-numbers';
import { addMonths } from '@kavru/domain/time/local-time';
import type { SerialTracking } from '../catalogue/product-record.ts';
import { SerialInvalidError } from './errors.ts';

export const MAX_SERIAL_LENGTH = 64;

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
  const digits = serialForm(given, 'imei');
  if (IMEI_FORMAT.test(digits)) return digits;
  throw new SerialInvalidError(`an IMEI has 15 digits, got "${given.trim().slice(0, SHOWN_LENGTH)}"`);
}

function normaliseFreeSerial(given: string): string {
  const serial = serialForm(given, 'serial');
  if (serial === '') throw new SerialInvalidError('a serial number cannot be blank');
  if (serial.length > MAX_SERIAL_LENGTH) {
    throw new SerialInvalidError(`a serial number has at most ${MAX_SERIAL_LENGTH} characters`);
  }
  if (SERIAL_FORMAT.test(serial)) return serial;
  const shown = serial.slice(0, SHOWN_LENGTH);
  throw new SerialInvalidError(`serial number "${shown}": letters, digits and - / . _ only`);
}

// Warranty

/** The last day of a warranty that starts with the sale; null without a warranty. */
export function warrantyEnd(businessDate: string, warrantyMonths: number | null): string | null {
  return warrantyMonths === null ? null : addMonths(businessDate, warrantyMonths);
}
