/*
 * Builds the café report of a period in a single pass over its business days, as a generator that
 * hands control back as it goes. Each section asked for has one accumulator that lives through the
 * whole loop, and a day's returns and kitchen cards are read once and handed to the sections that
 * use them. Figures are drawn only after the last day. The comparison then sums an earlier period
 * from day tallies that outlive the report. Sections, kitchen timing and result share one
 * `skipped` object.
 */
import { type CafeCaveats, cafeCaveatsOf, cafeDeltasOf } from '@kavru/domain/cafe-report/comparison';
import {
  finishCafeKitchen,
  foldKitchenCard,
  KDS_AGE_LATE_MIN,
  KDS_AGE_WARN_MIN,
  type KitchenStationRow,
  newCafeKitchenAcc,
} from '@kavru/domain/cafe-report/kitchen-timing';
import { businessDaysOf, CAFE_REPORT_MAX_DAYS, previousPeriod } from '@kavru/domain/cafe-report/periods';
import { getLocaleSettings } from '../../locale/settings.ts';
import { mapSliced, type Sliced } from '../../slices.ts';
import { articlesVersion } from '../../stock/catalogue-version.ts';
import type { Db } from '../../store/db.ts';
import { type Period, type TradingDay, tradingDays } from '../active-days.ts';
import { DayMemory } from '../day-memory.ts';
import { cardsByOrder } from './kitchen-cards.ts';
import { type LossEvent, lossEventsOfDay } from './loss-events.ts';
import { type Losses, LossesSection } from './losses-section.ts';
import { type Margins, MarginsSection } from './margins-section.ts';
import { ProductNames } from './product-names.ts';
import {
  comparedSalesOfDay,
  nothingSkipped,
  type Reading,
  returnsOfDay,
  type Skipped,
} from './report-day.ts';
import { type SalesFigures, SalesSection } from './sales-section.ts';
import { type SalesSummary, SummaryTally } from './sales-summary.ts';

/**
 * Serves as the default request, the source of the type below and the list that names are checked
 * against at run time.
 */
export const CAFE_REPORT_SECTIONS = ['sales', 'kitchen', 'losses', 'margins'] as const;
export type CafeReportSection = (typeof CAFE_REPORT_SECTIONS)[number];

export interface CafeReportRequest extends Period {
  /** All unless given. */
  sections?: readonly CafeReportSection[] | undefined;
  /**
   * Takes effect only together with the sales section, whose summary it is compared with.
   */
  compare?: 'previous' | undefined;
}

/** As many days, on the same weekdays, whole weeks earlier. */
interface Comparison extends CafeCaveats {
  from: string;
  to: string;
  shiftDays: number;
  summary: SalesSummary;
  deltas: ReturnType<typeof cafeDeltasOf>;
}

/** The fields of a section are there when it was asked for. */
export interface CafeReport extends Partial<SalesFigures> {
  from: string;
  to: string;
  timeZone: string;
  /** The minutes after which a kitchen card needs attention, and is late. */
  thresholds: { warnMin: number; lateMin: number };
  kitchen?: KitchenStationRow[];
  losses?: Losses;
  margins?: Margins;
  previous?: Comparison;
  skipped: Skipped;
}

