/*
 * Creates purchase orders, marks them as sent and ends them as closed or cancelled. Each of these
 * requests first settles who may do it, then looks at the order's present state, and opens a
 * transaction only after those checks. Inside it the change is written and audited, and the order
 * is read back as the result. The insert is kept apart from the request that creates a draft, so
 * that a caller with its own transaction can store an order of the back office through the same
 * code.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { checkedUnitCost } from '../amounts.ts';
import { getProduct } from '../catalogue/product-record.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getSupplierRow } from '../customers/supplier-records.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { withTransaction } from '../store/transaction.ts';
import { positiveQuantity } from './amounts.ts';
import { nextNumber } from './document-numbers.ts';
import { PurchaseOrderStateError } from './errors.ts';
import { getPurchaseOrder, type PurchaseOrder, purchaseOrderHead } from './purchase-order-view.ts';
import { isRecorded, nonBlank, type OptionalText } from './request-rules.ts';

export interface OrderedGoods {
  productId: string;
  quantity: string;
  /** Of one unit, without tax. */
  unitCostExpected?: OptionalText;
}

export interface PurchaseOrderRequest extends StaffRequest {
  poId: string;
}

export interface CreatePurchaseOrder extends PurchaseOrderRequest {
  supplierId: string;
  lines: readonly OrderedGoods[];
  expectedDate?: OptionalText;
  note?: OptionalText;
}

export function createPurchaseOrder(ctx: EngineContext, params: CreatePurchaseOrder): PurchaseOrder {
  const { db } = ctx;
  const { tenantId, poId, supplierId } = params;
  const author = permittedAuthor(ctx, params, 'purchase.order', 'create a purchase order');
  // A retry gets the recorded order as it stands now. Its supplier and lines are not compared with
  // the stored ones, so changed values under a known id have no effect.
  if (isRecorded(db, tenantId, 'purchase order', poId)) return getPurchaseOrder(db, tenantId, poId);
  getSupplierRow(db, supplierId, tenantId);
  if (params.lines.length === 0) throw new RangeError('a purchase order needs at least one line');
  // The lines are checked before the transaction opens, so a bad quantity or cost leaves no row
  // behind and uses up no order number.
  const lines = params.lines.map((line) => {
    getProduct(db, line.productId, tenantId);
    return checkedOrderLine(newId(), line);
  });

  return withTransaction(db, () => {
    const number = insertOrderInTx(db, { ...params, lines, createdBy: author.staffId, central: null });
    const detail = { number, supplierId, lines: lines.length };
    ctx.audit({ ...author, ...aboutOrder(poId), action: 'purchase_order.created', detail });
    return getPurchaseOrder(db, tenantId, poId);
  });
}

export function aboutOrder(poId: string) {
  return { subjectType: 'purchase_order', subjectId: poId };
}

/**
 * An expected cost that is absent, null or empty is stored as null. Goods received on such a line
 * must then bring a unit cost of their own, or `checkReceiptLines` refuses them.
 */
export function checkedOrderLine(poLineId: string, { productId, quantity, unitCostExpected }: OrderedGoods) {
  return {
    poLineId,
    productId,
    quantity: positiveQuantity(quantity, 'ordered quantity').toString(),
    unitCostExpected: unitCostExpected ? checkedUnitCost(unitCostExpected) : null,
  };
}

/**
 * Takes checked lines in place of the requested ones, so quantities and costs have been through
 * `checkedOrderLine` before they reach the insert.
 */
interface NewOrder extends Omit<CreatePurchaseOrder, 'lines' | 'deviceId' | 'sessionId'> {
  lines: readonly ReturnType<typeof checkedOrderLine>[];
  createdBy: string;
  /** An order of the back office has gone out already; any other begins as a draft. */
  central: { number: string | null; createdBy: string | null } | null;
}

const INSERT_LINE = `INSERT INTO purchase_order_line
  (po_line_id, po_id, line_no, product_id, quantity_ordered, unit_cost_expected)
  VALUES (@poLineId, @poId, @lineNo, @productId, @quantity, @unitCostExpected)`;

