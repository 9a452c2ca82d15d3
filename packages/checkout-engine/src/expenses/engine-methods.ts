import { reads, readsWithPauses, writes } from '../contexts.ts';
import { listExpenseCategories, setExpenseCategory } from './categories.ts';
import { listExpenses } from './expense-records.ts';
import { profitAndLoss } from './profit-and-loss.ts';
import { getExpenseReceipt } from './receipt-photo.ts';
import { recordExpense } from './record-expense.ts';
import { voidExpense } from './void-expense.ts';

export const expenseMethods = {
  listExpenseCategories: reads(listExpenseCategories),
  listExpenses: reads(listExpenses),
  getExpenseReceipt: reads(getExpenseReceipt),
  profitAndLoss: readsWithPauses(profitAndLoss),

  setExpenseCategory: writes(setExpenseCategory),
  recordExpense: writes(recordExpense),
  voidExpense: writes(voidExpense),
};
