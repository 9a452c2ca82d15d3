/*
 * Works out what is owed to suppliers, in two ways. The statement of one supplier sorts its
 * documents by time and adds them up one by one, while the balances of all suppliers come from
 * sums made in the database. Both add the opening balance from the supplier's row. The first reads
 * the documents themselves and the second the tables named by `SUPPLIER_TOTALS`, so a new kind of
 * document has to enter both for the results to agree.
 */
import { storedAmount } from '@kavru/domain/money';
import { getSupplierRow, type SupplierRow } from '../customers/supplier-records.ts';
import type { Db } from '../store/db.ts';
import { SUPPLIER_TOTALS } from '../store/totals/supplier-totals.ts';
import { MONEY_SCALE, moneyOf, moneyOfHundredths, NO_MONEY } from './amounts.ts';
import type { ReceiptSummary } from './purchase-order-view.ts';
import { supplierReceiptHeads } from './receipt-view.ts';
import { listSupplierInvoices, type SupplierInvoice } from './supplier-invoices.ts';

// A balance above zero is what the shop owes the supplier.

interface StatementEntry {
  at: string;
  kind: 'opening' | 'invoice' | 'payment' | 'refund' | 'return';
  documentId: string;
  number: string;
  reference: string | null;
  amount: string;
  /** The amount with the sign by which it changes the balance. */
  effect: string;
  runningBalance: string;
}

export interface SupplierStatement {
  supplierId: string;
  supplierName: string;
  balance: string;
  entries: StatementEntry[];
  openInvoices: SupplierInvoice[];
  uninvoicedReceipts: ReceiptSummary[];
}

/** What was owed when the shop's earlier data was taken over; null when nothing was. */
function openingBalanceOf(
  supplier: Pick<SupplierRow, 'opening_balance' | 'opening_balance_date'>,
): { amount: string; at: string } | null {
  // A missing opening balance counts as zero and so gives no entry.
  const amount = storedAmount(supplier.opening_balance ?? '0', MONEY_SCALE);
  if (amount.isZero()) return null;
  // Midnight puts the opening before later documents of its day, and the fallback date puts an
  // undated one at the start. The full form is needed because times are compared as text.
  return { amount: amount.toString(), at: `${supplier.opening_balance_date ?? '1970-01-01'}T00:00:00.000Z` };
}

/**
 * Invoices and refunds raise the balance, payments and returns lower it; `sign` says which. The
 * first select names the columns for all three, so the others must keep its column order. A return
 * shows its reason as the reference.
 */
const DOCUMENTS = `
  SELECT supplier_id, created_at AS at, 'invoice' AS kind, invoice_id AS documentId, number,
      supplier_reference AS reference, total AS amount, 1 AS sign
    FROM supplier_invoice WHERE tenant_id = @tenantId
  UNION ALL SELECT supplier_id, paid_at, direction, payment_id, number, reference, amount,
      CASE direction WHEN 'refund' THEN 1 ELSE -1 END
    FROM supplier_payment WHERE tenant_id = @tenantId
  UNION ALL SELECT supplier_id, created_at, 'return', return_id, number, reason, total, -1
    FROM supplier_return WHERE tenant_id = @tenantId`;

const OF_SUPPLIER = `SELECT at, kind, documentId, number, reference, amount, sign
  FROM (${DOCUMENTS}) WHERE supplier_id = @supplierId`;

type Booking = Omit<StatementEntry, 'effect' | 'runningBalance'> & { sign: number };

/** An invoice stands where it was recorded, not at its own date. `today` only tells which are overdue. */
export function supplierStatement(
  db: Db,
  tenantId: string,
  supplierId: string,
  today: string,
): SupplierStatement {
  const supplier = getSupplierRow(db, supplierId, tenantId);
  const bookings = db.all<Booking>(OF_SUPPLIER, { tenantId, supplierId });
  const opening = openingBalanceOf(supplier);
  // Added at the end of the list, since the sort below moves it to its place in time.
  if (opening) {
    bookings.push({
      ...opening,
      kind: 'opening',
      documentId: supplierId,
      number: 'REPRISE',
      reference: null,
      sign: 1,
    });
  }
  let balance = NO_MONEY;
  // The sort has to come first, because each entry's running balance builds on the one before. An
  // opening of 100, an invoice of 50 and a payment of 30 have the effects 100, 50 and -30 and
  // leave 100, 150 and 120.
  const entries = bookings.sort(byTimeThenNumber).map(({ sign, ...booking }) => {
    const effect = sign < 0 ? moneyOf(booking.amount).neg() : moneyOf(booking.amount);
    balance = balance.add(effect);
    return { effect: effect.toString(), runningBalance: balance.toString(), ...booking };
  });
  // The open invoices need not add up to the balance: returns, advances and the opening balance
  // change the balance but no invoice's outstanding amount.
  return {
    supplierId,
    supplierName: supplier.display_name,
    balance: balance.toString(),
    entries,
    openInvoices: listSupplierInvoices(db, tenantId, supplierId, today).filter(
      (invoice) => moneyOf(invoice.outstanding).units > 0n,
    ),
    uninvoicedReceipts: supplierReceiptHeads(db, tenantId, supplierId, { uninvoicedOnly: true }).map(
      ({ receiptId, number, total, receivedAt }) => ({ receiptId, number, total, receivedAt }),
    ),
  };
}

/**
 * The times compare correctly as text while they share one ISO format in UTC. At the same instant
 * the document number decides, also compared as text.
 */
function byTimeThenNumber(a: Booking, b: Booking): number {
  if (a.at !== b.at) return a.at < b.at ? -1 : 1;
  return a.number < b.number ? -1 : 1;
}

/**
 * `UNION ALL` pairs columns by position, so with `SELECT *` the tables must all have the same
 * columns in the same order.
 */
const BOOKED = SUPPLIER_TOTALS.flatMap(({ tables }) => tables.map((table) => `SELECT * FROM ${table}`)).join(
  ' UNION ALL ',
);

/**
 * The left join keeps suppliers without any bookings, whose `hundredths` is then null. The cast
 * hands the sum over as text instead of a JavaScript number.
 */
const BALANCES = `SELECT s.supplier_id, s.opening_balance, s.opening_balance_date, booked.hundredths
  FROM supplier s LEFT JOIN (
    SELECT supplier_id, CAST(sum(hundredths) AS TEXT) AS hundredths
    FROM (${BOOKED}) WHERE tenant_id = @tenantId GROUP BY supplier_id
  ) booked ON booked.supplier_id = s.supplier_id
  WHERE s.tenant_id = @tenantId ORDER BY s.display_name`;

/** Of every supplier, in the order of their names. */
export function supplierBalances(db: Db, tenantId: string): { supplierId: string; balance: string }[] {
  type Row = Pick<SupplierRow, 'supplier_id' | 'opening_balance' | 'opening_balance_date'> & {
    hundredths: string | null;
  };
  return db.all<Row>(BALANCES, { tenantId }).map((row) => {
    // No opening balance gives null here and counts as zero, so a supplier with neither opening
    // nor bookings is still listed.
    const opening = moneyOf(openingBalanceOf(row)?.amount ?? '0');
    return {
      supplierId: row.supplier_id,
      balance: opening.add(moneyOfHundredths(row.hundredths)).toString(),
    };
  });
}
