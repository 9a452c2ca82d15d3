/*
 * Sends goods back to a supplier and takes them out of stock. The lines are checked and priced in
 * full before the transaction, which writes the return, lowers the stock line by line, sends the
 * serial events and adds the audit entry. A return that names its receipt is limited to what that
 * delivery brought less what already went back, takes its default cost from there and draws on its
 * lots first. Without a receipt there is no such limit, and the average cost is the default.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { newJournalId } from '@kavru/domain/ids-and-hashes';
import { checkedUnitCost } from '../amounts.ts';
import { getProduct } from '../catalogue/product-record.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getSupplierRow } from '../customers/supplier-records.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { businessDateNow } from '../locale/settings.ts';
import { enqueueSerialEvents, type SentSerialEvent } from '../serials/events.ts';
import { assertInStock, stockOut } from '../serials/units.ts';
import { averageCost } from '../stock/average-cost.ts';
import { expiredOn } from '../stock/lot-allocation.ts';
import { type Lot, lotsWithGoods } from '../stock/lots.ts';
import { writeMovementInTx } from '../stock/movements.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { withTransaction } from '../store/transaction.ts';
import { documentTotal, lineValue, positiveQuantity, quantitySum } from './amounts.ts';
import { nextNumber } from './document-numbers.ts';
import { SupplierReturnExceedsReceiptError, UnitCostMissingError } from './errors.ts';
import { piecesFrom } from './lot-pieces.ts';
import { getSupplierReceipt, type SupplierReceipt } from './receipt-view.ts';
import { isRecorded, nonBlank, type OptionalText, serialReader } from './request-rules.ts';
import { serialsJson, withSerials } from './stored-serials.ts';
import { type SupplierPosting, supplierPosting } from './supplier-posting.ts';

export interface SupplierReturn {
  returnId: string;
  number: string;
  total: string;
  returnedAt: string;
  lines: { productId: string; quantity: string; unitCost: string; lineTotal: string; serials?: string[] }[];
}

/**
 * `returnId` comes from the caller; a second call with it returns the stored return and moves no
 * stock.
 */
export interface ReturnToSupplier extends StaffRequest {
  outletId: string;
  returnId: string;
  supplierId: string;
  /** The delivery that brought the goods, which then bounds what may go back. */
  receiptId?: OptionalText;
  lines: readonly {
    productId: string;
    quantity: string;
    /** Without it the receipt's cost, or else the average. */
    unitCost?: OptionalText;
    serials?: readonly string[] | undefined;
  }[];
  reason: string;
}

/**
 * Has no column for the cost of the goods: unit costs are kept on the lines, the sum of them in
 * `total`.
 */
const INSERT_RETURN = `INSERT INTO supplier_return
  (return_id, tenant_id, supplier_id, receipt_id, number, total, reason, created_by_staff_id, created_at)
  VALUES (@documentId, @tenantId, @supplierId, @receiptId, @documentNumber, @total, @reason, @staffId, @at)`;

/** Lowers what the shop owes. The average cost stays, and the stock may go below zero. */
export function returnToSupplier(ctx: EngineContext, params: ReturnToSupplier): SupplierReturn {
  const { db } = ctx;
  const { tenantId, deviceId, outletId, supplierId, returnId: documentId } = params;
  getDevice(db, deviceId, tenantId);
  const author = permittedAuthor(ctx, params, 'purchase.return', 'return goods to a supplier');
  // Ahead of the line checks, which a repeat would fail: its serials have left the stock and its
  // quantity no longer counts as returnable.
  if (isRecorded(db, tenantId, 'return', documentId)) return returnView(db, documentId);
  const supplier = getSupplierRow(db, supplierId, tenantId);
  const reason = nonBlank(params.reason);
  if (reason === null) throw new RangeError('a reason is required to return goods to a supplier');
  if (params.lines.length === 0) throw new RangeError('a supplier return needs at least one line');
  const receipt = params.receiptId ? getSupplierReceipt(db, tenantId, params.receiptId) : null;
  // Otherwise goods could be charged to one supplier within the limits and at the costs of another
  // one's delivery.
  if (receipt && receipt.supplierId !== supplierId)
    throw new RangeError('that receipt is from another supplier');
  const lines = checkLines(db, params, receipt);
  const total = documentTotal(lines);

  return withTransaction(db, () => {
    const number = nextNumber(db, tenantId, 'return');
    // The receipt id goes along for the choice of lots, the reason for the history of the serial
    // units.
    const posting = {
      ...supplierPosting(author, supplier, { outletId, documentId, documentNumber: number }),
      receiptId: receipt?.receiptId ?? null,
      reason,
    };
    db.run(INSERT_RETURN, { ...posting, total });
    const events = lines.flatMap((line) => takeLineOut(db, posting, line));
    enqueueSerialEvents(ctx.enqueue, {
      tenantId,
      deviceId,
      aggregateId: documentId,
      events,
      occurredAt: posting.at,
    });
    ctx.audit({
      ...author,
      action: 'supplier_return.posted',
      subjectType: 'supplier_return',
      subjectId: documentId,
      detail: { number, supplierId, receiptId: posting.receiptId, total, reason },
    });
    return returnView(db, documentId);
  });
}

