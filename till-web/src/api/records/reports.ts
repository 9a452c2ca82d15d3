import type { Answer, Item } from '../routes.ts';

export type DailyReport = Answer<'GET /api/reports/daily'>;

export type MobileMoneyReport = Answer<'GET /api/reports/mobile-money'>;
export type MobileMoneyRange = Pick<MobileMoneyReport, 'from' | 'to' | 'provider'>;
export type MobileMoneyMovement = Item<MobileMoneyReport['rows']>;
export type StatementMatch = Answer<'POST /api/reports/mobile-money/match'>;
export type StatementRow = Item<StatementMatch['missing']>;