/** Gives the order's number. */
export function insertOrderInTx(db: Db, order: NewOrder): string {
  // Needs the caller's transaction: the number, the head and the lines are separate statements,
  // and a failure between them would otherwise leave an order with some of its lines missing.
  const { poId, tenantId, supplierId, createdBy, central } = order;
  const number = nextNumber(db, tenantId, 'purchase_order');
  // One reading of the clock serves both times, so an order that begins as sent has equal
  // `createdAt` and `sentAt`.
  const at = new Date().toISOString();
  insertRecord(db, 'purchase_order', {
    poId,
    tenantId,
    supplierId,
    number,
    createdByStaffId: createdBy,
    createdAt: at,
    status: central ? 'sent' : 'draft',
    expectedDate: order.expectedDate ?? null,
    note: nonBlank(order.note),
    sentAt: central && at,
    centralPoId: central && poId,
    centralNumber: central?.number ?? null,
    centralCreatedBy: central?.createdBy ?? null,
  });
  // Line numbers start at 1 and follow the order of the request: three lines get 1, 2 and 3.
  for (const [index, line] of order.lines.entries())
    db.run(INSERT_LINE, { ...line, poId, lineNo: index + 1 });
  return number;
}

/**
 * Matches on the id alone, so the order's tenant and status have to be looked at before this runs.
 */
const MARK_SENT = "UPDATE purchase_order SET status = 'sent', sent_at = ? WHERE po_id = ?";

/** Only notes that the order went out: nothing is transmitted to the supplier. */
export function sendPurchaseOrder(ctx: EngineContext, params: PurchaseOrderRequest): PurchaseOrder {
  const { db } = ctx;
  const { tenantId, poId } = params;
  const author = permittedAuthor(ctx, params, 'purchase.order', 'send a purchase order');
  const { status, number } = purchaseOrderHead(db, tenantId, poId);
  // Sending twice is harmless: the second call keeps the first `sent_at` and adds no audit record.
  // A status other than draft or sent is refused below.
  if (status === 'sent') return getPurchaseOrder(db, tenantId, poId);
  if (status !== 'draft') throw new PurchaseOrderStateError(`a ${status} purchase order cannot be sent`);

  return withTransaction(db, () => {
    db.run(MARK_SENT, new Date().toISOString(), poId);
    ctx.audit({ ...author, ...aboutOrder(poId), action: 'purchase_order.sent', detail: { number } });
    return getPurchaseOrder(db, tenantId, poId);
  });
}

/**
 * Like the statement for sending, this one tests no status. The refusal of orders already ended
 * happens in `closePurchaseOrder`.
 */
const MARK_CLOSED = 'UPDATE purchase_order SET status = ?, closed_at = ?, close_reason = ? WHERE po_id = ?';

/** Cancels an order of which nothing arrived, and closes any other. */
export function closePurchaseOrder(
  ctx: EngineContext,
  params: PurchaseOrderRequest & { reason?: OptionalText },
): PurchaseOrder {
  const { db } = ctx;
  const { tenantId, deviceId, poId } = params;
  const author = permittedAuthor(ctx, params, 'purchase.order', 'close or cancel a purchase order');
  const { status: before, number, centralPoId } = purchaseOrderHead(db, tenantId, poId);
  // Unlike sending, a repeated call is an error here, so a caller that retries after a lost answer
  // must expect it.
  if (before === 'closed' || before === 'cancelled') {
    throw new PurchaseOrderStateError(`a ${before} purchase order cannot be closed again`);
  }
  const reason = nonBlank(params.reason);
  // An order in status `received` may be closed without a reason, which then stays null. A text of
  // blanks counts as no reason, since `nonBlank` has already turned it into null.
  if (reason === null && before !== 'received') {
    throw new RangeError('a reason is required to cancel or short-close a purchase order');
  }
  // The old status decides the new one: a sent order becomes `cancelled`, a received one `closed`.
  // The same word goes into the row, the name of the audit action and the event.
  const status = before === 'draft' || before === 'sent' ? 'cancelled' : 'closed';

  return withTransaction(db, () => {
    // Read once, so that the row and the queued event carry the same time.
    const closedAt = new Date().toISOString();
    db.run(MARK_CLOSED, status, closedAt, reason, poId);
    ctx.audit({
      ...author,
      ...aboutOrder(poId),
      action: `purchase_order.${status}`,
      detail: { number, reason },
    });
    // Orders created as drafts here have no `centralPoId`, so ending them queues nothing. For an
    // order of the back office the event carries its central id along with the local number.
    if (centralPoId !== null) {
      // The outlet is that of the device making this request; the order itself is not asked for
      // one.
      const { outletId } = getDevice(db, deviceId, tenantId);
      ctx.enqueue({
        tenantId,
        deviceId,
        aggregateId: centralPoId,
        occurredAt: closedAt,
        eventType: 'purchase.order_closed',
        payload: { closure: { centralPoId, outletId, localNumber: number, status, reason, closedAt } },
      });
    }
    return getPurchaseOrder(db, tenantId, poId);
  });
}
