import { Fixed } from '@kavru/decimal/fixed';
import { atOnce, type Sliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import type { RecipeCosts } from './current-costs.ts';
import { costedDays, type MarginPeriod } from './sold-lines.ts';

/** What a period earned on its goods, at what they cost today. */
export interface PeriodMargin {
  /** Without tax, less what came back. */
  salesHt: string;
  /** Cost of the goods sold. */
  cogs: string;
  grossMargin: string;
  /** Lines that count in full as margin because nobody knows what the goods cost. */
  costUnknownLines: number;
}

export function* periodMarginSlices(
  db: Db,
  period: MarginPeriod,
  recipeCosts: RecipeCosts,
): Sliced<PeriodMargin> {
  let sales = Fixed.zero(moneyScaleIn(db, period.tenantId));
  let cogs = sales;
  let costUnknownLines = 0;
  for (const { lines } of costedDays(db, period, recipeCosts)) {
    for (const { revenue, cost, times } of lines) {
      sales = sales.add(revenue);
      if (cost === null) costUnknownLines += Math.abs(times);
      else cogs = cogs.add(cost);
    }
    yield;
  }
  return {
    salesHt: sales.toString(),
    cogs: cogs.toString(),
    grossMargin: sales.sub(cogs).toString(),
    costUnknownLines,
  };
}

/** The same without a pause, so never for a period that a screen chose. */
export function periodGrossMargin(
  db: Db,
  period: MarginPeriod,
  recipeCosts: RecipeCosts = new Map(),
): PeriodMargin {
  return atOnce(periodMarginSlices(db, period, recipeCosts));
}
