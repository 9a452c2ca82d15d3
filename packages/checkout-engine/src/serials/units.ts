/*
 * Moves serial-numbered units into and out of stock, keeping the state of each in its
 * `product_serial` row. Both directions go serial by serial: find the unit, check that its status
 * allows the move, write the row, then write an event, which is handed back to the caller. The
 * assert functions make the same checks without writing, so a document can be refused before it
 * changes anything. The moves open no transaction of their own: a serial refused halfway has
 * earlier ones already written, and the caller's rollback must undo them.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { SerialAlreadyKnownError, SerialNotInStockError } from './errors.ts';
import { type SentSerialEvent, type SerialChange, type SerialEventKind, writeEvent } from './events.ts';

export type SerialStatus = 'in_stock' | 'sold' | 'in_transit' | 'gone';

const STATUS_WORDS: Readonly<Record<SerialStatus, string>> = {
  in_stock: 'in stock',
  sold: 'sold',
  in_transit: 'in transit to another outlet',
  gone: 'removed from stock',
};

/** Units of one product that a document moves together, named by their normalised serial numbers. */
export interface SerialMovement extends SerialChange {
  serials: readonly string[];
}

interface Unit {
  serialId: string;
  status: SerialStatus;
  outletId: string;
}

/**
 * The outlet is read but not filtered on. A unit held by another outlet is therefore found, so
 * stock-in refuses it as known and stock-out can say where it is.
 */
const UNIT = `SELECT serial_id AS serialId, status, outlet_id AS outletId FROM product_serial
  WHERE tenant_id = ? AND product_id = ? AND serial = ?`;

function unitOf(db: Db, product: { tenantId: string; productId: string }, serial: string): Unit | undefined {
  return db.get<Unit>(UNIT, product.tenantId, product.productId, serial);
}

const SERIALS_IN_STOCK = `SELECT serial FROM product_serial
  WHERE tenant_id = ? AND outlet_id = ? AND product_id = ? AND status = 'in_stock' ORDER BY serial`;

export function serialsInStock(db: Db, tenantId: string, outletId: string, productId: string): string[] {
  return db
    .all<{ serial: string }>(SERIALS_IN_STOCK, tenantId, outletId, productId)
    .map((unit) => unit.serial);
}

// Into stock

export interface UnitsIn {
  tenantId: string;
  productId: string;
  serials: readonly string[];
  /** For the receipt of a transfer, which may bring back what this till sent. */
  allowInTransit?: boolean | undefined;
}

export function assertCanStockIn(db: Db, units: UnitsIn): void {
  for (const serial of units.serials) {
    assertUnitCanComeIn(unitOf(db, units, serial), serial, units.allowInTransit);
  }
}

/**
 * Lets in a serial without a record, one that is gone, and one in transit when the caller allows
 * it. A unit in stock is refused whichever outlet holds it.
 */
function assertUnitCanComeIn(unit: Unit | undefined, serial: string, allowInTransit = false): void {
  if (!unit || unit.status === 'gone' || (unit.status === 'in_transit' && allowInTransit)) return;
  throw new SerialAlreadyKnownError(
    serial,
    unit.status === 'sold'
      ? "was sold: take it back through its sale's return"
      : `is already ${STATUS_WORDS[unit.status]}`,
  );
}

/**
 * The sale links and the warranty end are cleared, or a unit back on the shelf would still point
 * to its former sale.
 */
const PUT_IN_STOCK = `UPDATE product_serial
  SET status = 'in_stock', outlet_id = @outletId, sale_id = NULL, sale_line_id = NULL, warranty_ends_on = NULL,
    updated_at = @at
  WHERE serial_id = @serialId`;

/** A unit that was here before goes on with its old record and history. */
export function putInStock(db: Db, serialId: string, place: { outletId: string; at: string }): void {
  db.run(PUT_IN_STOCK, { serialId, outletId: place.outletId, at: place.at });
}

