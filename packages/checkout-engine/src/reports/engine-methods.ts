/*
 * Gathers the report functions into one object of engine methods, so that a caller passes the
 * period or range and the engine supplies the database. The wrappers from `contexts.ts` do this
 * for the reports that need nothing else.
 */
import type { CheckoutEngine } from '../checkout-engine.ts';
import { withDb, withDbAndPauses } from '../contexts.ts';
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

/**
 * Reports written as generators, such as `marginReport` and `salesByFamily`, go through
 * `withDbAndPauses`.
 */
export const reportMethods = {
  dailyReport: withDb(dailyReport),
  // Written out because it takes a third argument, the dish costs, which are read anew on each
  // call. It relies on `this` being the engine and fails when detached from it.
  periodGrossMargin(this: CheckoutEngine, period: MarginPeriod): PeriodMargin {
    return periodGrossMargin(this.db, period, dishCosts(this.db, period.tenantId));
  },
  mobileMoneyPayments: withDbAndPauses(mobileMoneyPayments),
  salesByFamily: withDbAndPauses(salesByFamily),
  marginReport: withDbAndPauses(marginReport),
  salesHistoryReport: withDbAndPauses(salesHistoryReport),
  inventoryValuationReport: withDbAndPauses(inventoryValuationReport),
  customerActivityReport: withDbAndPauses(customerActivityReport),
  discountSummaryReport: withDbAndPauses(discountSummaryReport),
  cafeReport: withDbAndPauses(cafeReport),
  cafeLossEvents: withDbAndPauses(cafeLossEvents),
  restaurantReport: withDbAndPauses(restaurantReport),
};
