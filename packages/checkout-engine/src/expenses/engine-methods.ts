/*
 * Gathers the expense operations in one table, each wrapped by what it takes first: the database
 * alone, or the context that changes need to audit and enqueue. profitAndLoss has a wrapper of its
 * own because it is a generator that can pause.
 */
import { withContext, withDb, withDbAndPauses } from '../contexts.ts';
import { listExpenseCategories, setExpenseCategory } from './categories.ts';
import { listExpenses } from './expense-records.ts';
import { profitAndLoss } from './profit-and-loss.ts';
import { getExpenseReceipt } from './receipt-photo.ts';
import { recordExpense } from './record-expense.ts';
import { voidExpense } from './void-expense.ts';

export const expenseMethods = {
  listExpenseCategories: withDb(listExpenseCategories),
  listExpenses: withDb(listExpenses),
  getExpenseReceipt: withDb(getExpenseReceipt),
  profitAndLoss: withDbAndPauses(profitAndLoss),

  setExpenseCategory: withContext(setExpenseCategory),
  recordExpense: withContext(recordExpense),
  voidExpense: withContext(voidExpense),
};
