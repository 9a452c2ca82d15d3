/*
 * Answers 404 for an unknown account and 409 when an expense's state forbids the step.
 */
import { ExpenseStateError, MoneyAccountNotFoundError } from '@kavru/checkout-engine/money-accounts/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const moneyAccountRefusals: readonly RefusalRow[] = [
  ...rows(404, MoneyAccountNotFoundError),
  ...rows(409, ExpenseStateError),
];
