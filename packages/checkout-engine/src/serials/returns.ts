import type { Fixed } from '@kavru/decimal/fixed';
import type { SerialTracking } from '../catalogue/product-record.ts';
import { trackingOf } from '../catalogue/serial-tracking.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import {
  SerialDuplicateError,
  SerialInvalidError,
  SerialNotOnSaleError,
  SerialRequiredError,
} from './errors.ts';
import { type SentSerialEvent, writeEvent } from './events.ts';
import { serialList, wholeUnits } from './line-check.ts';
import { normaliseSerial } from './serial-text.ts';
import { putInStock, type SerialMovement } from './units.ts';

/** A unit that a sale line sold, with the end of its warranty as it stood at the sale. */
interface SoldUnit {
  serialId: string;
  serial: string;
  warrantyEndsOn: string | null;
}

const SOLD_UNITS = `SELECT serial_id AS serialId, serial, warranty_ends_on AS warrantyEndsOn FROM sale_line_serial
  WHERE line_id = ? ORDER BY seq`;

function saleLineSerials(db: Db, lineId: string): SoldUnit[] {
  return db.all<SoldUnit>(SOLD_UNITS, lineId);
}

const RETURNABLE = `SELECT s.serial FROM sale_line_serial s
  WHERE s.line_id = ? AND NOT EXISTS
    (SELECT 1 FROM return_line_serial r WHERE r.original_line_id = s.line_id AND r.serial_id = s.serial_id)
  ORDER BY s.seq`;

/** The units of a sale line that have not come back yet, in the order of the sale. */
export function returnableSerials(db: Db, lineId: string): string[] {
  return db.all<{ serial: string }>(RETURNABLE, lineId).map((unit) => unit.serial);
}

const RETURNED_UNITS = 'SELECT serial FROM return_line_serial WHERE return_line_id = ? ORDER BY rowid';

export function returnLineSerials(db: Db, returnLineId: string): string[] {
  return db.all<{ serial: string }>(RETURNED_UNITS, returnLineId).map((unit) => unit.serial);
}

export interface ReturnedSerials {
  originalLineId: string;
  productId: string;
  quantity: Fixed;
  /** As they came with the request. */
  serials: unknown;
  /** Shared by all lines of one return, so that none names a unit twice. */
  claimed: Set<string>;
}

/**
 * A line that sold serial numbers takes them back by name, also when the product is no longer tracked. Null when
 * the line sold none.
 */
export function serialsForReturnLine(db: Db, line: ReturnedSerials): string[] | null {
  const sold = new Set(saleLineSerials(db, line.originalLineId).map((unit) => unit.serial));
  const given = serialList(line.serials);
  if (sold.size === 0) {
    if (given.length === 0) return null;
    throw new SerialNotOnSaleError('this sale line sold no serial number: the return takes none');
  }

  const tracking = trackingOf(db, line.productId)?.tracking ?? 'serial';
  const serials = given.map((serial) => readSerial(serial, tracking, sold));
  const units = wholeUnits(line.quantity);
  if (units !== serials.length) {
    throw new SerialRequiredError(
      `this sale line sold serial numbers: name the ${units ?? 'whole'} unit(s) returned (one serial each), ` +
        `${serials.length} given`,
    );
  }
  const open = new Set(returnableSerials(db, line.originalLineId));
  for (const serial of serials) {
    const key = `${line.originalLineId} ${serial}`;
    if (line.claimed.has(key)) throw new SerialDuplicateError(`serial number ${serial} is given twice`);
    line.claimed.add(key);
    if (open.has(serial)) continue;
    const why = sold.has(serial) ? 'was already returned' : 'was not sold on this sale line';
    throw new SerialNotOnSaleError(`serial number ${serial} ${why}`);
  }
  return serials;
}

/**
 * The product may have changed its tracking since the sale. So a serial named exactly as it was sold is taken as
 * it is, and one that is no IMEI is read as a plain serial number.
 */
function readSerial(given: unknown, tracking: SerialTracking, sold: ReadonlySet<string>): string {
  if (typeof given === 'string' && sold.has(given)) return given;
  try {
    return normaliseSerial(given, tracking);
  } catch (error) {
    if (!(error instanceof SerialInvalidError)) throw error;
    return normaliseSerial(given, 'serial');
  }
}

const SOLD_UNIT = 'SELECT serial_id AS serialId FROM sale_line_serial WHERE line_id = ? AND serial = ?';

/**
 * Puts returned units back into the stock of the return's outlet, inside the return's transaction. They have
 * passed `serialsForReturnLine`. Gives the events to queue for the cloud.
 */
export function returnIn(
  db: Db,
  movement: SerialMovement & { originalLineId: string; returnLineId: string },
): SentSerialEvent[] {
  const { originalLineId, returnLineId } = movement;
  return movement.serials.map((serial) => {
    const { serialId } = db.get<{ serialId: string }>(SOLD_UNIT, originalLineId, serial)!;
    putInStock(db, serialId, movement);
    insertRecord(db, 'return_line_serial', { returnLineId, originalLineId, serialId, serial });
    return writeEvent(db, { ...movement, serialId, serial });
  });
}
