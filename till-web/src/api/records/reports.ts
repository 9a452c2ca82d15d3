/*
 * Derives the shapes of the daily, mobile money, margin, café and restaurant reports from what
 * their routes answer.
 */
import type { Answer, Item } from '../routes.ts';

export type DailyReport = Answer<'GET /api/reports/daily'>;

export type MobileMoneyReport = Answer<'GET /api/reports/mobile-money'>;
/**
 * Picked from the report itself, so a page asks with the same types the report carries; `provider`
 * may be null, which stands for no filter.
 */
export type MobileMoneyRange = Pick<MobileMoneyReport, 'from' | 'to' | 'provider'>;
export type MobileMoneyMovement = Item<MobileMoneyReport['rows']>;
export type StatementMatch = Answer<'POST /api/reports/mobile-money/match'>;

export type MarginReport = Answer<'GET /api/margin-reports/margin'>;
export type StockValuation = Answer<'GET /api/margin-reports/inventory'>;
export type CustomerActivity = Answer<'GET /api/margin-reports/customers'>;
export type DiscountSummary = Answer<'GET /api/margin-reports/discounts'>;
export type SalesHistory = Answer<'GET /api/margin-reports/history'>;

export type CafeReport = Answer<'GET /api/reports/cafe'>;
export type RestaurantReport = Answer<'GET /api/reports/restaurant'>;
