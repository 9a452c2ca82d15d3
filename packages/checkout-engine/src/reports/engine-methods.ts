import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads } from '../contexts.ts';
import { dishCosts } from '../recipes/recipe-costs.ts';
import { dailyReport } from './daily-report.ts';
import { mobileMoneyPayments } from './mobile-money-payments.ts';
import { type MarginPeriod, type PeriodMargin, periodGrossMargin } from './period-margin.ts';

export const reportMethods = {
  dailyReport: reads(dailyReport),
  periodGrossMargin(this: CheckoutEngine, period: MarginPeriod): PeriodMargin {
    return periodGrossMargin(this.db, period, dishCosts(this.db, period.tenantId));
  },
  mobileMoneyPayments: reads(mobileMoneyPayments),
};
