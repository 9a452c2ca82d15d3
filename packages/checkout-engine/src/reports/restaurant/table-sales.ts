/*
 * Adds up what tables brought in, one day after another. Every sale, refund and tip goes into
 * three tallies at once: the whole period, the day, and the waiter. A check is counted with its
 * first sale, and the collector remembers it for as long as it lives, so one instance must serve
 * the whole period. That memory also tells which checks were split from one another and so make up
 * one seating. The period and waiter tallies are complete only when each day's generator has run
 * to its end.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { tableTipsByServer } from '../../sales/tip-summaries.ts';
import { mapSliced, type Sliced } from '../../slices.ts';
import type { Db } from '../../store/db.ts';
import type { ShopDay } from '../active-days.ts';
import { averageOf, moneyOf, NO_MONEY, TakingsTally } from '../cafe/figures.ts';
import { tallyIn } from '../stored-figures.ts';

/** What was served at tables: in all, on one day, or by one waiter. */
export class ServiceTally extends TakingsTally {
  checks = 0;
  covers = 0;
  refundCount = 0;
  tips = NO_MONEY;
  tipCount = 0;
  readonly tables = new Set<string>();
  /** By the first check of each. */
  readonly seatings = new Set<string>();
  /**
   * Only checks that could be timed count here. With 2 checks of which one lasted 3600 seconds and
   * the other has no usable time, the average is 3600 and not 1800.
   */
  private stays = 0;
  private staySeconds = 0;

  addCheck(check: { covers: number; tableId: string; seating: string; seconds: number | null }): void {
    this.checks += 1;
    this.covers += check.covers;
    this.tables.add(check.tableId);
    this.seatings.add(check.seating);
    if (check.seconds === null) return;
    this.stays += 1;
    this.staySeconds += check.seconds;
  }

  override refund(amount: Fixed): void {
    super.refund(amount);
    this.refundCount += 1;
  }

  /**
   * The net already has refunds taken off, so a refund lowers both averages while covers and
   * checks stay as they were.
   */
  averages(): { averagePerCover: string | null; averagePerCheck: string | null } {
    return {
      averagePerCover: averageOf(this.net, this.covers),
      averagePerCheck: averageOf(this.net, this.checks),
    };
  }

  averageStaySeconds(): number | null {
    return this.stays === 0 ? null : Math.round(this.staySeconds / this.stays);
  }
}

interface TableSale {
  /** The sale's own id when it paid no order. */
  checkId: string;
  postedAt: string;
  total: string;
  tableId: string;
  covers: number;
  waiterId: string;
  seatedAt: string | null;
  splitOf: string | null;
}

/**
 * Keeps sales that paid no order: these have neither a seating time nor a split, and take their
 * covers from the sale or count 0. The order by posting time matters, because the first sale of a
 * check decides its covers and the end of its stay.
 */
const TABLE_SALES = `SELECT coalesce(s.cafe_order_id, s.sale_id) AS checkId, s.posted_at AS postedAt, s.total,
    s.table_id AS tableId, coalesce(s.covers, o.covers, 0) AS covers,
    coalesce(s.server_staff_id, s.staff_id) AS waiterId, o.seated_at AS seatedAt, o.split_of AS splitOf
  FROM sale s LEFT JOIN cafe_order o ON o.order_id = s.cafe_order_id
  WHERE s.tenant_id = @tenantId AND s.business_date = @date AND +s.table_id IS NOT NULL
  ORDER BY s.posted_at, s.sale_id`;

/**
 * A refund belongs to the day it was made, and to the waiter of the original sale rather than to
 * whoever gave the money back.
 */
const TABLE_REFUNDS = `SELECT r.refund_total AS total, coalesce(s.server_staff_id, s.staff_id) AS waiterId
  FROM "return" r CROSS JOIN sale s ON s.sale_id = r.original_sale_id
  WHERE r.tenant_id = @tenantId AND r.business_date = @date AND s.table_id IS NOT NULL`;

