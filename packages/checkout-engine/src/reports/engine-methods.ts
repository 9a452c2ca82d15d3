import type { CheckoutEngine } from '../checkout-engine.ts';
import { dishCosts } from '../recipes/recipe-costs.ts';
import { type DailyReport, dailyReport } from './daily-report.ts';
import {
  type MobileMoneyMovement,
  type MobileMoneyRange,
  mobileMoneyPayments,
} from './mobile-money-payments.ts';
import { type MarginPeriod, type PeriodMargin, periodGrossMargin } from './period-margin.ts';

export const reportMethods = {
  dailyReport(this: CheckoutEngine, tenantId: string, businessDate: string): DailyReport {
    return dailyReport(this.db, tenantId, businessDate);
  },
  periodGrossMargin(this: CheckoutEngine, period: MarginPeriod): PeriodMargin {
    return periodGrossMargin(this.db, period, dishCosts(this.db, period.tenantId));
  },
  mobileMoneyPayments(
    this: CheckoutEngine,
    tenantId: string,
    range: MobileMoneyRange,
  ): MobileMoneyMovement[] {
    return mobileMoneyPayments(this.db, tenantId, range);
  },
};
