/*
 * Turns actions on expenses, their categories and the shop's money accounts into typed requests,
 * or into addresses for a receipt or an export. The types are read off the route table, so a
 * changed route shows up at compile time. What takes a period passes it through `daysOf` first, so
 * an empty date leaves as `undefined`. Where an action accepts a `requestId`, it travels in the
 * call options and not in the body.
 */
import type { Period } from '../periods.ts';
import { addressOf, call } from '../request.ts';
import type { Answer, Body, Item } from '../routes.ts';

/** Where the shop keeps money outside its drawers. */
export type MoneyAccount = Item<Answer<'GET /api/accounts'>['accounts']>;
export type ExpenseCategory = Item<Answer<'GET /api/expense-categories'>['categories']>;
export type Expense = Item<Answer<'GET /api/expenses'>['expenses']>;
/**
 * The inner `pnl` of the answer, not the answer as a whole.
 */
export type ProfitAndLoss = Answer<'GET /api/profit-and-loss'>['pnl'];

/** An empty date is left to the till, which then takes the last thirty days. */
const daysOf = ({ from, to }: Period) => ({ from: from || undefined, to: to || undefined });

/** Money outside sales. */
export const expensesApi = {
  categories: () => call('GET /api/expense-categories'),
  setCategory: (category: Body<'POST /api/expense-categories'>, requestId?: string) =>
    call('POST /api/expense-categories', category, { requestId }),

  accounts: () => call('GET /api/accounts'),
  setAccount: (account: Body<'POST /api/accounts'>, requestId?: string) =>
    call('POST /api/accounts', account, { requestId }),
  movements: (accountId: string) => call('GET /api/accounts/:accountId/movements', { accountId }),
  // `accountId` comes last in the body so that it wins over a field of the same name in
  // `movement`.
  move: (accountId: string, movement: Body<'POST /api/accounts/:accountId/movements'>, requestId?: string) =>
    call('POST /api/accounts/:accountId/movements', { ...movement, accountId }, { requestId }),
  transfer: (transfer: Body<'POST /api/accounts/transfer'>, requestId?: string) =>
    call('POST /api/accounts/transfer', transfer, { requestId }),

  list: (period: Period) => call('GET /api/expenses', daysOf(period)),
  record: (expense: Body<'POST /api/expenses'>) => call('POST /api/expenses', expense),
  void: (expenseId: string, reason: string) =>
    call('POST /api/expenses/:expenseId/void', { expenseId, reason }),
  receiptUrl: (expenseId: string) => addressOf('GET /api/expenses/:expenseId/receipt', { expenseId }),
  // Gives an address, not an answer. A period whose `to` is '' keeps its `from`, while `to` and an
  // absent `format` are both `undefined`.
  csvUrl: (period: Period, format?: 'xlsx') =>
    addressOf('GET /api/expenses-export.csv', { ...daysOf(period), format }),
  pnl: (period: Period) => call('GET /api/profit-and-loss', daysOf(period)),
};