const SPLIT_OF = 'SELECT split_of AS splitOf FROM cafe_order WHERE order_id = ?';
/**
 * Bounds the walk from split to split, so that orders which point at each other in a circle cannot
 * keep it going.
 */
const MOST_SPLITS = 50;

/** The sales, refunds and tips of tables, day after day. */
export class TableSales {
  readonly total = new ServiceTally();
  readonly waiters = new Map<string, ServiceTally>();
  private readonly db: Db;
  private readonly skipped: { clockAnomalies: number };
  /** The seating of every check that was counted. */
  private readonly seatingOf = new Map<string, string>();

  /**
   * Keeps the caller's `skipped` object and raises its count in place.
   */
  constructor(db: Db, skipped: { clockAnomalies: number }) {
    this.db = db;
    this.skipped = skipped;
  }

  /** Gives the day's own figures. */
  *addDay(day: ShopDay): Sliced<ServiceTally> {
    const { db, total } = this;
    const ofDay = new ServiceTally();
    // Makes a waiter's tally on first use, so someone with only a refund or a tip on record gets
    // one as well.
    const talliesOf = (waiterId: string) => [
      total,
      ofDay,
      tallyIn(this.waiters, waiterId, () => new ServiceTally()),
    ];

    for (const refund of db.all<{ total: string; waiterId: string }>(TABLE_REFUNDS, day)) {
      for (const tally of talliesOf(refund.waiterId)) tally.refund(moneyOf(refund.total));
    }
    for (const tips of tableTipsByServer(db, day.tenantId, day.date, day.date)) {
      for (const tally of talliesOf(tips.staffId)) {
        tally.tips = tally.tips.add(moneyOf(tips.total));
        tally.tipCount += tips.count;
      }
    }
    // Run for its effect on the tallies; the mapped values are not used. It has to finish before
    // the day's tally is handed back.
    yield* mapSliced(db.all<TableSale>(TABLE_SALES, day), (sale) =>
      this.addSale(sale, talliesOf(sale.waiterId)),
    );
    return ofDay;
  }

  /** A check and its guests count with its first sale. Later ones add only their amounts. */
  private addSale(sale: TableSale, tallies: readonly ServiceTally[]): void {
    const amount = moneyOf(sale.total);
    for (const tally of tallies) tally.sell(amount);
    // The amount is booked before this test. A check paid by sales of 20.00 and 10.00 thus adds
    // 30.00 to the takings, but one check and its guests once.
    if (this.seatingOf.has(sale.checkId)) return;
    const check = { ...sale, seating: this.firstCheckOf(sale), seconds: this.stayOf(sale) };
    this.seatingOf.set(sale.checkId, check.seating);
    for (const tally of tallies) tally.addCheck(check);
  }

  /** Guests who split their bill sat down only once. */
  private firstCheckOf({ checkId, splitOf }: TableSale): string {
    // Follows the splits back to the check that was split from none: a third split from a second,
    // itself split from a first, gives the first. On the way, a check that was already counted
    // gives its seating at once. Checks that were never paid are passed through too, since the
    // link is read from the order.
    let [first, before] = [checkId, splitOf];
    for (let steps = 0; before !== null && steps < MOST_SPLITS; steps += 1) {
      const known = this.seatingOf.get(before);
      if (known) return known;
      first = before;
      before = this.db.get<Pick<TableSale, 'splitOf'>>(SPLIT_OF, first)?.splitOf ?? null;
    }
    return first;
  }

  private stayOf({ seatedAt, postedAt }: TableSale): number | null {
    if (seatedAt === null) return null;
    // Part seconds are dropped, so 3600.9 gives 3600. A payment before the seating fails the test
    // below, and so does a time that cannot be read, because a comparison with NaN is false.
    // Either counts as one anomaly.
    const seconds = Math.floor((Date.parse(postedAt) - Date.parse(seatedAt)) / 1000);
    if (seconds >= 0) return seconds;
    this.skipped.clockAnomalies += 1;
    return null;
  }
}
