import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { sumOf, sumOfStored } from '../amounts.ts';
import { serialsForReturnLine } from '../serials/returns.ts';
import { remoteReturnsForLine } from '../shared-tills/return-claims.ts';
import type { Db } from '../store/db.ts';
import { ReturnAllowanceExceededError, ReturnLineNotFoundError } from './errors.ts';
import type { ReturnLineRequest, ReturnRequest } from './return-request.ts';

// What has come back

interface ReturnedPart {
  quantity: string;
  line_total: string;
  tax_amount: string;
}

const RETURNED_HERE = 'SELECT quantity, line_total, tax_amount FROM return_line WHERE original_line_id = ?';

/** Every return of a sale line, on whatever till, and the quantity that other tills are about to take back. */
function returnsOfLine(db: Db, lineId: string): { parts: ReturnedPart[]; held: Fixed } {
  const { claims, heldQty: held } = remoteReturnsForLine(db, lineId);
  return { parts: [...db.all<ReturnedPart>(RETURNED_HERE, lineId), ...claims], held };
}

function quantityOf(parts: readonly ReturnedPart[]): Fixed {
  return sumOf(
    parts.map(({ quantity }) => Fixed.fromString(quantity, QUANTITY_SCALE)),
    QUANTITY_SCALE,
  );
}

/** How much of a sale line can still come back. */
export interface LineAllowance {
  lineId: string;
  cafeLineId: string | null;
  sold: string;
  remaining: string;
}

const LINES_OF_SALE = `SELECT line_id AS lineId, cafe_line_id AS cafeLineId, quantity FROM sale_line
  WHERE sale_id = ? ORDER BY rowid`;

/** What of each line of a sale can still come back. */
export function saleLineAllowances(db: Db, saleId: string): LineAllowance[] {
  return db
    .all<{ lineId: string; cafeLineId: string | null; quantity: string }>(LINES_OF_SALE, saleId)
    .map(({ lineId, cafeLineId, quantity }) => {
      const sold = Fixed.fromString(quantity, QUANTITY_SCALE);
      const { parts, held } = returnsOfLine(db, lineId);
      const remaining = sold.sub(quantityOf(parts)).sub(held);
      return { lineId, cafeLineId, sold: sold.toString(), remaining: remaining.toString() };
    });
}

// What comes back now

/** A part of a sale line that comes back, with what it is worth. */
export interface ReturnedLine {
  originalLineId: string;
  productId: string;
  quantity: Fixed;
  /** As the sale has it. */
  unitPrice: string;
  subtotal: Fixed;
  tax: Fixed;
  total: Fixed;
  /** The units that come back by their serial number; null when the line sold none. */
  serials: string[] | null;
}

interface SoldLine {
  productId: string;
  unitPrice: string;
  quantity: Fixed;
  total: Fixed;
  tax: Fixed;
}

/** What has come back of a sale line before, the earlier entries of the same request included. */
interface Returned {
  quantity: Fixed;
  total: Fixed;
  tax: Fixed;
  held: Fixed;
}

/**
 * Works out what the requested lines are worth, from the sale alone: later prices and tax rates do not matter. With
 * `preview`, serial numbers that are not named yet are not asked for.
 */
export function planReturnedLines(
  db: Db,
  { originalSaleId, lines }: ReturnRequest,
  { scale, preview }: { scale: number; preview: boolean },
): ReturnedLine[] {
  const returned = new Map<string, Returned>();
  const claimed = new Set<string>();
  return lines.map((request) => {
    const { originalLineId, serials } = request;
    const sold = soldLine(db, originalSaleId, originalLineId, scale);
    const before = returned.get(originalLineId) ?? returnedBefore(db, originalLineId, scale);
    const quantity = returnableQuantity(request, sold, before);
    const { productId, unitPrice } = sold;
    const units =
      preview && !serials?.length
        ? null
        : serialsForReturnLine(db, { originalLineId, productId, quantity, serials, claimed });
    const { total, tax } = worthOf(quantity, sold, before);
    returned.set(originalLineId, {
      quantity: before.quantity.add(quantity),
      total: before.total.add(total),
      tax: before.tax.add(tax),
      held: before.held,
    });
    const subtotal = total.sub(tax);
    return { originalLineId, productId, quantity, unitPrice, subtotal, tax, total, serials: units };
  });
}

const SOLD_LINE = `SELECT product_id AS productId, unit_price AS unitPrice, quantity, line_total AS total,
    tax_amount AS tax
  FROM sale_line WHERE line_id = ? AND sale_id = ?`;

function soldLine(db: Db, saleId: string, lineId: string, scale: number): SoldLine {
  const row = db.get<Record<keyof SoldLine, string>>(SOLD_LINE, lineId, saleId);
  if (!row) throw new ReturnLineNotFoundError(`sale line ${lineId} does not belong to sale ${saleId}`);
  return {
    productId: row.productId,
    unitPrice: row.unitPrice,
    quantity: Fixed.fromString(row.quantity, QUANTITY_SCALE),
    total: storedAmount(row.total, scale),
    tax: storedAmount(row.tax, scale),
  };
}

export function returnedBefore(db: Db, lineId: string, scale: number): Returned {
  const { parts, held } = returnsOfLine(db, lineId);
  return {
    quantity: quantityOf(parts),
    total: sumOfStored(parts, 'line_total', scale),
    tax: sumOfStored(parts, 'tax_amount', scale),
    held,
  };
}

function returnableQuantity(request: ReturnLineRequest, sold: SoldLine, before: Returned): Fixed {
  const quantity = Fixed.fromString(request.quantity, QUANTITY_SCALE);
  if (quantity.isZero() || quantity.isNegative()) {
    throw new RangeError(`a return quantity must be greater than zero, got ${request.quantity}`);
  }
  const remaining = sold.quantity.sub(before.quantity).sub(before.held);
  if (quantity.cmp(remaining) > 0) {
    throw new ReturnAllowanceExceededError(
      `return of ${quantity} for line ${request.originalLineId} exceeds remaining allowance ${remaining} ` +
        `(original ${sold.quantity}, already returned ${before.quantity})`,
    );
  }
  return quantity;
}

/**
 * The share of all that has come back, less what was given back before. So the parts of a line add up to exactly what
 * was paid for it, however they were rounded. The share of what other tills are about to take back is left to them.
 */
function worthOf(quantity: Fixed, sold: SoldLine, before: Returned): { total: Fixed; tax: Fixed } {
  const taken = before.quantity.add(before.held);
  const worth = (amount: Fixed, givenBack: Fixed): Fixed => {
    const shareOf = (part: Fixed): Fixed => amount.mulExact(part).div(sold.quantity, amount.scale);
    const toOthers = shareOf(taken).sub(shareOf(before.quantity));
    return shareOf(taken.add(quantity)).sub(toOthers).sub(givenBack);
  };
  return { total: worth(sold.total, before.total), tax: worth(sold.tax, before.tax) };
}