/**
 * A return line after its checks: the quantity is positive and the cost is settled. `serials` is
 * null when the line has none.
 */
interface CheckedLine {
  productId: string;
  trackLots: boolean;
  quantity: Fixed;
  unitCost: string;
  lineTotal: Fixed;
  serials: string[] | null;
}

function checkLines(db: Db, params: ReturnToSupplier, receipt: SupplierReceipt | null): CheckedLine[] {
  const { tenantId, outletId } = params;
  const readSerials = serialReader(db, 'a supplier return line');
  // What each product may still send back, lowered line by line so that two lines of one product
  // share a single limit. With 10 brought and 3 returned before, 7 are left; a line of 5 leaves 2,
  // and a further line of 3 is refused.
  const returnable = new Map<string, Fixed>();

  return params.lines.map(({ productId, ...line }) => {
    const { trackLots } = getProduct(db, productId, tenantId);
    const quantity = positiveQuantity(line.quantity, 'returned quantity');
    const serials = readSerials(productId, quantity, line.serials);
    // Units named by serial must be in stock at this outlet, whereas a plain quantity is not
    // checked against the stock.
    if (serials) assertInStock(db, { tenantId, outletId, productId, serials });
    if (receipt) {
      // A remainder of zero is an object and so passes `??`; only a product not met before is
      // looked up in the database.
      const left = returnable.get(productId) ?? stillReturnable(db, receipt, productId);
      if (quantity.cmp(left) > 0) {
        throw new SupplierReturnExceedsReceiptError(
          `only ${left} of this product from receipt ${receipt.number} can still go back`,
        );
      }
      returnable.set(productId, left.sub(quantity));
    }
    // If the receipt has the product on several lines, the first of them gives the cost. With a
    // receipt the product is sure to be on it, as stillReturnable throws otherwise.
    const cost =
      nonBlank(line.unitCost) ??
      receipt?.lines.find((brought) => brought.productId === productId)?.unitCost ??
      averageCost(db, tenantId, productId);
    // Reached without a given cost, a receipt's cost or a known average. A cost of zero would be a
    // value and does not end here.
    if (cost === null) throw new UnitCostMissingError('no unit cost known for this product: give one');
    const unitCost = checkedUnitCost(cost);
    return { productId, trackLots, quantity, unitCost, serials, lineTotal: lineValue(quantity, unitCost) };
  });
}

/**
 * Finds earlier returns by the receipt they name, so a return posted without a receipt does not
 * lower the remainder.
 */
const RETURNED = `SELECT l.quantity FROM supplier_return r JOIN supplier_return_line l ON l.return_id = r.return_id
  WHERE r.receipt_id = ? AND l.product_id = ?`;

/**
 * Adds up the lines of the receipt for the product, then takes off what earlier returns sent back.
 * Lines of the return being checked are not stored yet; the map in checkLines accounts for them.
 */
function stillReturnable(db: Db, receipt: SupplierReceipt, productId: string): Fixed {
  const brought = receipt.lines.filter((line) => line.productId === productId);
  if (brought.length === 0) {
    throw new SupplierReturnExceedsReceiptError(`receipt ${receipt.number} has no such product`);
  }
  const returned = db.all<{ quantity: string }>(RETURNED, receipt.receiptId, productId);
  return quantitySum(brought.map((line) => line.quantity)).sub(
    quantitySum(returned.map((line) => line.quantity)),
  );
}

