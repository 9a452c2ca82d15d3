import { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { quantityOfMilli, smallerOf } from '../amounts.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { milliExpr } from '../store/schema/stock.ts';
import { LotExpiredError, LotRecalledError } from './errors.ts';
import { lotOfProduct, lotsWithGoods } from './lots.ts';
import { writeMovementInTx } from './movements.ts';

/** What a sale or return line moved in one lot. */
export interface LotQuantity {
  lotId: string;
  /** Above zero, with three decimals. */
  quantity: string;
}

interface LotShare {
  lotId: string;
  quantity: Fixed;
}

/** A quantity spread over lots, and what none of them could take. */
interface Split {
  lots: LotShare[];
  withoutLot: Fixed;
}

// Sale

export interface SoldStock {
  tenantId: string;
  outletId: string;
  productId: string;
  lineId: string;
  saleId: string;
  quantity: Fixed;
  /** The lot that the cashier chose, if any. */
  lotId: string | null;
  businessDate: string;
  /** When the sale was posted. */
  at: string;
}

/**
 * Takes a sold quantity out of stock, inside the sale's transaction, and gives the lots it came from. A sale is
 * never refused for lack of stock, only when the goods lie in a recalled lot.
 */
export function consumeStockForSaleLine(db: Db, line: SoldStock): LotQuantity[] {
  const { lots, withoutLot } = splitSale(db, line);
  const takeOut = (quantity: Fixed, lotId: string | null) =>
    writeMovementInTx(db, { ...movementOf(line), reason: 'sale', quantityDelta: quantity.neg(), lotId });

  if (!withoutLot.isZero()) takeOut(withoutLot, null);
  return lots.map(({ lotId, quantity }, seq) => {
    takeOut(quantity, lotId);
    const taken = { lotId, quantity: quantity.toString() };
    insertRecord(db, 'sale_line_lot', { lineId: line.lineId, ...taken, seq });
    return taken;
  });
}

const NAME_IF_IN_LOTS = 'SELECT name_fr AS name FROM product WHERE product_id = ? AND track_lots = 1';

function splitSale(db: Db, line: SoldStock): Split {
  if (line.lotId !== null)
    return { lots: [chosenLot(db, line, line.lotId)], withoutLot: Fixed.zero(QUANTITY_SCALE) };
  const product = db.get<{ name: string }>(NAME_IF_IN_LOTS, line.productId);
  return product ? firstExpiryFirst(db, line, product.name) : { lots: [], withoutLot: line.quantity };
}

/** The whole quantity comes from the chosen lot, even when that takes the lot below zero: the goods are there. */
function chosenLot(db: Db, line: SoldStock, lotId: string): LotShare {
  const lot = lotOfProduct(db, line.tenantId, line.productId, lotId);
  if (lot.recalledAt !== null) {
    throw new LotRecalledError(`lot ${lot.lotNumber} is recalled and cannot be sold`);
  }
  if (expiredOn(lot, line.businessDate)) {
    throw new LotExpiredError(`lot ${lot.lotNumber} expired on ${lot.expiryDate}`);
  }
  return { lotId, quantity: line.quantity };
}

/** Expired goods are taken only when no lot in date has any left. */
function firstExpiryFirst(db: Db, line: SoldStock, productName: string): Split {
  const held = lotsWithGoods(db, line.tenantId, line.outletId, line.productId);
  const sellable = held.filter((lot) => lot.recalledAt === null);
  const inDate = sellable.filter((lot) => !expiredOn(lot, line.businessDate));
  const expired = sellable.filter((lot) => expiredOn(lot, line.businessDate));

  const lots: LotShare[] = [];
  let remaining = line.quantity;
  for (const { lotId, onHandMilli } of [...inDate, ...expired]) {
    if (remaining.isZero()) break;
    const quantity = smallerOf(quantityOfMilli(onHandMilli), remaining);
    lots.push({ lotId, quantity });
    remaining = remaining.sub(quantity);
  }
  if (!remaining.isZero() && sellable.length < held.length) {
    const why = 'the remaining stock of this product is in a recalled lot; it cannot be sold';
    throw new LotRecalledError(why, productName);
  }
  return { lots, withoutLot: remaining };
}

/** A lot may still be sold on the day it expires. */
export function expiredOn(lot: { expiryDate: string | null }, date: string): boolean {
  return lot.expiryDate !== null && lot.expiryDate < date;
}

// Return

export interface ReturnedStock {
  tenantId: string;
  outletId: string;
  productId: string;
  originalLineId: string;
  /** Its row in `return_line` is written already. */
  returnLineId: string;
  /** The original sale. */
  saleId: string;
  quantity: Fixed;
  /** When the return was posted. */
  at: string;
}

/**
 * Thousandths that came back into the lot of a row `s` of `sale_line_lot`. It goes by way of the return lines
 * because these are indexed by the sale line.
 */
export const GIVEN_BACK_MILLI = `(SELECT coalesce(sum(${milliExpr('g.quantity')}), 0)
  FROM return_line r JOIN return_line_lot g ON g.return_line_id = r.return_line_id
  WHERE r.original_line_id = s.line_id AND g.lot_id = s.lot_id)`;

const OPEN_LOTS = `SELECT s.lot_id AS lotId, ${milliExpr('s.quantity')} - ${GIVEN_BACK_MILLI} AS openMilli
  FROM sale_line_lot s WHERE s.line_id = ? ORDER BY s.seq DESC`;

/**
 * Puts a returned quantity back into stock, inside the return's transaction, and gives the lots that took it:
 * those it came from, the last one first, recalled and expired ones included.
 */
export function restoreStockForReturnLine(db: Db, line: ReturnedStock): LotQuantity[] {
  const { lots, withoutLot } = splitReturn(db, line);
  const bringIn = (quantity: Fixed, lotId: string | null) =>
    writeMovementInTx(db, { ...movementOf(line), reason: 'return', quantityDelta: quantity, lotId });

  const givenBack = lots.map(({ lotId, quantity }) => {
    bringIn(quantity, lotId);
    const given = { lotId, quantity: quantity.toString() };
    const { returnLineId, originalLineId } = line;
    insertRecord(db, 'return_line_lot', { returnLineId, originalLineId, ...given });
    return given;
  });
  if (!withoutLot.isZero()) bringIn(withoutLot, null);
  return givenBack;
}

function splitReturn(db: Db, line: ReturnedStock): Split {
  const lots: LotShare[] = [];
  let remaining = line.quantity;
  for (const { lotId, openMilli } of db.all<{ lotId: string; openMilli: number }>(
    OPEN_LOTS,
    line.originalLineId,
  )) {
    if (remaining.isZero()) break;
    if (openMilli <= 0) continue;
    const quantity = smallerOf(quantityOfMilli(openMilli), remaining);
    lots.push({ lotId, quantity });
    remaining = remaining.sub(quantity);
  }
  return { lots, withoutLot: remaining };
}

function movementOf(line: SoldStock | ReturnedStock) {
  const { tenantId, outletId, productId, saleId, at } = line;
  return { tenantId, outletId, productId, saleId, occurredAt: at };
}

// Reading

export interface SaleLineLot {
  lineId: string;
  lotId: string;
  lotNumber: string;
  expiryDate: string | null;
  quantity: string;
}

const SALE_LINE_LOTS = `SELECT s.line_id AS lineId, s.lot_id AS lotId, l.lot_number AS lotNumber,
    l.expiry_date AS expiryDate, s.quantity
  FROM sale_line sl JOIN sale_line_lot s ON s.line_id = sl.line_id JOIN stock_lot l ON l.lot_id = s.lot_id
  WHERE sl.sale_id = ? ORDER BY s.line_id, s.seq`;

/** The lots that the lines of a sale took, in the order in which they were taken. */
export function saleLineLots(db: Db, saleId: string): SaleLineLot[] {
  return db.all<SaleLineLot>(SALE_LINE_LOTS, saleId);
}
