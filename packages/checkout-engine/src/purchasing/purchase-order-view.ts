/*
 * Reads purchase orders, either one in full or a filtered list with totals. Received and remaining
 * quantities and the ordered total are worked out at each read from order lines and receipt lines.
 * For a single order the head is read first, because that query is the one that checks the tenant;
 * the queries for lines and receipts go by order id alone. The list reads its heads at once and
 * then the lines slice by slice, pausing after each slice.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { atLeastZero, quantityOf, quantityOfMilli } from '../amounts.ts';
import { listLimit } from '../input-rules.ts';
import { partsOf, type Sliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { milliExpr } from '../store/schema/stock.ts';
import { moneySum, valueIfCosted } from './amounts.ts';
import { PurchasingNotFoundError } from './errors.ts';

export type PurchaseOrderStatus =
  'draft' | 'sent' | 'partially_received' | 'received' | 'closed' | 'cancelled';

export interface PurchaseOrderHead {
  poId: string;
  supplierId: string;
  supplierName: string;
  number: string;
  status: PurchaseOrderStatus;
  expectedDate: string | null;
  note: string | null;
  createdAt: string;
  sentAt: string | null;
  closedAt: string | null;
  closeReason: string | null;
  /** These three only on an order that the owner placed in the back office. */
  centralPoId: string | null;
  centralNumber: string | null;
  centralCreatedBy: string | null;
}

export interface PurchaseOrderLine {
  poLineId: string;
  lineNo: number;
  productId: string;
  sku: string;
  nameFr: string;
  quantityOrdered: string;
  quantityReceived: string;
  /** Never below zero. */
  quantityRemaining: string;
  unitCostExpected: string | null;
}

export interface ReceiptSummary {
  receiptId: string;
  number: string;
  total: string;
  receivedAt: string;
}

export interface PurchaseOrder extends PurchaseOrderHead {
  /** Of the lines that have an expected cost. */
  orderedTotal: string;
  lines: PurchaseOrderLine[];
  receipts: ReceiptSummary[];
}

/**
 * The list carries a count in place of the lines and receipts, which are read only for a single
 * order.
 */
export interface ListedPurchaseOrder extends Omit<PurchaseOrder, 'lines' | 'receipts'> {
  lineCount: number;
}

/**
 * The aliases match the fields of PurchaseOrderHead, so a row is used as it comes. A renamed field
 * has to be renamed here too.
 */
const HEADS = `SELECT o.po_id AS poId, o.supplier_id AS supplierId, s.display_name AS supplierName, o.number,
    o.status, o.expected_date AS expectedDate, o.note, o.created_at AS createdAt, o.sent_at AS sentAt,
    o.closed_at AS closedAt, o.close_reason AS closeReason, o.central_po_id AS centralPoId,
    o.central_number AS centralNumber, o.central_created_by AS centralCreatedBy
  FROM purchase_order o JOIN supplier s ON s.supplier_id = o.supplier_id`;
const HEAD = `${HEADS} WHERE o.po_id = ? AND o.tenant_id = ?`;

/**
 * An order of another tenant gives the same error as one that does not exist.
 */
export function purchaseOrderHead(db: Db, tenantId: string, poId: string): PurchaseOrderHead {
  const head = db.get<PurchaseOrderHead>(HEAD, poId, tenantId);
  if (!head) throw new PurchasingNotFoundError(`purchase order ${poId} not found`);
  return head;
}

type LineRow = Omit<PurchaseOrderLine, 'quantityReceived' | 'quantityRemaining'> & { receivedMilli: number };

/**
 * Receipts are added up in a subquery per line, so a line received in several deliveries still
 * gives one row. The sum is in thousandths, and 0 when nothing has arrived.
 */
const LINES = `SELECT l.po_line_id AS poLineId, l.line_no AS lineNo, l.product_id AS productId, p.sku,
    p.name_fr AS nameFr, l.quantity_ordered AS quantityOrdered, l.unit_cost_expected AS unitCostExpected,
    (SELECT coalesce(sum(${milliExpr('r.quantity')}), 0) FROM supplier_receipt_line r
      WHERE r.po_line_id = l.po_line_id) AS receivedMilli
  FROM purchase_order_line l JOIN product p ON p.product_id = l.product_id WHERE l.po_id = ? ORDER BY l.line_no`;

/**
 * Takes no tenant, so the caller must already know that the order belongs to the right one.
 */
