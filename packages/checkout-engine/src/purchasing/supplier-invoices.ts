/*
 * Records suppliers' invoices, compares them with the receipts they cover, and lists them with
 * what is still to be paid. All checks of a new invoice come before the transaction, which then
 * writes the invoice, its links to the receipts and the audit record. Variance and match status
 * are stored at that moment and stay as they were. The paid, outstanding and overdue figures are
 * worked out at each reading from the payment allocations and the day that the caller passes in.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { boundedAmount } from '../amounts.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getSupplierRow } from '../customers/supplier-records.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { hundredthsExpr } from '../store/totals/supplier-totals.ts';
import { withTransaction } from '../store/transaction.ts';
import { MONEY_SCALE, moneyOf, moneyOfHundredths, moneySum, positive } from './amounts.ts';
import { nextNumber } from './document-numbers.ts';
import { ReceiptAlreadyInvoicedError, SupplierReferenceTakenError } from './errors.ts';
import { getSupplierReceipt } from './receipt-view.ts';
import { isRecorded, nonBlank, type OptionalText } from './request-rules.ts';

export interface SupplierInvoice {
  invoiceId: string;
  supplierId: string;
  /** The shop's own number; `supplierReference` is the one on the paper. */
  number: string;
  supplierReference: string;
  invoiceDate: string;
  dueDate: string | null;
  totalExclTax: string;
  taxTotal: string;
  total: string;
  /** What the covered receipts were worth, and how much more the supplier bills without tax. */
  receivedTotal: string;
  variance: string;
  /**
   * `unmatched` means that the invoice covers no receipt at all, whatever its variance.
   */
  matchStatus: 'matched' | 'variance' | 'unmatched';
  createdAt: string;
  receiptIds: string[];
  /** Only payments lower what is outstanding: returns and advances count in the supplier's balance alone. */
  paid: string;
  outstanding: string;
  overdue: boolean;
}

/**
 * The row as the database gives it: the receipts as JSON text and the paid sum as text, which
 * `invoiceView` turns into the public fields.
 */
type InvoiceRow = Omit<SupplierInvoice, 'receiptIds' | 'paid' | 'outstanding' | 'overdue'> & {
  receiptIdsJson: string;
  paidHundredths: string;
};

/** Hundredths paid on a row `i` of `supplier_invoice`. */
export const PAID_HUNDREDTHS = `(SELECT coalesce(sum(${hundredthsExpr('a.amount')}), 0)
  FROM supplier_payment_allocation a WHERE a.invoice_id = i.invoice_id)`;

/**
 * The subqueries give one value per invoice, so several receipts or payments do not multiply its
 * row. Without receipts the array is empty, and without payments the sum is 0.
 */
const INVOICES = `SELECT i.invoice_id AS invoiceId, i.supplier_id AS supplierId, i.number,
    i.supplier_reference AS supplierReference, i.invoice_date AS invoiceDate, i.due_date AS dueDate,
    i.total_excl_tax AS totalExclTax, i.tax_total AS taxTotal, i.total, i.received_total AS receivedTotal,
    i.variance, i.match_status AS matchStatus, i.created_at AS createdAt,
    (SELECT json_group_array(r.receipt_id ORDER BY r.rowid) FROM supplier_invoice_receipt r
      WHERE r.invoice_id = i.invoice_id) AS receiptIdsJson,
    CAST(${PAID_HUNDREDTHS} AS TEXT) AS paidHundredths
  FROM supplier_invoice i`;
/**
 * Asks for no tenant. It is used after `isRecorded` has compared the tenant, or just after the
 * insert.
 */
const INVOICE = `${INVOICES} WHERE i.invoice_id = ?`;
/**
 * Invoices of the same date are listed with the one recorded last on top.
 */
const OF_SUPPLIER = `${INVOICES} WHERE i.tenant_id = ? AND i.supplier_id = ?
  ORDER BY i.invoice_date DESC, i.rowid DESC`;

