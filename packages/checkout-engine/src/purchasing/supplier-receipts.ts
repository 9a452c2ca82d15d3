/*
 * Posts a delivery from a supplier. The order, the supplier, the lines and a possible IMEI
 * override are checked before the transaction, which then writes the receipt, takes the lines into
 * stock one after the other, sends the serial events, moves the order's status on and adds the
 * audit entry. One posting object carries author, supplier, number and time through these steps,
 * so the records agree on them. An order with a central id is also reported to the back office.
 */
import { newJournalId } from '@kavru/domain/ids-and-hashes';
import { quantityOf } from '../amounts.ts';
import { checkImeiOverride, type ImeiOverride, recordImeiOverride } from '../approvals/imei-override.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getSupplierRow, type SupplierRow } from '../customers/supplier-records.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { enqueueSerialEvents, type SentSerialEvent } from '../serials/events.ts';
import type { FailingImeis } from '../serials/line-check.ts';
import { stockIn } from '../serials/units.ts';
import { applyReceiptToAverage } from '../stock/average-cost.ts';
import { lotForReceipt } from '../stock/lots.ts';
import { writeMovementInTx } from '../stock/movements.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { withTransaction } from '../store/transaction.ts';
import { documentTotal } from './amounts.ts';
import { nextNumber } from './document-numbers.ts';
import { PurchaseOrderStateError } from './errors.ts';
import { type PurchaseOrderHead, purchaseOrderHead, purchaseOrderLines } from './purchase-order-view.ts';
import { type CheckedReceiptLine, checkReceiptLines, type DeliveredGoods } from './receipt-lines.ts';
import { getSupplierReceipt, type SupplierReceipt } from './receipt-view.ts';
import { isRecorded, nonBlank, type OptionalText } from './request-rules.ts';
import { serialsJson } from './stored-serials.ts';
import { type SupplierPosting, supplierPosting } from './supplier-posting.ts';

/**
 * `receiptId` comes from the caller and makes the request repeatable: a second call with it
 * returns the receipt already stored.
 */
export interface ReceiveSupplierGoods extends StaffRequest {
  outletId: string;
  receiptId: string;
  /** Needed without an order. */
  supplierId?: OptionalText;
  poId?: OptionalText;
  lines: readonly DeliveredGoods[];
  note?: OptionalText;
  imeiOverride?: ImeiOverride | undefined;
}

/**
 * The posting fills these names, except for `poId`, `total` and `note`, which are added at the
 * call.
 */
const INSERT_RECEIPT = `INSERT INTO supplier_receipt
  (receipt_id, tenant_id, supplier_id, po_id, number, total, note, received_by_staff_id, received_at)
  VALUES (@documentId, @tenantId, @supplierId, @poId, @documentNumber, @total, @note, @staffId, @at)`;

/** Takes a delivery into stock at its cost, against an order or without one. */
export function receiveSupplierGoods(ctx: EngineContext, params: ReceiveSupplierGoods): SupplierReceipt {
  const { db } = ctx;
  const { tenantId, deviceId, outletId, receiptId: documentId } = params;
  getDevice(db, deviceId, tenantId);
  const author = permittedAuthor(ctx, params, 'stock.receive', 'receive supplier goods');
  // Must stay ahead of awaitedOrder: the first call may have completed the order, and a repeat
  // would then be refused for its status.
  if (isRecorded(db, tenantId, 'receipt', documentId)) return getSupplierReceipt(db, tenantId, documentId);
  if (params.lines.length === 0) throw new RangeError('a receipt needs at least one line');
  const order = params.poId ? awaitedOrder(db, tenantId, params.poId) : null;
  const supplier = supplierOf(db, params, order);
  // Starts empty, goes through checkReceiptLines and is then spread into checkImeiOverride, so
  // those two calls must keep their order.
  const imei: FailingImeis = { failing: [] };
  const lines = checkReceiptLines(db, params, order, imei);
  const total = documentTotal(lines);
  const override = checkImeiOverride(db, { ...author, ...imei, override: params.imeiOverride, documentId });

  return withTransaction(db, () => {
    // Inside the transaction, so that an override is not left on record for a receipt that failed
    // to post.
    recordImeiOverride(ctx, override, { ...author, operation: 'supplier_receipt', documentId });
    const number = nextNumber(db, tenantId, 'receipt');
    // The time is taken once here and reused for the receipt row, the stock movements and the
    // events.
    const posting = supplierPosting(author, supplier, { outletId, documentId, documentNumber: number });
    const poId = order?.poId ?? null;
    db.run(INSERT_RECEIPT, { ...posting, poId, total, note: nonBlank(params.note) });
    // Lines go in one at a time. When a product is on two lines, the second finds the stock and
    // the average that the first one left.
    const events = lines.flatMap((line) => takeLineIn(db, posting, line));
    enqueueSerialEvents(ctx.enqueue, {
      tenantId,
      deviceId,
      aggregateId: documentId,
      events,
      occurredAt: posting.at,
    });
    // Has to follow the line inserts, because the remaining quantities are read from the database
    // again.
    if (order) advanceOrder(db, order.poId);
    if (order?.centralPoId) reportToBackOffice(ctx, posting, order, lines);
    // The audit entry names just the lines that carry a reason for exceeding the order.
    const overReceived = lines.flatMap(({ productId, quantity, overReason: reason }) =>
      reason === null ? [] : [{ productId, quantity: quantity.toString(), reason }],
    );
    ctx.audit({
      ...author,
      action: 'supplier_receipt.posted',
      subjectType: 'supplier_receipt',
      subjectId: documentId,
      detail: { number, supplierId: posting.supplierId, poId, total, overReceived },
    });
    return getSupplierReceipt(db, tenantId, documentId);
  });
}

