/*
 * Records money that goes to a supplier or comes back from one, and settles the supplier's open
 * invoices with it. Input, permission, drawer and invoice are checked first; then one transaction
 * takes the number, writes the cash movement, the payment row, the allocations and the audit
 * entry. The answer is read back from the stored rows, so a first call and a repeat with the same
 * payment id go through the same view.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { boundedAmount, smallerOf } from '../amounts.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getSupplierRow } from '../customers/supplier-records.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { insertCashMovement } from '../shifts/cash-movements.ts';
import { getOpenShiftId } from '../shifts/open-shift.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { hundredthsExpr } from '../store/totals/supplier-totals.ts';
import { withTransaction } from '../store/transaction.ts';
import { MONEY_SCALE, moneyOf, moneyOfHundredths, moneySum, NO_MONEY, positive } from './amounts.ts';
import { nextNumber } from './document-numbers.ts';
import {
  CashPaymentNeedsOpenShiftError,
  PaymentReferenceRequiredError,
  PurchasingNotFoundError,
} from './errors.ts';
import { isRecorded, nonBlank, type OptionalText } from './request-rules.ts';
import { PAID_HUNDREDTHS } from './supplier-invoices.ts';

/**
 * Serves twice: the type of `method` is derived from it, and recordSupplierPayment checks the
 * value against it at run time.
 */
export const SUPPLIER_PAYMENT_METHODS = ['cash', 'bank_transfer', 'cheque', 'other'] as const;

export interface SupplierPayment {
  paymentId: string;
  number: string;
  /** A refund is money that the supplier pays back. */
  direction: 'payment' | 'refund';
  amount: string;
  method: (typeof SUPPLIER_PAYMENT_METHODS)[number];
  paidAt: string;
  /**
   * In the order they were written, which is the order in which the invoices were paid. Empty for
   * a refund.
   */
  allocations: { invoiceId: string; amount: string }[];
  /** An advance on the supplier's account. Later invoices do not use it up. */
  unallocated: string;
}

/**
 * The caller chooses `paymentId`; sending the same one again returns the stored payment instead of
 * paying twice.
 */
export interface RecordSupplierPayment extends StaffRequest {
  registerId: string;
  paymentId: string;
  supplierId: string;
  /**
   * Left out, it means a payment. The amount has no sign to tell the two apart.
   */
  direction?: SupplierPayment['direction'] | undefined;
  amount: string;
  method: SupplierPayment['method'];
  reference?: OptionalText;
  /** The invoice to pay first. */
  invoiceId?: OptionalText;
  note?: OptionalText;
}

const INVOICE_OF_SUPPLIER =
  'SELECT 1 FROM supplier_invoice WHERE invoice_id = ? AND tenant_id = ? AND supplier_id = ?';

const INSERT_PAYMENT = `INSERT INTO supplier_payment
  (payment_id, tenant_id, supplier_id, number, direction, amount, method, reference, cash_movement_id, note,
   paid_by_staff_id, paid_at)
  VALUES (@paymentId, @tenantId, @supplierId, @number, @direction, @amount, @method, @reference, @cashMovementId,
   @note, @staffId, @at)`;

export function recordSupplierPayment(ctx: EngineContext, params: RecordSupplierPayment): SupplierPayment {
  const { db } = ctx;
  const { tenantId, registerId, paymentId, supplierId, method, invoiceId, direction = 'payment' } = params;
  getDevice(db, params.deviceId, tenantId);
  const author = permittedAuthor(ctx, params, 'purchase.invoice', 'record a supplier payment');
  // Comes before the checks on supplier, amount and shift, so a repeat still gets its answer after
  // the shift was closed.
  if (isRecorded(db, tenantId, 'payment', paymentId)) return paymentView(db, paymentId);
  getSupplierRow(db, supplierId, tenantId);
  if (!SUPPLIER_PAYMENT_METHODS.includes(method)) throw new RangeError('unknown payment method');
  const amount = positive(boundedAmount(params.amount, MONEY_SCALE, 'payment'), 'payment amount');
  const reference = nonBlank(params.reference);
  if (method !== 'cash' && reference === null) {
    throw new PaymentReferenceRequiredError(
      'a bank transfer, cheque or other payment needs its reference (evidence)',
    );
  }
  // Checked for refunds too, since that cash goes into the same drawer. A failure here throws
  // before a number is taken.
  const cash = method === 'cash' ? cashOfDrawer(db, params, amount) : null;
  if (invoiceId && !db.get(INVOICE_OF_SUPPLIER, invoiceId, tenantId, supplierId)) {
    throw new PurchasingNotFoundError('invoice not found for this supplier');
  }

  return withTransaction(db, () => {
    const at = new Date().toISOString();
    const number = nextNumber(db, tenantId, 'payment');
    const kind = `supplier_${direction}` as const;
    // Written before the payment row, which stores its id. Without cash this stays null and the
    // drawer is not touched.
    const cashMovementId =
      cash &&
      insertCashMovement(db, {
        ...cash,
        tenantId,
        registerId,
        kind,
        note: number,
        documentId: paymentId,
        occurredAt: at,
      });
    const detail = { number, supplierId, amount: amount.toString(), method, reference };
    db.run(INSERT_PAYMENT, {
      ...author,
      ...detail,
      paymentId,
      direction,
      cashMovementId,
      note: nonBlank(params.note),
      at,
    });
    // A refund settles no invoice, so it leaves no allocation rows.
    if (direction === 'payment') allocate(db, params, amount);
    ctx.audit({
      ...author,
      action: `${kind}.recorded`,
      subjectType: 'supplier_payment',
      subjectId: paymentId,
      detail,
    });
    return paymentView(db, paymentId);
  });
}