function invoiceView(
  { receiptIdsJson, paidHundredths, ...invoice }: InvoiceRow,
  today: string,
): SupplierInvoice {
  const paid = moneyOfHundredths(paidHundredths);
  // With a total of 100 and paid hundredths of 4550, which are 45.50, there remain 54.50.
  const outstanding = moneyOf(invoice.total).sub(paid);
  // An invoice due today is not yet overdue, nor is a paid one or one without a due date. The
  // dates are compared as text, so `dueDate` and `today` must both be written year first, as in
  // 2024-03-09.
  return {
    receiptIds: JSON.parse(receiptIdsJson),
    paid: paid.toString(),
    outstanding: outstanding.toString(),
    overdue: invoice.dueDate !== null && invoice.dueDate < today && outstanding.units > 0n,
    ...invoice,
  };
}

/** The latest invoice date first. */
export function listSupplierInvoices(
  db: Db,
  tenantId: string,
  supplierId: string,
  today: string,
): SupplierInvoice[] {
  return db.all<InvoiceRow>(OF_SUPPLIER, tenantId, supplierId).map((row) => invoiceView(row, today));
}

export interface RecordSupplierInvoice extends StaffRequest {
  invoiceId: string;
  supplierId: string;
  supplierReference: string;
  invoiceDate: string;
  dueDate?: OptionalText;
  totalExclTax: string;
  taxTotal: string;
  receiptIds: readonly string[];
  /** By how much the invoice may differ from its receipts and still match. */
  tolerance?: OptionalText;
  note?: OptionalText;
  /**
   * Decides `overdue` in the returned view and is not stored.
   */
  today: string;
}

const INSERT_INVOICE = `INSERT INTO supplier_invoice
  (invoice_id, tenant_id, supplier_id, number, supplier_reference, invoice_date, due_date, total_excl_tax,
   tax_total, total, received_total, variance, match_status, note, created_by_staff_id, created_at)
  VALUES (@invoiceId, @tenantId, @supplierId, @number, @supplierReference, @invoiceDate, @dueDate, @totalExclTax,
   @taxTotal, @total, @receivedTotal, @variance, @matchStatus, @note, @staffId, @at)`;
const COVER_RECEIPT = 'INSERT INTO supplier_invoice_receipt (invoice_id, receipt_id) VALUES (?, ?)';

/** A difference from the receipts is shown and never corrected: it changes no cost and no stock. */
export function recordSupplierInvoice(ctx: EngineContext, params: RecordSupplierInvoice): SupplierInvoice {
  const { db } = ctx;
  const { tenantId, invoiceId, supplierId, invoiceDate } = params;
  const author = permittedAuthor(ctx, params, 'purchase.invoice', 'record a supplier invoice');
  // Serves a retry and a new invoice alike. The row is sure to exist in both cases: `isRecorded`
  // has just found it, or the insert has just run.
  const view = () => invoiceView(db.get<InvoiceRow>(INVOICE, invoiceId)!, params.today);
  // Has to come before the other checks: on a retry the reference is already taken and the
  // receipts are already invoiced, both by the first call, so they would refuse it.
  if (isRecorded(db, tenantId, 'invoice', invoiceId)) return view();
  getSupplierRow(db, supplierId, tenantId);
  const supplierReference = freeReference(db, params);
  const { totalExclTax, taxTotal, total, tolerance } = checkedAmounts(params);
  // A receipt named twice would otherwise count twice in the received total and be linked twice.
  const receiptIds = [...new Set(params.receiptIds)];
  const receivedTotal = moneySum(receiptIds.map((receiptId) => uninvoicedTotal(db, params, receiptId)));
  // Measured without tax. Receipts worth 60 and 40 against an invoice of 103 before tax give a
  // variance of 3; an invoice of 98 gives -2.
  const variance = totalExclTax.sub(receivedTotal);
  // Gathered once so that the stored row and the audit record show the same figures.
  const figures = {
    supplierReference,
    total: total.toString(),
    receivedTotal: receivedTotal.toString(),
    variance: variance.toString(),
    matchStatus:
      receiptIds.length === 0 ? 'unmatched' : matchOf(variance, tolerance, moneyScaleIn(db, tenantId)),
  };

  return withTransaction(db, () => {
    // Taken inside the transaction, together with the insert that uses it.
    const number = nextNumber(db, tenantId, 'invoice');
    db.run(INSERT_INVOICE, {
      ...author,
      ...figures,
      invoiceId,
      supplierId,
      number,
      invoiceDate,
      dueDate: params.dueDate ?? null,
      totalExclTax: totalExclTax.toString(),
      taxTotal: taxTotal.toString(),
      note: nonBlank(params.note),
      at: new Date().toISOString(),
    });
    // From here on the receipts carry this invoice's id when read, which takes them off the list
    // of uninvoiced ones and bars them from another invoice.
    for (const receiptId of receiptIds) db.run(COVER_RECEIPT, invoiceId, receiptId);
    ctx.audit({
      ...author,
      action: 'supplier_invoice.recorded',
      subjectType: 'supplier_invoice',
      subjectId: invoiceId,
      detail: { number, ...figures },
    });
    return view();
  });
}

