import { ExpenseNotFoundError } from '@kavru/checkout-engine/expenses/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const expenseRefusals: readonly RefusalRow[] = [...rows(404, ExpenseNotFoundError)];
