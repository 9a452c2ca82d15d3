/*
 * Reads the receipts of goods from suppliers: one by its id, the heads of a supplier's receipts,
 * or all of them with lines in parts. Both head queries share the same columns and join, so a head
 * looks the same whichever way it was found. Lines are fetched with a separate query for each
 * receipt.
 */
import { partsOf } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { PurchasingNotFoundError } from './errors.ts';
import type { ReceiptSummary } from './purchase-order-view.ts';
import { withSerials } from './stored-serials.ts';

interface SupplierReceiptLine {
  receiptLineId: string;
  poLineId: string | null;
  productId: string;
  quantity: string;
  unitCost: string;
  lineTotal: string;
  /** Why more was taken than the order still expected. */
  overReason: string | null;
  serials?: string[];
}

interface ReceiptHead extends ReceiptSummary {
  supplierId: string;
  poId: string | null;
  note: string | null;
  receivedByStaffId: string;
  /** The invoice that covers it. */
  invoiceId: string | null;
}

export interface SupplierReceipt extends ReceiptHead {
  lines: SupplierReceiptLine[];
}

/**
 * The left join keeps receipts that no invoice covers, with a null `invoiceId`. It gives one row
 * per receipt as long as a receipt is on at most one invoice, which `recordSupplierInvoice` checks
 * before it links them.
 */
const HEADS = `SELECT r.receipt_id AS receiptId, r.supplier_id AS supplierId, r.po_id AS poId, r.number, r.total,
    r.note, r.received_at AS receivedAt, r.received_by_staff_id AS receivedByStaffId, i.invoice_id AS invoiceId
  FROM supplier_receipt r LEFT JOIN supplier_invoice_receipt i ON i.receipt_id = r.receipt_id`;
const HEAD = `${HEADS} WHERE r.receipt_id = ? AND r.tenant_id = ?`;
/**
 * The third parameter is a switch: 0 lets every receipt through, 1 leaves those without an
 * invoice. Receipts of the same instant are ordered by `rowid`, the later insert first.
 */
const OF_SUPPLIER = `${HEADS} WHERE r.tenant_id = ? AND r.supplier_id = ? AND (? = 0 OR i.invoice_id IS NULL)
  ORDER BY r.received_at DESC, r.rowid DESC`;

const LINES = `SELECT receipt_line_id AS receiptLineId, po_line_id AS poLineId, product_id AS productId, quantity,
    unit_cost AS unitCost, line_total AS lineTotal, over_reason AS overReason, serials_json AS serialsJson
  FROM supplier_receipt_line WHERE receipt_id = ? ORDER BY rowid`;

type LineRow = Omit<SupplierReceiptLine, 'serials'> & { serialsJson: string | null };

function withLines(db: Db, head: ReceiptHead): SupplierReceipt {
  return { ...head, lines: db.all<LineRow>(LINES, head.receiptId).map(withSerials) };
}

export function getSupplierReceipt(db: Db, tenantId: string, receiptId: string): SupplierReceipt {
  const head = db.get<ReceiptHead>(HEAD, receiptId, tenantId);
  // A receipt of another tenant ends here too, because the query asks for both ids.
  if (!head) throw new PurchasingNotFoundError(`receipt ${receiptId} not found`);
  return withLines(db, head);
}

/** Newest first, without their lines. */
export function supplierReceiptHeads(
  db: Db,
  tenantId: string,
  supplierId: string,
  { uninvoicedOnly = false }: { uninvoicedOnly?: boolean } = {},
): ReceiptHead[] {
  return db.all<ReceiptHead>(OF_SUPPLIER, tenantId, supplierId, Number(uninvoicedOnly));
}

const RECEIPTS_PER_PART = 25;

/**
 * The receipts as they stand at the call, newest first. Their lines never change, and those of years of deliveries
 * take long: they are read as each part is asked for.
 */
export function listSupplierReceipts(
  db: Db,
  tenantId: string,
  supplierId: string,
): Iterable<SupplierReceipt[]> {
  // The heads are read here and not in the generator, whose body does not run until the first part
  // is asked for. Otherwise receipts added in between would slip into the list.
  return partsWithLines(db, supplierReceiptHeads(db, tenantId, supplierId));
}

function* partsWithLines(db: Db, heads: readonly ReceiptHead[]): Generator<SupplierReceipt[]> {
  // The queries for a part's lines run when that part is pulled, so a caller that stops early
  // never pays for the rest.
  for (const part of partsOf(heads, RECEIPTS_PER_PART)) yield part.map((head) => withLines(db, head));
}