/** Brings units into stock, inside the document's transaction. Gives the events to queue for the cloud. */
export function stockIn(
  db: Db,
  movement: SerialMovement & { allowInTransit?: boolean | undefined },
): SentSerialEvent[] {
  // Each serial is looked up after the one before was written. A serial listed twice is thus
  // refused at its second turn: the first has made it `in_stock`.
  return movement.serials.map((serial) => {
    const known = unitOf(db, movement, serial);
    assertUnitCanComeIn(known, serial, movement.allowInTransit);
    const serialId = bringIn(db, movement, serial, known);
    return writeEvent(db, { ...movement, serialId, serial });
  });
}

/**
 * Gives the serial id that the event must name: the old one for a known unit, a new one otherwise.
 */
function bringIn(db: Db, movement: SerialMovement, serial: string, known: Unit | undefined): string {
  if (known) {
    putInStock(db, known.serialId, movement);
    return known.serialId;
  }
  const { tenantId, productId, outletId, at } = movement;
  const serialId = newId();
  const unit = { serialId, tenantId, productId, serial, status: 'in_stock', outletId };
  insertRecord(db, 'product_serial', { ...unit, createdAt: at, updatedAt: at });
  return serialId;
}

// Out of stock

export interface UnitsOut {
  tenantId: string;
  outletId: string;
  productId: string;
  serials: readonly string[];
}

export function assertInStock(db: Db, units: UnitsOut): void {
  for (const serial of units.serials) unitInStock(db, units, serial);
}

/**
 * Status and outlet must both match. A unit in stock at outlet B fails for a movement at outlet A.
 */
function unitInStock(db: Db, units: UnitsOut, serial: string): Unit {
  const unit = unitOf(db, units, serial);
  if (unit?.status === 'in_stock' && unit.outletId === units.outletId) return unit;
  throw new SerialNotInStockError(serial, `is ${whereInstead(unit)}`);
}

function whereInstead(unit: Unit | undefined): string {
  if (!unit) return 'not in stock (never received here)';
  // `unitInStock` has already returned the units of the right outlet, so `in_stock` can only mean
  // another one here.
  if (unit.status === 'in_stock') return 'in stock at another outlet';
  return `not in stock: ${STATUS_WORDS[unit.status]}`;
}

// The outlet stays: where the unit was sold, sent from, or left stock.
const TAKE_OUT = `UPDATE product_serial
  SET status = @status, sale_id = @saleId, sale_line_id = @saleLineId, warranty_ends_on = @warrantyEndsOn,
    updated_at = @at
  WHERE serial_id = @serialId`;

/** Takes units out of stock, inside the document's transaction. Gives the events to queue for the cloud. */
export function stockOut(db: Db, movement: SerialMovement): SentSerialEvent[] {
  const { productId, at } = movement;
  const status = statusAfter(movement.kind);
  // Only a sale leaves its ids and warranty on the unit. Any other movement writes null, even if
  // the caller filled those fields in.
  const isSale = status === 'sold';
  const saleLineId = isSale ? (movement.saleLineId ?? null) : null;
  const warrantyEndsOn = isSale ? (movement.warrantyEndsOn ?? null) : null;
  const saleId = isSale ? (movement.saleId ?? null) : null;

  return movement.serials.map((serial, seq) => {
    const { serialId } = unitInStock(db, movement, serial);
    db.run(TAKE_OUT, { serialId, status, saleId, saleLineId, warrantyEndsOn, at });
    // Ties the unit to its sale line. `seq` is the position in the movement, from zero: three
    // serials get 0, 1 and 2.
    if (saleLineId !== null) {
      insertRecord(db, 'sale_line_serial', {
        lineId: saleLineId,
        serialId,
        productId,
        serial,
        warrantyEndsOn,
        seq,
      });
    }
    return writeEvent(db, { ...movement, serialId, serial });
  });
}

/**
 * Every kind but `sold` and `transfer_out` ends as `gone`, so a kind added later does too unless
 * it gets its own case.
 */
function statusAfter(kind: SerialEventKind): SerialStatus {
  if (kind === 'sold') return 'sold';
  return kind === 'transfer_out' ? 'in_transit' : 'gone';
}