/** How the café did over at most a year. A section that is not asked for costs nothing. */
export function* cafeReport(db: Db, request: CafeReportRequest): Sliced<CafeReport> {
  const { tenantId, from, to, sections = CAFE_REPORT_SECTIONS, compare } = request;
  // Dates and names are checked before anything is read. As this is a generator, a bad request
  // throws at its first step, not at the call.
  const dates = businessDaysOf(from, to, CAFE_REPORT_MAX_DAYS);
  for (const section of sections) assertKnown('section', section, CAFE_REPORT_SECTIONS);
  // `undefined` is among the known values because a comparison is optional.
  assertKnown('comparison', compare, [undefined, 'previous']);

  const reading = beginReading(db, tenantId);
  // The sections count into this very object, which is returned at the end, so it must be changed
  // in place and never replaced.
  const { timeZone, skipped } = reading;
  const sales = sections.includes('sales') ? new SalesSection(reading) : null;
  const kitchen = sections.includes('kitchen') ? newCafeKitchenAcc() : null;
  const losses = sections.includes('losses') ? new LossesSection(reading) : null;
  const margins = sections.includes('margins') ? new MarginsSection(reading) : null;

  for (const date of dates) {
    const day = { tenantId, date };
    // Sales and losses share one reading of the day's returns. When neither is asked for, an empty
    // result stands in and nothing is read.
    const returned = sales || losses ? returnsOfDay(db, day) : { returns: [], lines: [] };
    if (sales) yield* sales.addDay(day, returned);
    const orders = kitchen || losses ? yield* cardsByOrder(db, day) : [];
    // `orders` is nested by order and then by station, and timing works on single cards. Two
    // orders that went to two stations and one station give three cards here.
    if (kitchen) yield* mapSliced(orders.flat(), (card) => foldKitchenCard(kitchen, card, skipped));
    // Losses keep the nesting by order, since a line taken off at one station may have been added
    // at another station of the same order.
    if (losses) yield* losses.addDay(day, returned.returns, orders);
    if (margins) yield* margins.addDay(day);
    yield;
  }

  // Drawn first because the comparison below needs `sold.summary`. Without the sales section this
  // is null: spreading it adds no field, and `previous` is left out even if a comparison was asked
  // for.
  const sold = sales && (yield* sales.figures());
  return {
    from,
    to,
    timeZone,
    thresholds: { warnMin: KDS_AGE_WARN_MIN, lateMin: KDS_AGE_LATE_MIN },
    ...sold,
    ...(kitchen && { kitchen: finishCafeKitchen(kitchen) }),
    ...(losses && { losses: losses.figures() }),
    ...(margins && { margins: yield* margins.figures() }),
    ...(sold && compare && { previous: yield* comparison(reading, dates, sold.summary) }),
    skipped,
  };
}

/** Every loss of a period, of which the report keeps only the latest. */
export function* cafeLossEvents(db: Db, { tenantId, from, to }: Period): Sliced<LossEvent[]> {
  const dates = businessDaysOf(from, to, CAFE_REPORT_MAX_DAYS);
  const reading = beginReading(db, tenantId);
  const days: LossEvent[][] = [];
  for (const date of dates) {
    // The cards are read first, then turned into events. Each day's list is sorted in itself, and
    // `flat` keeps the days in the order of `dates`.
    days.push(yield* lossEventsOfDay(reading, date, yield* cardsByOrder(db, { tenantId, date })));
    yield;
  }
  return days.flat();
}

function assertKnown(what: string, value: unknown, known: readonly unknown[]): void {
  // The value is quoted as JSON, so an unknown section 'stock' reads: unknown café report section
  // "stock".
  if (!known.includes(value)) throw new RangeError(`unknown café report ${what} ${JSON.stringify(value)}`);
}

function beginReading(db: Db, tenantId: string): Reading {
  return { db, tenantId, timeZone: getLocaleSettings(db, tenantId).timeZone, skipped: nothingSkipped() };
}

/**
 * Shared by all reports of the process. A kept tally may be handed out again, so callers must add
 * it to a tally of their own and not change it.
 */
const comparedDays = new DayMemory<SummaryTally>();

function* summaryOfDay(db: Db, day: TradingDay, products: ProductNames): Sliced<SummaryTally> {
  // Whether a product counts by the piece stands in the catalogue.
  const { found, keep } = comparedDays.of(db, day, null, articlesVersion(db));
  // A day found in memory skips the reading of its sales, items and returns.
  if (found) return found;
  const { sales, items } = comparedSalesOfDay(db, day);
  const tally = new SummaryTally();
  tally.addReturns(returnsOfDay(db, day));
  yield* mapSliced(sales, (sale) => tally.addSale(sale));
  yield* mapSliced(items, (item) => tally.addLine(item, products));
  // The day is closed before the tally is kept, so a remembered day can be added to a period as it
  // is.
  tally.endDay();
  return keep(tally);
}

function* comparison(reading: Reading, dates: readonly string[], current: SalesSummary): Sliced<Comparison> {
  const { db, tenantId, timeZone } = reading;
  // Relies on `dates` being in order and holding at least one day.
  const period = previousPeriod(dates[0]!, dates.at(-1)!);
  const products = new ProductNames(reading);
  // Belongs to this comparison alone. The remembered days are added into it and stay unchanged.
  const tally = new SummaryTally();
  // Sales are summed over the days that `tradingDays` yields, while the caveats below look at
  // every business day of both periods.
  for (const day of tradingDays(db, { tenantId, ...period })) {
    tally.addAll(yield* summaryOfDay(db, day, products));
    yield;
  }
  const summary = tally.summary();
  const caveats = cafeCaveatsOf(dates, businessDaysOf(period.from, period.to), timeZone);
  return { ...period, summary, deltas: cafeDeltasOf(current, summary), ...caveats };
}