function awaitedOrder(db: Db, tenantId: string, poId: string): PurchaseOrderHead {
  const order = purchaseOrderHead(db, tenantId, poId);
  if (order.status === 'sent' || order.status === 'partially_received') return order;
  throw new PurchaseOrderStateError(
    `goods can only be received against a sent or partially received purchase order (this one is ${order.status})`,
  );
}

function supplierOf(db: Db, params: ReceiveSupplierGoods, order: PurchaseOrderHead | null): SupplierRow {
  // The order's supplier wins. A supplier given beside an order may repeat it but not contradict
  // it; without an order the check below cannot fail.
  const supplierId = order?.supplierId ?? params.supplierId;
  if (!supplierId) throw new RangeError('a supplier is required');
  if (params.supplierId && params.supplierId !== supplierId) {
    throw new RangeError("the receipt's supplier differs from the purchase order's");
  }
  return getSupplierRow(db, supplierId, params.tenantId);
}

/** The average comes first: it weighs the line against the stock that was there before it. */
function takeLineIn(db: Db, posting: SupplierPosting, line: CheckedReceiptLine): SentSerialEvent[] {
  const { poLineId, productId, unitCost, overReason, serials, lotNumber, expiryDate } = line;
  // Shared by the average, the movement, the lot and the serial units, so that they work with the
  // same quantity and cost.
  const goods = { ...posting, productId, unitCost, quantity: line.quantity.toString() };
  applyReceiptToAverage(db, goods);
  // The receipt line keeps this id. A later return finds through it the lot that the delivery
  // brought.
  const stockMovementId = writeMovementInTx(db, {
    ...goods,
    quantityDelta: line.quantity,
    reason: 'receipt',
    note: `Réception ${posting.documentNumber}`,
    occurredAt: posting.at,
    lotId: lotForReceipt(db, { ...goods, lotNumber, expiryDate }),
  });
  insertRecord(db, 'supplier_receipt_line', {
    poLineId,
    productId,
    unitCost,
    overReason,
    stockMovementId,
    quantity: goods.quantity,
    receiptLineId: newJournalId(),
    receiptId: posting.documentId,
    lineTotal: line.lineTotal.toString(),
    serialsJson: serialsJson(serials),
  });
  // Lines without serials give an empty list, which flatMap in the caller drops.
  return serials ? stockIn(db, { ...goods, serials, kind: 'received' }) : [];
}

const SET_STATUS = 'UPDATE purchase_order SET status = ? WHERE po_id = ?';

function advanceOrder(db: Db, poId: string): void {
  // One open line is enough to keep the order partial: with 0 left on the first line and 2 on the
  // second it becomes `partially_received`.
  const isComplete = purchaseOrderLines(db, poId).every((line) =>
    quantityOf(line.quantityRemaining).isZero(),
  );
  db.run(SET_STATUS, isComplete ? 'received' : 'partially_received', poId);
}

/** The back office hears only of what it ordered. */
function reportToBackOffice(
  ctx: EngineContext,
  { tenantId, deviceId, outletId, documentId: receiptId, documentNumber: number, at }: SupplierPosting,
  { centralPoId, number: localPoNumber }: PurchaseOrderHead,
  received: readonly CheckedReceiptLine[],
): void {
  // Goods that match no order line have a null `poLineId` and are left out, though they are in
  // stock and on the receipt.
  const lines = received.flatMap(({ poLineId: lineId, productId, quantity, unitCost, overReason }) =>
    lineId === null ? [] : [{ lineId, productId, quantity: quantity.toString(), unitCost, overReason }],
  );
  ctx.enqueue({
    tenantId,
    deviceId,
    aggregateId: receiptId,
    occurredAt: at,
    eventType: 'purchase.received',
    payload: { receipt: { receiptId, centralPoId, outletId, localPoNumber, number, receivedAt: at, lines } },
  });
}
