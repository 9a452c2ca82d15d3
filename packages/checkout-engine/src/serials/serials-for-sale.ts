/*
 * Answers the till's questions about serial numbers around a sale: whether they are in use,
 * whether a unit may be sold, which unit a scanned code means, and which units of a product an
 * outlet has. Typed or scanned text is normalised before it reaches a query, because serials are
 * compared exactly. Expected refusals come back as a verdict or as null, so that the till can go
 * on, while other errors are thrown.
 */
import { imeiUnverified } from '@kavru/domain/check-digits';
import { serialForm } from '@kavru/domain/serial-numbers';
import { getProduct, type Product } from '../catalogue/product-record.ts';
import { trackingOf } from '../catalogue/serial-tracking.ts';
import type { Db } from '../store/db.ts';
import { SerialInvalidError, SerialNotInStockError } from './errors.ts';
import { screenCheckDigits } from './line-check.ts';
import { normaliseSerial } from './serial-text.ts';
import { assertInStock, type SerialStatus } from './units.ts';

/**
 * Either half is enough. Existing units count even after tracking was turned off everywhere, and a
 * tracked product counts before its first unit arrives.
 */
const USES_SERIALS = `SELECT EXISTS (SELECT 1 FROM product_serial WHERE tenant_id = @tenantId)
  OR EXISTS (SELECT 1 FROM product WHERE tenant_id = @tenantId AND serial_tracking IS NOT NULL) AS used`;

/** Whether the till shows its menu for serial numbers. */
export function usesSerials(db: Db, tenantId: string): boolean {
  // A SELECT without FROM gives exactly one row, which is why the result is not tested for being
  // missing.
  return db.get<{ used: number }>(USES_SERIALS, { tenantId })!.used === 1;
}

// Before a sale

export type SerialVerdict =
  | { ok: true; serial: string }
  | { ok: false; reason: 'not_tracked' | 'invalid' | 'not_in_stock'; message: string };

export interface SerialForSale {
  tenantId: string;
  outletId: string;
  productId: string;
  serial: unknown;
}

/** Lets the till warn as soon as a unit is scanned. The sale checks the same again. */
export function checkSerialForSale(db: Db, params: SerialForSale): SerialVerdict {
  const { tenantId, outletId, productId } = params;
  const product = trackingOf(db, productId);
  if (!product) {
    const message = 'this product is not tracked by serial number';
    return { ok: false, reason: 'not_tracked', message };
  }
  // The order matters: the two later checks expect the stored form. That form is also what the
  // verdict returns, so " ab-12 / 3 " comes back as "AB-12/3".
  try {
    const serial = normaliseSerial(params.serial, product.tracking);
    screenCheckDigits(db, { productId, tracking: product.tracking, serials: [serial] });
    assertInStock(db, { tenantId, outletId, productId, serials: [serial] });
    return { ok: true, serial };
  } catch (error) {
    if (error instanceof SerialInvalidError) return { ok: false, reason: 'invalid', message: error.message };
    if (error instanceof SerialNotInStockError) {
      return { ok: false, reason: 'not_in_stock', message: error.message };
    }
    // Anything else, such as a failing database, must not look like a refused unit.
    throw error;
  }
}

// Scan

export interface ScanSerial {
  tenantId: string;
  outletId: string;
  code: string;
}

export interface ScannedSerial {
  productId: string;
  serial: string;
  product: Product;
}

/**
 * Two rows suffice to tell a single match from an ambiguous one.
 */
const SCANNED_UNITS = `SELECT product_id AS productId, serial FROM product_serial
  WHERE tenant_id = ? AND serial IN (?, ?) AND outlet_id = ? AND status = 'in_stock' LIMIT 2`;

/** The one unit in stock that carries the code; null when there is none or more than one. */
export function findSerialInStock(db: Db, params: ScanSerial): ScannedSerial | null {
  const { tenantId, outletId } = params;
  // A scan names no product, so its tracking is unknown and the code is tried in both forms.
  const code = serialForm(params.code, 'serial');
  if (code === '') return null;
  const [unit, another] = db.all<{ productId: string; serial: string }>(
    SCANNED_UNITS,
    tenantId,
    code,
    serialForm(code, 'imei'),
    outletId,
  );
  // "351-204770021460" could match one unit stored with the hyphen and another stored as a bare
  // IMEI. Picking either might sell the wrong product.
  if (!unit || another) return null;
  return { ...unit, product: getProduct(db, unit.productId, tenantId) };
}

// Units of a product

export interface SerialUnit {
  serialId: string;
  serial: string;
  productId: string;
  status: SerialStatus;
  outletId: string;
  warrantyEndsOn: string | null;
  updatedAt: string;
  /** Left out unless the IMEI was accepted with a wrong check digit. */
  imeiUnverified?: true;
}

export interface ListSerials {
  tenantId: string;
  outletId: string;
  productId: string;
  status?: SerialStatus | undefined;
}

const PRODUCT_UNITS = `SELECT serial_id AS serialId, serial, product_id AS productId, status, outlet_id AS outletId,
    warranty_ends_on AS warrantyEndsOn, updated_at AS updatedAt
  FROM product_serial WHERE tenant_id = ? AND outlet_id = ? AND product_id = ? AND status = ? ORDER BY serial`;

/**
 * Without a status it lists the units in stock. The check digit is judged by the product's present
 * tracking, not by the one under which the unit came in.
 */
export function listSerials(db: Db, params: ListSerials): SerialUnit[] {
  const { tenantId, outletId, productId, status = 'in_stock' } = params;
  const { serialTracking = null } = getProduct(db, productId, tenantId);
  return db
    .all<SerialUnit>(PRODUCT_UNITS, tenantId, outletId, productId, status)
    .map((unit) => (imeiUnverified(unit.serial, serialTracking) ? { ...unit, imeiUnverified: true } : unit));
}
