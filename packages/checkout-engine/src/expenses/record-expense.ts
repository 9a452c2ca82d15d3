/*
 * Books an expense together with the payment behind it. readEntry checks the request before the
 * transaction opens; inside it the money is taken from the drawer or an account, the expense row
 * is inserted, and an audit entry and an outbound event are written. The payment comes first
 * because the row stores the id of its account or cash movement. An id that the same tenant has
 * already used returns the stored expense and books nothing.
 */
import { EXPENSE_REFERENCE_MAX, PAYEE_MAX } from '@kavru/domain/input-limits';
import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { activeAccountRow, bookMovementInTx } from '../money-accounts/account-ledger.ts';
import { bookedNow } from '../money-accounts/account-movements.ts';
import { bookkeeperOf, entryDate, entryText, positiveAmount } from '../money-accounts/entry-rules.ts';
import { ExpenseStateError } from '../money-accounts/errors.ts';
import { insertCashMovement } from '../shifts/cash-movements.ts';
import { getOpenShiftId } from '../shifts/open-shift.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { ensureDefaultsInTx, getExpenseCategory } from './categories.ts';
import { type Expense, type ExpenseSource, getExpense } from './expense-records.ts';
import { keepReceiptPhotoInTx, readReceiptPhoto } from './receipt-photo.ts';

export interface RecordExpense extends StaffRequest {
  /** Chosen by the caller: a request that is sent again books nothing twice. */
  expenseId: string;
  categoryId: string;
  /**
   * Decimal text, read at the tenant's money scale.
   */
  amount: string;
  source: ExpenseSource;
  /**
   * Used only when the source is an account; for the drawer it is ignored.
   */
  accountId?: string | null | undefined;
  /** Today unless given. Only an account can have paid on an earlier day. */
  businessDate?: string | undefined;
  payee?: string | null | undefined;
  reference?: string | null | undefined;
  note?: string | null | undefined;
  /** A photo as base64. */
  receipt?: string | null | undefined;
}

/**
 * Not limited to one tenant: the owner found decides between a repeated request and an id that is
 * taken.
 */
const OWNER_OF_ID = 'SELECT tenant_id FROM expense WHERE expense_id = ?';

export function recordExpense(ctx: EngineContext, params: RecordExpense): Expense {
  const { db } = ctx;
  const by = bookkeeperOf(ctx, params, 'expense.record', 'record an expense');
  const entry = readEntry(db, by, params);
  const { tenantId, expenseId } = entry;

  return withTransaction(db, () => {
    const known = db.get<{ tenant_id: string }>(OWNER_OF_ID, expenseId);
    if (known && known.tenant_id !== tenantId) throw new ExpenseStateError('expense id already used');
    // The repeat is not compared with what is stored: sent first with 100 and again with 120, it
    // returns the expense of 100. It has still passed readEntry, so a malformed repeat is refused
    // before this point.
    if (known) return getExpense(db, tenantId, expenseId);

    // May write default accounts and categories, so it belongs inside the transaction and ahead of
    // the lookups.
    ensureDefaultsInTx(db, tenantId);
    const { categoryId, nameFr, active } = getExpenseCategory(db, tenantId, params.categoryId);
    if (!active) throw new ExpenseStateError(`the category « ${nameFr} » is archived`);
    const paid =
      entry.source === 'drawer'
        ? payFromDrawerInTx(db, entry, nameFr)
        : payFromAccountInTx(db, entry, nameFr, params.accountId);
    insertExpense(db, entry, categoryId, paid);
    const expense = getExpense(db, tenantId, expenseId);
    announce(ctx, entry, expense, paid);
    return expense;
  });
}

/**
 * Derived from the function, so a field added to its result is known at once to the payment and
 * insert steps.
 */
type Entry = ReturnType<typeof readEntry>;

/**
 * Refuses bad input before anything is written. Outlet and register come from the device, not from
 * the request.
 */
