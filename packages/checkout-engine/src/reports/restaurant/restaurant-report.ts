/*
 * Builds the report on table service for a run of business days. For each day it adds the sales to
 * one lasting collector, then gathers the offered and the voided lines, and pauses. The totals,
 * the waiters and the seatings are read from the collector only after the last day. All the parts
 * share one reading, which holds the database, a memory of staff names and the counts of skipped
 * records. The parts raise those counts in place, so the report hands out the same object at the
 * end.
 */
import { businessDaysOf, CAFE_REPORT_MAX_DAYS } from '@kavru/domain/cafe-report/periods';
import { MAD_SCALE } from '@kavru/domain/money';
import { compareCodes } from '@kavru/domain/text-order';
import { sumOfStored, wholeQuantity } from '../../amounts.ts';
import { getLocaleSettings } from '../../locale/settings.ts';
import { type Sliced, sortSliced } from '../../slices.ts';
import type { Db } from '../../store/db.ts';
import { staffName } from '../../tables/course-fires.ts';
import type { Period } from '../active-days.ts';
import { averageOf, type Takings } from '../cafe/figures.ts';
import { tallyIn } from '../stored-figures.ts';
import { type OpenCheckRow, openChecks } from './open-checks.ts';
import { type ServiceTally, TableSales } from './table-sales.ts';
import { type CompRow, compsOfDay, type Reading, type VoidRow, voidsOfDay } from './voids-and-comps.ts';

/** Averages are of the net. Tips stand outside it. */
interface Service extends Takings {
  checks: number;
  covers: number;
  /**
   * Null on a day without covers, for instance one with only a refund.
   */
  averagePerCover: string | null;
  averagePerCheck: string | null;
  tips: string;
  tipCount: number;
}

interface WaiterRow extends Service {
  staffId: string;
  name: string | null;
}

interface ServiceDay extends Pick<Service, 'checks' | 'covers' | 'net' | 'averagePerCover'> {
  businessDate: string;
  /** The checks that were split from one another are one seating. */
  seatings: number;
  /**
   * Null when no check of the day could be timed.
   */
  averageDurationSeconds: number | null;
  tablesUsed: number;
  /** Seatings for each table that the restaurant has now. */
  turnover: string | null;
}

export interface RestaurantReport {
  from: string;
  to: string;
  timeZone: string;
  activeTables: number;
  summary: Service & {
    refundCount: number;
    seatings: number;
    averageDurationSeconds: number | null;
    voids: number;
    comps: number;
    compTotal: string;
  };
  waiters: WaiterRow[];
  /** Only those with a check or a refund. */
  days: ServiceDay[];
  voids: VoidRow[];
  comps: CompRow[];
  openChecks: OpenCheckRow[];
  skipped: Reading['skipped'];
}

const ACTIVE_TABLES =
  'SELECT count(*) AS tables FROM dining_table WHERE tenant_id = ? AND archived_at IS NULL';

/** The table service of this till over at most a year. */
export function* restaurantReport(db: Db, { tenantId, from, to }: Period): Sliced<RestaurantReport> {
  const dates = businessDaysOf(from, to, CAFE_REPORT_MAX_DAYS);
  const activeTables = db.get<{ tables: number }>(ACTIVE_TABLES, tenantId)!.tables;
  // The collector gets the very object that the report returns as `skipped`, so its clock
  // anomalies and those found among the voids end up in one count.
  const reading = beginReading(db);
  const sales = new TableSales(db, reading.skipped);
  const days: ServiceDay[] = [];
  const voids: VoidRow[] = [];
  const comps: CompRow[] = [];

  for (const date of dates) {
    const day = { tenantId, date };
    const served = yield* sales.addDay(day);
    // A refund alone is enough to list a day, with 0 checks and a negative net.
    if (served.checks > 0 || served.refundCount > 0) days.push(serviceDay(date, served, activeTables));
    // Offered lines come from a query without an order, so they are sorted once at the end. Voids
    // arrive sorted within their day and are only appended.
    comps.push(...(yield* compsOfDay(reading, day)));
    voids.push(...(yield* voidsOfDay(reading, day)));
    yield;
  }

  // The seatings of the summary are one set over all days. Guests whose split checks were paid on
  // two days count once here, but once on each of those days, so the days can add up to more.
  const { total } = sales;
  return {
    from,
    to,
    timeZone: getLocaleSettings(db, tenantId).timeZone,
    activeTables,
    summary: {
      ...serviceOf(total),
      refundCount: total.refundCount,
      seatings: total.seatings.size,
      averageDurationSeconds: total.averageStaySeconds(),
      voids: voids.length,
      comps: comps.length,
      compTotal: sumOfStored(comps, 'originalAmount', MAD_SCALE).toString(),
    },
    waiters: waiterRows(reading, sales.waiters),
    days,
    voids,
    comps: yield* sortSliced(comps, (a, b) => compareCodes(a.at, b.at)),
    openChecks: yield* openChecks(reading, tenantId),
    skipped: reading.skipped,
  };
}

function beginReading(db: Db): Reading {
  const staff = new Map<string | null, { name: string | null }>();
  return {
    db,
    skipped: { clockAnomalies: 0, malformedAudits: 0 },
    // Keeps each name inside a small object, so that a person without a name is remembered too and
    // is not looked up for every row.
    nameOf: (staffId) => tallyIn(staff, staffId, () => ({ name: staffName(db, staffId) })).name,
  };
}

function serviceOf(tally: ServiceTally): Service {
  const { checks, covers, tips, tipCount } = tally;
  return { checks, covers, ...tally.takings(), ...tally.averages(), tips: tips.toString(), tipCount };
}

/**
 * Turnover divides seatings by the tables in use now, not by those used that day: 3 seatings with
 * 2 active tables give 1.50, even if one table served them all.
 */
function serviceDay(businessDate: string, served: ServiceTally, activeTables: number): ServiceDay {
  const { checks, covers, net, averagePerCover } = serviceOf(served);
  const seatings = served.seatings.size;
  return {
    businessDate,
    checks,
    seatings,
    covers,
    net,
    averagePerCover,
    averageDurationSeconds: served.averageStaySeconds(),
    tablesUsed: served.tables.size,
    turnover: averageOf(wholeQuantity(seatings), activeTables),
  };
}

/** Who brought most comes first. */
function waiterRows({ nameOf }: Reading, waiters: ReadonlyMap<string, ServiceTally>): WaiterRow[] {
  // Compares the net as a decimal, before it becomes text. Equal nets go by name, a missing name
  // first, and then by id, so the order does not depend on who was met first.
  return [...waiters]
    .map(([staffId, tally]) => ({ staffId, name: nameOf(staffId), tally }))
    .sort(
      (a, b) =>
        b.tally.net.cmp(a.tally.net) ||
        compareCodes(a.name ?? '', b.name ?? '') ||
        compareCodes(a.staffId, b.staffId),
    )
    .map(({ tally, ...waiter }) => ({ ...waiter, ...serviceOf(tally) }));
}
