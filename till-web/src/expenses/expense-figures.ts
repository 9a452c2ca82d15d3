import type { Expense, MoneyAccount } from '../api/calls/expenses-api.ts';
import { currentLocale } from '../format/locale.ts';
import {
  formatDecimal,
  formatSignedMoney,
  fromMinorUnits,
  isZeroDecimal,
  positiveMinorUnits,
  toMinorUnits,
} from '../format/money.ts';

/** The smallest category can still be seen. */
const BAR_MIN_PERCENT = 3;

export interface CategoryShare {
  name: string;
  total: string;
  percent: number;
}

/** The largest first. A void expense counts nowhere. */
export function totalsByCategory(
  expenses: readonly Pick<Expense, 'categoryName' | 'amount' | 'voidedAt'>[],
): { shares: CategoryShare[]; total: string } {
  const sums = new Map<string, bigint>();
  let total = 0n;
  for (const { categoryName, amount, voidedAt } of expenses) {
    if (voidedAt !== null) continue;
    sums.set(categoryName, (sums.get(categoryName) ?? 0n) + toMinorUnits(amount));
    total += toMinorUnits(amount);
  }
  const shares = [...sums]
    .sort(([, one], [, other]) => Number(other - one))
    .map(([name, sum]) => ({
      name,
      total: fromMinorUnits(sum),
      percent: Math.max(BAR_MIN_PERCENT, Number((sum * 100n) / (total || 1n))),
    }));
  return { shares, total: fromMinorUnits(total) };
}

/** An amount as what it takes away. A cost below zero, after more returns than sales, gives something back. */
export function formatDeduction(amount: string): string {
  if (isZeroDecimal(amount)) return formatDecimal('0');
  return formatSignedMoney(amount.startsWith('-') ? amount.slice(1) : `-${amount}`);
}

export function richestOf(accounts: readonly MoneyAccount[]): MoneyAccount | undefined {
  return accounts.toSorted((one, other) =>
    Number(toMinorUnits(other.balance) - toMinorUnits(one.balance)),
  )[0];
}

/** No account goes below zero. */
export function canPay({ balance }: Pick<MoneyAccount, 'balance'>, typed: string): boolean {
  const { scale } = currentLocale();
  return (positiveMinorUnits(typed, scale) ?? 0n) <= toMinorUnits(balance, scale);
}

export function isPositiveAmount(typed: string): boolean {
  return positiveMinorUnits(typed, currentLocale().scale) !== null;
}