type ReturnPosting = SupplierPosting & { receiptId: string | null; reason: string };

function takeLineOut(db: Db, posting: ReturnPosting, line: CheckedLine): SentSerialEvent[] {
  const { productId, unitCost, serials } = line;
  // A product that is not tracked by lots gets an empty list, and its movement then carries no lot
  // id.
  const lots = line.trackLots ? lotsToSendBack(db, posting, productId) : [];
  // Writes a movement for each piece, but keeps only the first id. If 8 is split into 5 from one
  // lot and 3 from the next, the movements are -5 and -3, and the return line points to the -5.
  const [movementId] = piecesFrom(lots, line.quantity).map(({ lot, quantity }) =>
    writeMovementInTx(db, {
      ...posting,
      productId,
      unitCost,
      lotId: lot?.lotId,
      quantityDelta: quantity.neg(),
      reason: 'supplier_return',
      note: `Retour fournisseur ${posting.documentNumber}`,
      occurredAt: posting.at,
    }),
  );
  insertRecord(db, 'supplier_return_line', {
    productId,
    unitCost,
    stockMovementId: movementId!,
    returnLineId: newJournalId(),
    returnId: posting.documentId,
    quantity: line.quantity.toString(),
    lineTotal: line.lineTotal.toString(),
    serialsJson: serialsJson(serials),
  });
  // The stock is already lowered by the movements above; what follows concerns the single units.
  if (!serials) return [];
  return stockOut(db, { ...posting, productId, serials, kind: 'supplier_return', note: posting.reason });
}

/**
 * The receipt line holds no lot itself, so the lot is read from the stock movement it points to. A
 * null receipt id matches no row and leaves the set empty.
 */
const LOTS_BROUGHT = `SELECT m.lot_id AS lotId
  FROM supplier_receipt_line l JOIN stock_movement m ON m.movement_id = l.stock_movement_id
  WHERE l.receipt_id = ? AND l.product_id = ?`;

/** What the named delivery brought, then what cannot be sold: a recalled lot that kept its stock would block sales. */
function lotsToSendBack(db: Db, { tenantId, outletId, receiptId }: ReturnPosting, productId: string): Lot[] {
  const brought = new Set(
    db.all<{ lotId: string }>(LOTS_BROUGHT, receiptId, productId).map((row) => row.lotId),
  );
  // The shop's business date, not the clock of the machine, decides whether a lot has expired.
  const today = businessDateNow(db, tenantId);
  // In order of weight: a later rule counts only between lots that the earlier ones do not tell
  // apart.
  const comesFirst = [
    (lot: Lot) => brought.has(lot.lotId),
    (lot: Lot) => lot.recalledAt !== null,
    (lot: Lot) => expiredOn(lot, today),
  ];
  // The first rule that holds for just one of the two lots decides, and that lot goes first: if it
  // holds for `a` alone, the result is 0 - 1 = -1. With no such rule the result is 0, and the
  // stable sort keeps the order of lotsWithGoods.
  return lotsWithGoods(db, tenantId, outletId, productId).sort((a, b) => {
    const deciding = comesFirst.find((holds) => holds(a) !== holds(b));
    return deciding ? Number(deciding(b)) - Number(deciding(a)) : 0;
  });
}

const RETURN = `SELECT return_id AS returnId, number, total, created_at AS returnedAt
  FROM supplier_return WHERE return_id = ?`;
const LINES = `SELECT product_id AS productId, quantity, unit_cost AS unitCost, line_total AS lineTotal,
    serials_json AS serialsJson
  FROM supplier_return_line WHERE return_id = ? ORDER BY rowid`;

function returnView(db: Db, returnId: string): SupplierReturn {
  type LineRow = Omit<SupplierReturn['lines'][number], 'serials'> & { serialsJson: string | null };
  // Called for a return that is known to be stored, hence no check for a missing row.
  const head = db.get<Omit<SupplierReturn, 'lines'>>(RETURN, returnId)!;
  return { ...head, lines: db.all<LineRow>(LINES, returnId).map(withSerials) };
}
