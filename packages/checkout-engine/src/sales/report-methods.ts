import type { CheckoutEngine } from '../checkout-engine.ts';
import { listRecipeCosts } from '../recipes/recipe-costs.ts';
import { type MarginPeriod, type PeriodMargin, periodGrossMargin } from '../reports/period-margin.ts';
import { type DailyReport, dailyReport } from './daily-report.ts';
import { type ListRecentSales, listRecentSales, type SaleSummary } from './recent-sales.ts';

/** What this till has sold, for reading only. */
export const saleReportMethods = {
  dailyReport(this: CheckoutEngine, tenantId: string, businessDate: string): DailyReport {
    return dailyReport(this.db, tenantId, businessDate);
  },
  listRecentSales(this: CheckoutEngine, tenantId: string, options?: ListRecentSales): SaleSummary[] {
    return listRecentSales(this.db, tenantId, options);
  },
  periodGrossMargin(this: CheckoutEngine, period: MarginPeriod): PeriodMargin {
    const dishes = this.getCafeSetting(period.tenantId).enabled
      ? listRecipeCosts(this.db, period.tenantId)
      : [];
    const recipeCosts = dishes.flatMap(({ productId, noRecipe, cost: { cost } }): [string, string][] =>
      noRecipe || cost === null ? [] : [[productId, cost]],
    );
    return periodGrossMargin(this.db, period, new Map(recipeCosts));
  },
};
