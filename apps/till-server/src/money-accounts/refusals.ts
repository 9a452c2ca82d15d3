import { MoneyAccountNotFoundError } from '@kavru/checkout-engine/money-accounts/money-accounts';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const moneyAccountRefusals: readonly RefusalRow[] = [...rows(404, MoneyAccountNotFoundError)];