export function purchaseOrderLines(db: Db, poId: string): PurchaseOrderLine[] {
  return db.all<LineRow>(LINES, poId).map(({ receivedMilli, ...line }) => {
    const received = quantityOfMilli(receivedMilli);
    // With 10 ordered and 12 received the difference is -2, which becomes 0, while the received
    // quantity still shows 12.
    const remaining = atLeastZero(quantityOf(line.quantityOrdered).sub(received));
    return { ...line, quantityReceived: received.toString(), quantityRemaining: remaining.toString() };
  });
}

/**
 * The rowid settles the order of receipts that have the same time.
 */
const RECEIPTS = `SELECT receipt_id AS receiptId, number, total, received_at AS receivedAt
  FROM supplier_receipt WHERE po_id = ? ORDER BY received_at, rowid`;

export function getPurchaseOrder(db: Db, tenantId: string, poId: string): PurchaseOrder {
  const head = purchaseOrderHead(db, tenantId, poId);
  const lines = purchaseOrderLines(db, poId);
  // A line without an expected cost gives null, which adds nothing: 3 pieces at 2.50 and one line
  // without cost make 7.50.
  const orderedTotal = moneySum(lines.map(expectedValue)).toString();
  return { ...head, orderedTotal, lines, receipts: db.all<ReceiptSummary>(RECEIPTS, poId) };
}

type Ordered = Pick<PurchaseOrderLine, 'quantityOrdered' | 'unitCostExpected'>;

function expectedValue(line: Ordered): Fixed | null {
  return valueIfCosted(quantityOf(line.quantityOrdered), line.unitCostExpected);
}

/**
 * A filter that is null switches its condition off, so one statement serves every combination of
 * status and supplier.
 */
const NEWEST_FIRST = `${HEADS} WHERE o.tenant_id = @tenantId
    AND (@status IS NULL OR o.status = @status) AND (@supplierId IS NULL OR o.supplier_id = @supplierId)
  ORDER BY o.created_at DESC, o.rowid DESC LIMIT @limit`;

/**
 * The ids travel as one JSON array, so the statement has a single parameter however many orders
 * are in the slice. The tenant is not tested here, as the ids come from heads that were already
 * filtered by it.
 */
const LINES_OF_ORDERS = `SELECT po_id AS poId, quantity_ordered AS quantityOrdered,
    unit_cost_expected AS unitCostExpected
  FROM purchase_order_line WHERE po_id IN (SELECT value FROM json_each(?))`;

const ORDERS_PER_SLICE = 50;
/**
 * The largest integer that a number holds exactly, so as a limit it cuts nothing off in practice.
 */
const ALL_ORDERS = Number.MAX_SAFE_INTEGER;

const COUNT_ORDERS = 'SELECT count(*) AS orders FROM purchase_order WHERE tenant_id = ?';

export function countPurchaseOrders(db: Db, tenantId: string): number {
  // A count returns a row even when there are no orders, so the result is never missing.
  return db.get<{ orders: number }>(COUNT_ORDERS, tenantId)!.orders;
}

/**
 * The finished list is the generator's return value; the yields carry nothing and only give other
 * work a turn. Lines are read after earlier pauses, so they may be more recent than the heads.
 */
export function* listPurchaseOrders(
  db: Db,
  tenantId: string,
  { status, supplierId, limit }: { status?: PurchaseOrderStatus; supplierId?: string; limit?: number } = {},
): Sliced<ListedPurchaseOrder[]> {
  const filter = {
    tenantId,
    status: status ?? null,
    supplierId: supplierId ?? null,
    limit: listLimit(limit, ALL_ORDERS, ALL_ORDERS),
  };
  const listed: ListedPurchaseOrder[] = [];
  for (const heads of partsOf(db.all<PurchaseOrderHead>(NEWEST_FIRST, filter), ORDERS_PER_SLICE)) {
    const ids = JSON.stringify(heads.map((head) => head.poId));
    const lines = db.all<Ordered & { poId: string }>(LINES_OF_ORDERS, ids);
    for (const head of heads) {
      // Lines without a cost stay in the array as null, so its length is the true number of lines.
      // An order without lines gets a total of 0.00 and a count of 0.
      const values = lines.filter((line) => line.poId === head.poId).map(expectedValue);
      listed.push({ orderedTotal: moneySum(values).toString(), lineCount: values.length, ...head });
    }
    yield;
  }
  return listed;
}
