import type { Fixed } from '@kavru/decimal/fixed';
import { imeiUnverified } from '@kavru/domain/check-digits';
import type { SerialTracking } from '../catalogue/product-record.ts';
import { SerialTrackingError, type TrackedProduct, trackingOf } from '../catalogue/serial-tracking.ts';
import type { Db } from '../store/db.ts';
import {
  ImeiCheckDigitError,
  type ProductImei,
  SerialDuplicateError,
  SerialInvalidError,
  SerialRequiredError,
} from './errors.ts';
import { normaliseSerial } from './serial-text.ts';

const MAX_SERIALS_PER_LINE = 1000;

/**
 * Collects the unknown IMEIs whose check digit fails. An operation that can accept them with an override hands
 * one to its checks, and decides about the whole list before it writes anything.
 */
export interface FailingImeis {
  failing: ProductImei[];
}

/** The units that one document line of a tracked product moves. */
export interface SerialPlan extends TrackedProduct {
  /** Normalised, in the order in which they were named. */
  serials: string[];
}

export interface SerialLine {
  productId: string;
  quantity: Fixed;
  /** As it came with the request. */
  serials: unknown;
  /** Names the line in refusals, for example "a sale line". */
  what: string;
  /** Without it, an unknown IMEI with a wrong check digit is refused. */
  imei?: FailingImeis | undefined;
}

/** A tracked product names one unit for each piece, any other product none; then the plan is null. */
export function serialsForLine(db: Db, line: SerialLine): SerialPlan | null {
  const { productId, what } = line;
  const product = trackingOf(db, productId);
  const given = serialList(line.serials);
  if (!product) {
    if (given.length === 0) return null;
    throw new SerialTrackingError(`this product is not tracked by serial number: ${what} takes no serial`);
  }

  if (given.length > MAX_SERIALS_PER_LINE) {
    throw new SerialInvalidError(`at most ${MAX_SERIALS_PER_LINE} serial numbers per line`);
  }
  const tracked = `product ${product.sku} is tracked by serial number`;
  const units = wholeUnits(line.quantity);
  if (units === null) throw new SerialRequiredError(`${tracked}: ${what} is in whole units`);
  const serials = given.map((serial) => normaliseSerial(serial, product.tracking));
  if (serials.length !== units) {
    throw new SerialRequiredError(
      `${tracked}: ${what} of ${units} needs ${units} serial number(s), ${serials.length} given`,
    );
  }
  assertNoDuplicates(serials);
  screenCheckDigits(db, { productId, tracking: product.tracking, serials, imei: line.imei });
  return { ...product, serials };
}

/** The serial numbers of a request; none were named when the member is missing. */
export function serialList(given: unknown): unknown[] {
  if (given === undefined || given === null) return [];
  if (!Array.isArray(given)) throw new SerialInvalidError('serials must be a list');
  return given;
}

/** The number of pieces, or null when the quantity has a fraction. */
export function wholeUnits(quantity: Fixed): number | null {
  const units = quantity.rescale(0, 'DOWN');
  return units.rescale(quantity.scale).eq(quantity) ? Number(units.units) : null;
}

/** `seen` is shared by the lines of one document that name the same product. */
export function assertNoDuplicates(serials: readonly string[], seen: Set<string> = new Set()): void {
  for (const serial of serials) {
    if (seen.has(serial)) throw new SerialDuplicateError(`serial number ${serial} is given twice`);
    seen.add(serial);
  }
}

// By way of the product, since the units are indexed by tenant first.
const KNOWN_UNIT = `SELECT 1 FROM product p JOIN product_serial s
    ON s.tenant_id = p.tenant_id AND s.product_id = p.product_id AND s.serial = @serial
  WHERE p.product_id = @productId`;

/** A mistyped IMEI is caught by its last digit. One that this till knows for the product was accepted before. */
export function screenCheckDigits(
  db: Db,
  units: {
    productId: string;
    tracking: SerialTracking;
    serials: readonly string[];
    imei?: FailingImeis | undefined;
  },
): void {
  const { productId, tracking, serials, imei } = units;
  const failing = serials
    .filter((serial) => imeiUnverified(serial, tracking))
    .filter((serial) => db.get(KNOWN_UNIT, { productId, serial }) === undefined)
    .map((serial) => ({ productId, serial }));
  if (failing.length === 0) return;
  if (!imei) throw new ImeiCheckDigitError(failing);

  const listed = imei.failing.filter((one) => one.productId === productId).map((one) => one.serial);
  const known = new Set(listed);
  imei.failing.push(...failing.filter((one) => !known.has(one.serial)));
}
