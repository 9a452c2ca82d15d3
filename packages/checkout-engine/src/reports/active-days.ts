import type { Db } from '../store/db.ts';

export interface Period {
  tenantId: string;
  /** Business dates, both included. */
  from: string;
  to: string;
}

export function allTime(tenantId: string): Period {
  return { tenantId, from: '0000-01-01', to: '9999-12-31' };
}

/** For a query that takes one day as `@tenantId` and `@date`. */
export type ShopDay = Readonly<{ tenantId: string; date: string }>;

/** With how many sales and returns it had when it was asked for. */
export type TradingDay = ShopDay & Readonly<{ sales: number; returns: number }>;

const TRADING_DAYS = `SELECT date, sum(sales) AS sales, sum(returns) AS returns FROM (
    SELECT business_date AS date, sales, 0 AS returns FROM sold_day
      WHERE tenant_id = @tenantId AND business_date BETWEEN @from AND @to
    UNION ALL
    SELECT business_date, 0, count(*) FROM "return"
      WHERE tenant_id = @tenantId AND business_date BETWEEN @from AND @to GROUP BY business_date
  ) GROUP BY date ORDER BY date`;

/** The days of a period with a sale or a return, oldest first. Empty days cost nothing, so a period may be any length. */
export function tradingDays(db: Db, { tenantId, from, to }: Period): TradingDay[] {
  const days = db.all<Omit<TradingDay, 'tenantId'>>(TRADING_DAYS, { tenantId, from, to });
  return days.map((day) => ({ tenantId, ...day }));
}

/**
 * The days with other rows, each looked for when it is asked for: `firstDaySql` gives as `day` the first date of
 * `@tenantId` that is not before `@from`.
 */
export function* daysFoundBy(
  db: Db,
  firstDaySql: string,
  { tenantId, from, to }: Period,
): Generator<ShopDay> {
  const firstFrom = (start: string): string | null =>
    db.get<{ day: string | null }>(firstDaySql, { tenantId, from: start })?.day ?? null;
  // A date with a blank behind it sorts between that date and the next.
  for (let date = firstFrom(from); date !== null && date <= to; date = firstFrom(`${date} `)) {
    yield { tenantId, date };
  }
}
