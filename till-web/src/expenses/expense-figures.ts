import type { Expense } from '../api/calls/expenses-api.ts';
import {
  formatDecimal,
  formatSignedMoney,
  fromMinorUnits,
  isZeroDecimal,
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
