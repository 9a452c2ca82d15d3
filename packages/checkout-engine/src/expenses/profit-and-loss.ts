/*
 * Works out what a period earned: the margin on goods less the expenses that still stand, summed
 * by category. It is a generator because the margin is computed in slices, between which the
 * caller may pause. Sums are kept as Fixed at the tenant's money scale and become strings only in
 * the result.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { compareFrench } from '@kavru/domain/text-order';
import { sumOf } from '../amounts.ts';
import { dishCosts } from '../recipes/recipe-costs.ts';
import { type PeriodMargin, periodMarginSlices } from '../reports/period-margin.ts';
import type { Sliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { type Expense, type ExpensePeriod, listExpenses } from './expense-records.ts';

export interface ProfitAndLoss extends ExpensePeriod, PeriodMargin {
  /** By category, the largest first. */
  expenses: { categoryId: string; name: string; total: string; count: number }[];
  expensesTotal: string;
  /** Negative for a loss. */
  net: string;
}

/** What is left of the margin on the goods once the running costs are paid. */
export function* profitAndLoss(db: Db, tenantId: string, { from, to }: ExpensePeriod): Sliced<ProfitAndLoss> {
  // The day of the void plays no part, so voiding an expense later changes the result of the
  // period it is dated in.
  const standing = listExpenses(db, tenantId, { from, to }).filter(({ voidedAt }) => voidedAt === null);
  if (from > to) throw new RangeError('from must not be after to');
  const scale = moneyScaleIn(db, tenantId);
  // Passes each pause on to the caller and ends with the margin. The expenses were read before the
  // first pause, so one recorded meanwhile is not counted.
  const margin = yield* periodMarginSlices(db, { tenantId, from, to }, dishCosts(db, tenantId));
  const categories = byCategory(standing, scale);
  const expensesTotal = sumOf(
    categories.map(({ total }) => total),
    scale,
  );
  // A gross margin of 1000 with categories of 700 and 450 gives a total of 1150 and a net of -150.
  return {
    from,
    to,
    ...margin,
    expenses: categories.map((category) => ({ ...category, total: category.total.toString() })),
    expensesTotal: expensesTotal.toString(),
    net: Fixed.fromString(margin.grossMargin, scale).sub(expensesTotal).toString(),
  };
}

function byCategory(expenses: readonly Expense[], scale: number) {
  const sums = new Map<string, { categoryId: string; name: string; total: Fixed; count: number }>();
  for (const { categoryId, categoryName: name, amount } of expenses) {
    // The defaults serve the first expense of a category; later ones add to the stored sum.
    const { total = Fixed.zero(scale), count = 0 } = sums.get(categoryId) ?? {};
    sums.set(categoryId, {
      categoryId,
      name,
      total: total.add(Fixed.fromString(amount, scale)),
      count: count + 1,
    });
  }
  return [...sums.values()].sort((a, b) => b.total.cmp(a.total) || compareFrench(a.name, b.name));
}
