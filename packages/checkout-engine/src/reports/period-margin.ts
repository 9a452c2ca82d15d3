import { RunningSum } from '@kavru/decimal/running-sum';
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
  const scale = moneyScaleIn(db, period.tenantId);
  const sales = new RunningSum(scale);
  const cogs = new RunningSum(scale);
  let costUnknownLines = 0;
  for (const { bookLines } of costedDays(db, period, recipeCosts)) {
    bookLines(({ revenue, cost }, times) => {
      sales.add(revenue, times);
      if (cost === null) costUnknownLines += Math.abs(times);
      else cogs.add(cost, times);
    });
    yield;
  }
  return {
    salesHt: sales.total().toString(),
    cogs: cogs.total().toString(),
    grossMargin: sales.total().sub(cogs.total()).toString(),
    costUnknownLines,
  };
}

/** `periodMarginSlices` without a pause, so never for a period that a screen chose. */
export function periodGrossMargin(
  db: Db,
  period: MarginPeriod,
  recipeCosts: RecipeCosts = new Map(),
): PeriodMargin {
  return atOnce(periodMarginSlices(db, period, recipeCosts));
}