function readEntry(db: Db, by: Author, params: RecordExpense) {
  const { tenantId, expenseId, source } = params;
  const { outletId, registerId } = getDevice(db, by.deviceId, tenantId);
  // Takes 8 to 64 letters, digits or hyphens, so a UUID of 36 characters fits. The typeof test is
  // needed because RegExp.test converts its argument to text and would accept the number 12345678.
  if (typeof expenseId !== 'string' || !/^[A-Za-z0-9-]{8,64}$/.test(expenseId)) {
    throw new RangeError('expenseId must be an id');
  }
  const amount = positiveAmount(params.amount, 'amount', moneyScaleIn(db, tenantId));
  // The type binds only compiled callers, so the value is tested at run time too. Everything later
  // treats whatever is not "drawer" as an account.
  if (source !== 'drawer' && source !== 'account') throw new RangeError('source must be drawer or account');
  const details = {
    payee: entryText(params.payee, 'payee', PAYEE_MAX),
    reference: entryText(params.reference, 'reference', EXPENSE_REFERENCE_MAX),
    note: entryText(params.note, 'note'),
    photo: readReceiptPhoto(params.receipt),
  };
  const { businessDate: today, occurredAt } = bookedNow(db, tenantId);
  const businessDate = entryDate(params.businessDate ?? today, 'businessDate');
  // The dates are compared as text. If today is 2026-03-07, then 2026-03-08 is refused for both
  // sources, while 2026-03-06 passes for an account and fails the drawer test below.
  if (businessDate > today) throw new RangeError('an expense cannot be dated in the future');
  if (source === 'drawer' && businessDate !== today) {
    throw new RangeError("a drawer expense is today's (it comes out of the open shift)");
  }
  return { ...by, outletId, registerId, expenseId, amount, source, ...details, businessDate, occurredAt };
}

/** Where the money came from: an account, or the drawer's movement. */
interface Payment {
  accountId: string | null;
  /**
   * Meant for the outbound event; the expense row does not store it.
   */
  accountKind: string | null;
  /**
   * Set only for a drawer payment. Voiding follows it back to the register and shift that the cash
   * left.
   */
  cashMovementId: string | null;
}

/**
 * The cash movement belongs to a shift, so the register of the device must have one open.
 */
function payFromDrawerInTx(db: Db, entry: Entry, category: string): Payment {
  const { tenantId, registerId, amount, payee, occurredAt } = entry;
  const shiftId = getOpenShiftId(db, tenantId, registerId);
  if (shiftId === null) {
    throw new ExpenseStateError('no open shift on this till: open one, or pay the expense from an account');
  }
  // Category Loyer with payee Agence gives « Dépense : Loyer — Agence »; without a payee the dash
  // goes too.
  const note = `Dépense : ${category}${payee === null ? '' : ` — ${payee}`}`;
  const cash = { tenantId, registerId, shiftId, amount, note, occurredAt };
  const cashMovementId = insertCashMovement(db, { ...cash, kind: 'paid_out' });
  return { accountId: null, accountKind: null, cashMovementId };
}

function payFromAccountInTx(db: Db, entry: Entry, category: string, accountId: unknown): Payment {
  const account = activeAccountRow(db, entry.tenantId, accountId);
  // The fields after the spread win: the account's movement carries the category as its note,
  // while the note that was typed in stays on the expense. The spread also brings the business
  // date, which may be an earlier day.
  bookMovementInTx(db, account, { ...entry, kind: 'expense', note: category });
  return { accountId: account.accountId, accountKind: account.kind, cashMovementId: null };
}

const INSERT_EXPENSE = `INSERT INTO expense
  (expense_id, tenant_id, outlet_id, register_id, business_date, category_id, amount, source, account_id,
   cash_movement_id, payee, reference, note, staff_id, recorded_at)
  VALUES
  (@expenseId, @tenantId, @outletId, @registerId, @businessDate, @categoryId, @amount, @source, @accountId,
   @cashMovementId, @payee, @reference, @note, @staffId, @occurredAt)`;

/**
 * The photo is taken out because it has a table of its own, and the amount because it is stored as
 * text. The photo is inserted after the expense row that it refers to.
 */
function insertExpense(db: Db, { photo, amount, ...entry }: Entry, categoryId: string, paid: Payment): void {
  db.run(INSERT_EXPENSE, { ...entry, ...paid, categoryId, amount: amount.toString() });
  if (photo) keepReceiptPhotoInTx(db, entry.expenseId, photo);
}

/**
 * Takes the details from the expense as read back, so the audit entry and the event show stored
 * values and the joined names. Only the account kind has to come from the payment.
 */
function announce(ctx: EngineContext, entry: Entry, expense: Expense, { accountKind }: Payment): void {
  const { tenantId, deviceId, staffId, outletId, registerId } = entry;
  const { expenseId, businessDate, categoryName, amount, source, accountName } = expense;
  const { payee, reference, note, recordedAt } = expense;
  // The note is not part of the audit detail, though the event below carries it.
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action: 'expense.recorded',
    subjectType: 'expense',
    subjectId: expenseId,
    detail: { category: categoryName, amount, source, account: accountName, businessDate, payee, reference },
  });
  const place = { expenseId, outletId, registerId, businessDate };
  const money = { categoryName, amount, source, accountKind, accountName };
  // Uses the expense's own id as the aggregate id. The photo is not in the payload.
  ctx.enqueue({
    tenantId,
    deviceId,
    aggregateId: expenseId,
    eventType: 'expense.recorded',
    payload: { expense: { ...place, ...money, payee, reference, note, recordedAt, staffId } },
    occurredAt: recordedAt,
  });
}