/**
 * Looks within one supplier, so two suppliers may use the same reference.
 */
const REFERENCE_TAKEN = `SELECT 1 FROM supplier_invoice
  WHERE tenant_id = ? AND supplier_id = ? AND supplier_reference = ?`;

function freeReference(db: Db, params: RecordSupplierInvoice): string {
  // Trimmed before both the search and the insert, so blanks around a reference cannot make it
  // look new.
  const reference = nonBlank(params.supplierReference);
  if (reference === null) throw new RangeError("the supplier's invoice reference is required");
  if (db.get(REFERENCE_TAKEN, params.tenantId, params.supplierId, reference)) {
    throw new SupplierReferenceTakenError(`invoice ${reference} from this supplier is already recorded`);
  }
  return reference;
}

function checkedAmounts(params: RecordSupplierInvoice) {
  const totalExclTax = boundedAmount(params.totalExclTax, MONEY_SCALE, 'invoice');
  const taxTotal = boundedAmount(params.taxTotal, MONEY_SCALE, 'tax');
  // Zero passes for either part, for example an invoice without tax; their sum then has to pass
  // `positive`.
  if (totalExclTax.isNegative() || taxTotal.isNegative())
    throw new RangeError('invoice amounts cannot be negative');
  const total = positive(totalExclTax.add(taxTotal), 'invoice total');
  const tolerance = moneyOf(params.tolerance ?? '0');
  if (tolerance.isNegative()) throw new RangeError('tolerance cannot be negative');
  return { totalExclTax, taxTotal, total, tolerance };
}

function uninvoicedTotal(db: Db, params: RecordSupplierInvoice, receiptId: string): string {
  // `invoiceId` is the invoice that already covers the receipt, not the one being recorded. A
  // receipt unknown to this tenant throws in this call.
  const { number, supplierId, invoiceId, total } = getSupplierReceipt(db, params.tenantId, receiptId);
  if (supplierId !== params.supplierId) throw new RangeError(`receipt ${number} is from another supplier`);
  if (invoiceId !== null) throw new ReceiptAlreadyInvoicedError(`receipt ${number} is already on an invoice`);
  return total;
}

/** Less than the smallest coin is no difference: goods may be worth 26134.83 francs, and no invoice can say so. */
function matchOf(variance: Fixed, tolerance: Fixed, coinScale: number): SupplierInvoice['matchStatus'] {
  // With whole francs, an invoice of 26135 for goods worth 26134.83 differs by 0.17, which becomes
  // 0 and matches even at zero tolerance. The second rescale brings the result back to the scale
  // of the tolerance.
  const difference = variance.rescale(coinScale, 'DOWN').rescale(MONEY_SCALE);
  // The tolerance holds in both directions, hence the two tests. At a tolerance of 5, a variance
  // of -6 passes the first, but its negation, 6, fails the second.
  return difference.cmp(tolerance) <= 0 && difference.neg().cmp(tolerance) <= 0 ? 'matched' : 'variance';
}
