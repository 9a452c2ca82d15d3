import { dismissOnboarding } from '@kavru/till-server/first-day/onboarding';
import { type BenchCafe, openCafe, orderOf, times } from './cafe.ts';
import { DAY_MS, dateOf, recordDay, repeatDay, type TradedDay } from './repeat-day.ts';
import { ownerOf, reopen, twinOf } from './shop.ts';
import { bankTakings, buyAndSpend, SALES_PER_ROUND, seat, serveRound, takeBack, type Wait } from './trade.ts';

const DAYS = 364;
/** No page begins with a longer period. */
const RECENT_DAYS = 32;
const ROUNDS_PER_DAY = 55;
export const PAST_SALES = Math.round((DAYS * ROUNDS_PER_DAY * SALES_PER_ROUND) / 1000) * 1000;

/**
 * One café three times, on the same morning. Until about 4 in the morning (UTC) the kitchen still shows last evening's
 * cards, which the young café never had: then its feed is not comparable.
 */
export interface Cafes {
  /** After a year of trade. */
  old: BenchCafe;
  /** After the last month of it alone. */
  monthOld: BenchCafe;
  /**
   * Before its first sale. It has bought and spent all the year as the old one has: purchase orders and expenses are no
   * sales, and a page that lists them would else be compared with an empty one.
   */
  young: BenchCafe;
  firstDay: string;
}

export function openCafes(): Cafes {
  const firstDay = dateOf(Date.now() - DAYS * DAY_MS);
  const startMs = Date.parse(`${firstDay}T01:00:00Z`);
  const { cafe, young, office, counter } = inThePast(startMs, (wait) => {
    const cafe = openCafe();
    sendAll(cafe);
    const office = recordDay(cafe.db, startMs, () => buyAndSpend(cafe));
    sendAll(cafe);
    const young = twinOf(cafe);
    return { cafe, young, office, counter: recordDay(cafe.db, startMs, () => tradeDay(cafe, wait)) };
  });
  const withDays = (cafe: BenchCafe, days: number, ...recorded: TradedDay[]) => {
    repeatDay(cafe.db, recorded, DAYS - days, DAYS - 1);
    return beginToday(reopen(cafe));
  };
  const monthOld = withDays(twinOf(cafe), RECENT_DAYS, office, counter);
  return {
    old: withDays(cafe, DAYS - 1, office, counter),
    monthOld,
    young: withDays(young, DAYS - 1, office),
    firstDay,
  };
}

export function openYoungCafe(): BenchCafe {
  return beginToday(openCafe());
}

function tradeDay(cafe: BenchCafe, wait: Wait): void {
  cafe.engine.openShift({ ...ownerOf(cafe), openingFloat: '500' });
  times(ROUNDS_PER_DAY, () => serveRound(cafe, wait));
  takeBack(cafe);
  bankTakings(cafe);
  cafe.engine.closeShift({ ...ownerOf(cafe), countedCash: '500' });
  sendAll(cafe);
  // The tablets' own log is not kept for long.
  cafe.db.run('DELETE FROM kds_event');
}

/** As if the cloud had taken everything. */
function sendAll(cafe: BenchCafe): void {
  cafe.db.run("UPDATE outbox SET status = 'accepted'");
  cafe.db.run('DELETE FROM cafe_cloud_dirty');
}

/** The first guests are there, so that the floor, the kitchen and the day's figures have something to show. */
function beginToday(closed: BenchCafe): BenchCafe {
  const { engine, db, tenantId } = closed;
  const cafe = { ...closed, businessDate: engine.businessDateNow(tenantId) };
  const now = new Date();
  // Whoever signed in and paired on the first day is still there.
  db.run('UPDATE staff_session SET expires_at = ?', new Date(now.getTime() + DAY_MS).toISOString());
  db.run('UPDATE kds_screen SET last_seen_at = ?', now.toISOString());
  dismissOnboarding(cafe.path, now.toISOString());

  engine.openShift({ ...ownerOf(cafe), openingFloat: '500' });
  serveRound(cafe, () => {});
  times(3, () => engine.checkout(orderOf(cafe)));
  for (const tableId of cafe.tableIds.slice(0, 6)) seat(cafe, tableId);
  return cafe;
}

/** The engine reads its time from `Date`, which stands still meanwhile unless the work waits. */
function inThePast<Result>(startMs: number, work: (wait: Wait) => Result): Result {
  const RealDate = Date;
  let now = startMs;
  globalThis.Date = new Proxy(RealDate, {
    construct: (date, given) => Reflect.construct(date, given.length > 0 ? given : [now]),
    get: (date, name) => (name === 'now' ? () => now : Reflect.get(date, name)),
  });
  try {
    return work((seconds) => {
      now += seconds * 1000;
    });
  } finally {
    globalThis.Date = RealDate;
  }
}
