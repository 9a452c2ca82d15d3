/*
 * Reads expenses, either one by id or those of a range of business dates. Both queries extend the
 * same SELECT, and toExpense gives each row its public shape, with the amount at the tenant's
 * money scale. Voided expenses are returned like the others, so a caller that adds up amounts has
 * to drop them itself.
 */
import { storedAmount } from '@kavru/domain/money';
import { entryDate } from '../money-accounts/entry-rules.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { ExpenseNotFoundError } from './errors.ts';

export type ExpenseSource = 'drawer' | 'account';

/** Money that the shop spent on something else than goods. It is never edited or deleted, only voided. */
export interface Expense {
  expenseId: string;
  businessDate: string;
  categoryId: string;
  /** As it is called now, like `accountName`. */
  categoryName: string;
  amount: string;
  source: ExpenseSource;
  /**
   * Null for an expense paid from the drawer.
   */
  accountId: string | null;
  accountName: string | null;
  payee: string | null;
  reference: string | null;
  note: string | null;
  /**
   * Tells only that a photo exists; getExpenseReceipt fetches the bytes, which keeps them out of
   * lists.
   */
  hasReceipt: boolean;
  staffId: string;
  recordedAt: string;
  /**
   * Null while the expense stands. Both voidExpense and profitAndLoss test this field.
   */
  voidedAt: string | null;
  voidReason: string | null;
}

type ExpenseRow = Omit<Expense, 'hasReceipt'> & { hasReceipt: number };

/**
 * The accounts need a left join: a drawer expense has no account, and an inner join would drop it
 * from the results.
 */
const EXPENSES = `SELECT e.expense_id AS expenseId, e.business_date AS businessDate, e.category_id AS categoryId,
    c.name_fr AS categoryName, e.amount, e.source, e.account_id AS accountId, a.name AS accountName, e.payee,
    e.reference, e.note, EXISTS (SELECT 1 FROM expense_receipt r WHERE r.expense_id = e.expense_id) AS hasReceipt,
    e.staff_id AS staffId, e.recorded_at AS recordedAt, e.voided_at AS voidedAt, e.void_reason AS voidReason
  FROM expense e
  JOIN expense_category c ON c.category_id = e.category_id
  LEFT JOIN money_account a ON a.account_id = e.account_id
  WHERE e.tenant_id = @tenantId`;
const EXPENSE = `${EXPENSES} AND e.expense_id = @expenseId`;
const EXPENSES_OF_PERIOD = `${EXPENSES} AND e.business_date BETWEEN @from AND @to
    AND (@categoryId IS NULL OR e.category_id = @categoryId)
  ORDER BY e.business_date DESC, e.recorded_at DESC, e.rowid DESC`;

function toExpense(row: ExpenseRow, scale: number): Expense {
  return { ...row, amount: storedAmount(row.amount, scale).toString(), hasReceipt: row.hasReceipt === 1 };
}

/**
 * Searches within the tenant, so another tenant's expense gives the same error as an unknown id.
 */
export function getExpense(db: Db, tenantId: string, expenseId: string): Expense {
  const row = db.get<ExpenseRow>(EXPENSE, { tenantId, expenseId });
  if (!row) throw new ExpenseNotFoundError(`expense ${expenseId} not found`);
  return toExpense(row, moneyScaleIn(db, tenantId));
}

/** Business dates, both included. */
export interface ExpensePeriod {
  from: string;
  to: string;
}

/** Newest first, voided ones too. */
export function listExpenses(
  db: Db,
  tenantId: string,
  query: ExpensePeriod & { categoryId?: string | undefined },
): Expense[] {
  // A range with from after to is not refused here: BETWEEN matches nothing and the list is empty.
  const period = { from: entryDate(query.from, 'from'), to: entryDate(query.to, 'to') };
  const scale = moneyScaleIn(db, tenantId);
  return db
    .all<ExpenseRow>(EXPENSES_OF_PERIOD, { tenantId, ...period, categoryId: query.categoryId ?? null })
    .map((row) => toExpense(row, scale));
}
