import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, readsWithPauses } from '../contexts.ts';
import { dishCosts } from '../recipes/recipe-costs.ts';
import { cafeLossEvents, cafeReport } from './cafe/cafe-report.ts';
import { customerActivityReport } from './customer-activity.ts';
import { dailyReport } from './daily-report.ts';
import { discountSummaryReport } from './discounts.ts';
import { salesByFamily } from './family-sales.ts';
import { marginReport } from './gross-margin.ts';
import { mobileMoneyPayments } from './mobile-money-payments.ts';
import { type PeriodMargin, periodGrossMargin } from './period-margin.ts';
import { restaurantReport } from './restaurant/restaurant-report.ts';
import { salesHistoryReport } from './sales-history.ts';
import type { MarginPeriod } from './sold-lines.ts';
import { inventoryValuationReport } from './stock-value.ts';

export const reportMethods = {
  dailyReport: reads(dailyReport),
  periodGrossMargin(this: CheckoutEngine, period: MarginPeriod): PeriodMargin {
    return periodGrossMargin(this.db, period, dishCosts(this.db, period.tenantId));
  },
  mobileMoneyPayments: readsWithPauses(mobileMoneyPayments),
  salesByFamily: readsWithPauses(salesByFamily),
  marginReport: readsWithPauses(marginReport),
  salesHistoryReport: readsWithPauses(salesHistoryReport),
  inventoryValuationReport: readsWithPauses(inventoryValuationReport),
  customerActivityReport: readsWithPauses(customerActivityReport),
  discountSummaryReport: readsWithPauses(discountSummaryReport),
  cafeReport: readsWithPauses(cafeReport),
  cafeLossEvents: readsWithPauses(cafeLossEvents),
  restaurantReport: readsWithPauses(restaurantReport),
};
