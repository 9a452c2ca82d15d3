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

const NEXT_DAY = `SELECT min(day) AS day FROM (
  SELECT min(business_date) AS day FROM sale WHERE tenant_id = @tenantId AND business_date >= @from
  UNION ALL
  SELECT min(business_date) FROM "return" WHERE tenant_id = @tenantId AND business_date >= @from)`;

/** The days of a period with a sale or a return, oldest first. Empty days cost nothing, so a period may be any length. */
export function tradingDays(db: Db, period: Period): Generator<ShopDay> {
  return daysFoundBy(db, NEXT_DAY, period);
}

/** The same for other rows: `firstDaySql` gives as `day` the first date of `@tenantId` that is not before `@from`. */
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