/** A drawer holds no smaller coin than its currency has. */
function cashOfDrawer(db: Db, { tenantId, registerId }: RecordSupplierPayment, amount: Fixed) {
  // Rescaling to the currency and back shows whether anything was lost. In a currency without
  // decimals 10.50 does not come back as 10.50 and is refused, while 10.00 does.
  const coins = amount.rescale(moneyScaleIn(db, tenantId));
  if (!coins.rescale(MONEY_SCALE).eq(amount)) {
    throw new RangeError(
      `a cash payment has at most ${coins.scale} decimals in this currency, got ${amount}`,
    );
  }
  const shiftId = getOpenShiftId(db, tenantId, registerId);
  if (shiftId === null) {
    throw new CashPaymentNeedsOpenShiftError('a cash payment comes out of the drawer: open the shift first');
  }
  return { shiftId, amount: coins };
}

/**
 * Both sides are in hundredths, and the expression works only in a query that calls
 * supplier_invoice `i`.
 */
const OUTSTANDING = `${hundredthsExpr('i.total')} - ${PAID_HUNDREDTHS}`;
/**
 * `IS NOT ?` is 0 for the named invoice and 1 for the others, so the named one sorts first; with
 * null bound it is 1 for all rows and changes nothing. `due_date IS NULL` moves undated invoices
 * to the end, as SQLite would otherwise sort nulls first.
 */
const OPEN_INVOICES = `SELECT i.invoice_id AS invoiceId, CAST(${OUTSTANDING} AS TEXT) AS outstanding
  FROM supplier_invoice i WHERE i.tenant_id = ? AND i.supplier_id = ? AND ${OUTSTANDING} > 0
  ORDER BY i.invoice_id IS NOT ?, i.due_date IS NULL, i.due_date, i.invoice_date, i.created_at, i.rowid`;
const INSERT_ALLOCATION =
  'INSERT INTO supplier_payment_allocation (payment_id, invoice_id, amount) VALUES (?, ?, ?)';

/** The named invoice first, then the one that is due first. */
function allocate(db: Db, params: RecordSupplierPayment, amount: Fixed): void {
  const { tenantId, supplierId, invoiceId: named = null } = params;
  // What is still to be spread. With 100 to pay, 30 open on the named invoice and 90 on the next,
  // the shares are 30 and 70 and a third invoice gets no row. With 150 they are 30 and 90, and 30
  // stays as an advance.
  let left = amount;
  for (const open of db.all<{ invoiceId: string; outstanding: string }>(
    OPEN_INVOICES,
    tenantId,
    supplierId,
    named,
  )) {
    if (left.isZero()) return;
    const share = smallerOf(left, moneyOfHundredths(open.outstanding));
    db.run(INSERT_ALLOCATION, params.paymentId, open.invoiceId, share.toString());
    left = left.sub(share);
  }
}

const PAYMENT = `SELECT payment_id AS paymentId, number, direction, amount, method, paid_at AS paidAt
  FROM supplier_payment WHERE payment_id = ?`;
const ALLOCATIONS = `SELECT invoice_id AS invoiceId, amount
  FROM supplier_payment_allocation WHERE payment_id = ? ORDER BY rowid`;

function paymentView(db: Db, paymentId: string): SupplierPayment {
  // The row must exist: the callers come here after isRecorded found it or after the insert.
  const payment = db.get<Omit<SupplierPayment, 'allocations' | 'unallocated'>>(PAYMENT, paymentId)!;
  const allocations = db.all<SupplierPayment['allocations'][number]>(ALLOCATIONS, paymentId);
  const allocated = moneySum(allocations.map(({ amount }) => amount));
  // Worked out on reading, not stored. A refund has no allocations, so without the special case
  // its whole amount would look like an advance.
  const unallocated = payment.direction === 'refund' ? NO_MONEY : moneyOf(payment.amount).sub(allocated);
  return { ...payment, allocations, unallocated: unallocated.toString() };
}
