import { WARRANTY_MONTHS_MAX } from '@kavru/domain/input-limits';
import { isWholeNumber } from '@kavru/domain/json-values';
import type { Db } from '../store/db.ts';
import type { ProductUnit, SerialTracking } from './product-record.ts';

/** The product is not tracked by serial number, or cannot be. */
export class SerialTrackingError extends Error {}

/** How the units of a product are followed; a warranty only exists together with a tracking. */
export interface SerialSettings {
  tracking: SerialTracking | null;
  warrantyMonths: number | null;
}

/** A product whose units are followed one by one. */
export interface TrackedProduct {
  tracking: SerialTracking;
  warrantyMonths: number | null;
  sku: string;
}

const TRACKING = `SELECT serial_tracking AS tracking, warranty_months AS warrantyMonths, sku FROM product
  WHERE product_id = ? AND serial_tracking IS NOT NULL`;

/** Null when the product is unknown or not tracked by serial number. */
export function trackingOf(db: Db, productId: string): TrackedProduct | null {
  return db.get<TrackedProduct>(TRACKING, productId) ?? null;
}

/** How the units of a product are named; null when they are not, or for an unknown product. */
export function serialTrackingOf(db: Db, productId: string): SerialTracking | null {
  return trackingOf(db, productId)?.tracking ?? null;
}

function isSerialTracking(value: unknown): value is SerialTracking {
  return value === 'serial' || value === 'imei';
}

function validWarrantyMonths(value: unknown): value is number {
  return isWholeNumber(value, 1, WARRANTY_MONTHS_MAX);
}

/** Checks what a person chose for a product. */
export function normaliseSerialSettings(
  unit: ProductUnit,
  givenTracking: unknown,
  givenWarranty: unknown,
): SerialSettings {
  const tracking = isGiven(givenTracking) ? givenTracking : null;
  if (tracking !== null && !isSerialTracking(tracking)) {
    throw new SerialTrackingError(
      `serial tracking must be "serial" or "imei", got ${JSON.stringify(tracking)}`,
    );
  }
  if (tracking !== null && unit !== 'piece') {
    throw new SerialTrackingError('only a product sold by the piece can be tracked by serial number');
  }
  if (!isGiven(givenWarranty)) return { tracking, warrantyMonths: null };

  const warrantyMonths = typeof givenWarranty === 'string' ? Number(givenWarranty) : givenWarranty;
  if (!validWarrantyMonths(warrantyMonths)) {
    throw new SerialTrackingError(`a warranty is a whole number of months from 1 to ${WARRANTY_MONTHS_MAX}`);
  }
  if (tracking === null) {
    throw new SerialTrackingError(
      'a warranty is recorded with each serial number sold: turn serial tracking on first',
    );
  }
  return { tracking, warrantyMonths };
}

/** A form sends an empty field as an empty text. */
function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null && value !== '';
}

/** The part of a product in the cloud's catalogue that decides about its serial numbers. */
export interface CloudSerialEntry {
  productId: string;
  unit: unknown;
  serialTracking?: unknown;
  warrantyMonths?: unknown;
}

/** Null when the entry says nothing about serial numbers: the till then keeps its own settings. */
export function cloudSerialSettings(entry: CloudSerialEntry): SerialSettings | null {
  if (entry.serialTracking === undefined && entry.warrantyMonths === undefined) return null;
  const { serialTracking: tracking = null, warrantyMonths = null } = entry;
  if (tracking !== null && !isSerialTracking(tracking)) throw malformed(entry, 'serialTracking');
  if (warrantyMonths !== null && !validWarrantyMonths(warrantyMonths)) {
    throw malformed(entry, 'warrantyMonths');
  }
  if (tracking === null || entry.unit !== 'piece') return { tracking: null, warrantyMonths: null };
  return { tracking, warrantyMonths };
}

function malformed(entry: CloudSerialEntry, field: string): RangeError {
  return new RangeError(`malformed cloud catalogue entry ${entry.productId} (${field})`);
}
