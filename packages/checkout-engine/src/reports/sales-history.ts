/*
 * Sets the sales of this till beside those imported from an earlier one, by month and by product,
 * and compares each month with the same one a year before. One routine totals the months and runs
 * twice: for the period, where it also fills the product tallies, and for the year before, where
 * it does not. Both runs walk day by day, first over this till's days and then over the imported
 * ones, and pause after each. The months are then lined up with the year before, and the products
 * are ranked by what they brought in. Amounts stay decimals until the rows are written.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { RunningSum } from '@kavru/decimal/running-sum';
import { partInPercent } from '@kavru/domain/percent';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { foldText } from '@kavru/domain/text-folds';
import { compareFrench } from '@kavru/domain/text-order';
import { addMonths } from '@kavru/domain/time/local-time';
import { ticketKey } from '../imports/past-sale-cells.ts';
import { mapSliced, type Sliced, sortSliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { daysFoundBy, type Period, type ShopDay, type TradingDay, tradingDays } from './active-days.ts';
import { type Catalogue, wholeCatalogue } from './reported-products.ts';
import { type Book, soldLineReader } from './sold-lines.ts';
import { figureOf, type Sign, tallyIn } from './stored-figures.ts';

/** Sold on this till, or on the one before it. */
type Source = 'live' | 'imported';

/** With and without tax, less returns. */
type SourceFigures = Record<Source, { tickets: number; ttc: string; ht: string }>;

interface ComparedFigures extends SourceFigures {
  ttc: string;
  /** Of the same days of the calendar. */
  previousYearTtc: string;
  /** Null when there is nothing to compare with. */
  changePercent: string | null;
}

interface HistoryProduct {
  /** Null for what the earlier till sold and the catalogue does not know. */
  productId: string | null;
  /**
   * The catalogue's value comes first, then the one on the imported line. Null when neither has
   * any.
   */
  sku: string | null;
  name: string;
  nameAr: string | null;
}

export interface SalesHistoryReport {
  from: string;
  to: string;
  totals: ComparedFigures & { ht: string };
  byMonth: ({ month: string } & ComparedFigures)[];
  byProduct: (HistoryProduct & Record<`${Source}Quantity` | `${Source}Ttc` | 'ttc', string>)[];
}

interface Takings {
  tickets: number;
  ttc: Fixed;
  ht: Fixed;
}

/**
 * Month figures are replaced by new decimals at each addition, whereas the products below use
 * running sums that change in place.
 */
type MonthTally = Record<Source, Takings>;
type ProductTally = Record<Source, Record<'quantity' | 'ttc', RunningSum>> & { product: HistoryProduct };
type ProductLine = Omit<HistoryProduct, 'nameAr'> & Record<'quantity' | 'ttc', Fixed>;

interface History {
  db: Db;
  scale: number;
  /** Left out for the year before, of which only the months are shown. */
  products?: {
    catalogue: Catalogue;
    tallies: Map<string, ProductTally>;
    readSold: (day: TradingDay, outletId: null, book: Book<ProductLine>) => void;
  };
}

/** Month by month beside the year before, and product by product: this till's sales with the imported ones. */
export function* salesHistoryReport(db: Db, period: Period): Sliced<SalesHistoryReport> {
  const { tenantId, from, to } = period;
  const scale = moneyScaleIn(db, tenantId);
  // Live lines carry no name, so they pass the product id as one. It shows only for a product that
  // the catalogue does not hold.
  const products = {
    catalogue: yield* wholeCatalogue(db, tenantId),
    tallies: new Map<string, ProductTally>(),
    readSold: soldLineReader(db, (lines) =>
      lines.map(({ productId, quantity, total }) => ({
        productId,
        sku: null,
        name: productId,
        ...lineFigures(quantity, total, scale),
      })),
    ),
  };
  const months = yield* monthTotals({ db, scale, products }, period);
  // Without `products` this run reads no product lines, so the year before cannot leak into the
  // ranking by product.
  const yearBefore = yield* monthTotals(
    { db, scale },
    { tenantId, from: yearEarlier(from), to: yearEarlier(to) },
  );

  const total = emptyMonth(scale);
  let totalBefore = Fixed.zero(scale);
  const byMonth: SalesHistoryReport['byMonth'] = [];
  // Steps from the first of one month to the first of the next, so the length of months does not
  // matter. From 15 January to 10 March it gives January, February and March. The end is tested
  // after the row is written: there is at least one row, and a month without sales still shows its
  // zeros.
  for (let first = `${monthOf(from)}-01`; ; first = addMonths(first, 1)) {
    const month = monthOf(first);
    const tally = months.get(month) ?? emptyMonth(scale);
    // The year before is kept under its own months, so March 2026 looks for 2025-03. A month that
    // had no sales compares as zero.
    const before = ttcOf(yearBefore.get(monthOf(yearEarlier(first))) ?? emptyMonth(scale));
    addTakings(total.live, tally.live);
    addTakings(total.imported, tally.imported);
    totalBefore = totalBefore.add(before);
    byMonth.push({ month, ...compared(tally, before) });
    if (month >= monthOf(to)) break;
    yield;
  }
  // The totals are added up from the same tallies as the rows, so the months always sum to them.
  const totals = { ...compared(total, totalBefore), ht: total.live.ht.add(total.imported.ht).toString() };
  return { from, to, totals, byMonth, byProduct: yield* productRows([...products.tallies.values()]) };
}

/** 29 February gives the 28th. */
function yearEarlier(date: string): string {
  return addMonths(date, -12);
}

function monthOf(date: string): string {
  return date.slice(0, 'YYYY-MM'.length);
}

/**
 * The change is measured against the size of the earlier figure without its sign. From -100 to 50
 * is a difference of 150 over 100, a rise; dividing by -100 would show it as a fall.
 */
function compared(month: MonthTally, before: Fixed): ComparedFigures {
  const shown = ({ tickets, ttc, ht }: Takings) => ({ tickets, ttc: ttc.toString(), ht: ht.toString() });
  const ttc = ttcOf(month);
  return {
    live: shown(month.live),
    imported: shown(month.imported),
    ttc: ttc.toString(),
    previousYearTtc: before.toString(),
    changePercent: partInPercent(ttc.sub(before), before.isNegative() ? before.neg() : before),
  };
}

function ttcOf({ live, imported }: Record<Source, { ttc: Fixed }>): Fixed {
  return live.ttc.add(imported.ttc);
}

// Months

function emptyMonth(scale: number): MonthTally {
  // One zero can serve all four amounts, because adding gives a new decimal and leaves this one as
  // it is.
  const zero = Fixed.zero(scale);
  return { live: { tickets: 0, ttc: zero, ht: zero }, imported: { tickets: 0, ttc: zero, ht: zero } };
}

/**
 * Changes `sum` itself, so a month that sits in a map is updated without being stored again.
 */
function addTakings(sum: Takings, { tickets, ttc, ht }: Takings): void {
  sum.tickets += tickets;
  sum.ttc = sum.ttc.add(ttc);
  sum.ht = sum.ht.add(ht);
}

const NEXT_IMPORTED_DAY = `SELECT min(sale_date) AS day FROM imported_sale_line
  WHERE tenant_id = @tenantId AND sale_date >= @from`;

/**
 * Both walks write to the same map. A month that only one of them meets still has both sources,
 * the other one at zero.
 */
function* monthTotals(history: History, period: Period): Sliced<Map<string, MonthTally>> {
  const months = new Map<string, MonthTally>();
  const monthWith = ({ date }: ShopDay) => tallyIn(months, monthOf(date), () => emptyMonth(history.scale));
  for (const day of tradingDays(history.db, period)) {
    addLiveDay(history, day, monthWith(day).live);
    yield;
  }
  for (const day of daysFoundBy(history.db, NEXT_IMPORTED_DAY, period)) {
    addImportedDay(history, day, monthWith(day).imported);
    yield;
  }
  return months;
}

/**
 * Returns take the same columns as sales with a sign of -1, so one loop can book both. Each counts
 * on its own business day.
 */
const DOCUMENTS = `SELECT total AS ttc, subtotal AS ht, 1 AS sign FROM sale
  WHERE tenant_id = @tenantId AND business_date = @date
  UNION ALL
  SELECT refund_total, refund_subtotal, -1 FROM "return" WHERE tenant_id = @tenantId AND business_date = @date`;

function addLiveDay(history: History, day: TradingDay, month: Takings): void {
  const { db, scale } = history;
  // A return lowers the amounts but takes away no ticket: a sale of 100 and a return of 30 give 1
  // ticket and 70.
  for (const { ttc, ht, sign } of db.all<{ ttc: string; ht: string; sign: Sign }>(DOCUMENTS, day)) {
    addTakings(month, {
      tickets: sign === 1 ? 1 : 0,
      ttc: figureOf(ttc, scale, sign),
      ht: figureOf(ht, scale, sign),
    });
  }
  // For the year before there is nothing to fill, and the day's lines are not even read.
  history.products?.readSold(day, null, (line, times) => addProductLine(history, 'live', line, times));
}

type ImportedLine = Omit<HistoryProduct, 'nameAr'> & {
  lineId: string;
  reference: string | null;
  quantity: string;
  ttc: string;
  ht: string;
};

const IMPORTED_LINES = `SELECT line_id AS lineId, reference, product_id AS productId, sku, product_label AS name,
    quantity, line_total AS ttc, line_subtotal AS ht
  FROM imported_sale_line WHERE tenant_id = @tenantId AND sale_date = @date`;

function addImportedDay(history: History, day: ShopDay, month: Takings): void {
  const { db, scale } = history;
  // Imported sales exist only as lines, so tickets have to be counted by their distinct
  // references.
  const tickets = new Set<string>();
  for (const { lineId, reference, quantity, ttc, ht, ...product } of db.all<ImportedLine>(
    IMPORTED_LINES,
    day,
  )) {
    // Lines that share a reference on one day are one ticket, and a line without a reference is a
    // ticket of its own. Three lines, two of them with the same reference and one with none, make
    // 2 tickets.
    tickets.add(reference ? ticketKey(day.date, reference) : lineId);
    const line = { ...product, ...lineFigures(quantity, ttc, scale) };
    addTakings(month, { tickets: 0, ttc: line.ttc, ht: figureOf(ht, scale) });
    addProductLine(history, 'imported', line, 1);
  }
  // Added once the day's lines are through, which is why each line above books 0 tickets.
  month.tickets += tickets.size;
}

// Products

function lineFigures(quantity: string, ttc: string, scale: number) {
  return { quantity: figureOf(quantity, QUANTITY_SCALE), ttc: figureOf(ttc, scale) };
}

/** `times` is negative for what came back. */
function addProductLine(
  { products, scale }: History,
  source: Source,
  line: ProductLine,
  times: number,
): void {
  // The imported walk calls this for the year before as well, when there are no product tallies.
  if (!products) return;
  const { productId } = line;
  // Goods without a product id are grouped by their folded name, so spellings that fold alike
  // share a row. The prefix keeps such a key apart from the product ids in the same map. Live and
  // imported sales of one product meet under its id.
  const tally = tallyIn(products.tallies, productId ?? `label:${foldText(line.name)}`, () => {
    // Runs only for the first line of a product, which therefore settles the name and sku of the
    // row. What the catalogue holds goes before what the line says.
    const {
      sku = line.sku,
      nameFr = line.name,
      nameAr = null,
    } = products.catalogue.get(productId ?? '') ?? {};
    // A function, because each source needs sums of its own: they change in place, and shared ones
    // would mix live with imported sales.
    const nothing = () => ({ quantity: new RunningSum(QUANTITY_SCALE), ttc: new RunningSum(scale) });
    return { product: { productId, sku, name: nameFr, nameAr }, live: nothing(), imported: nothing() };
  });
  tally[source].quantity.add(line.quantity, times);
  tally[source].ttc.add(line.ttc, times);
}

function* productRows(tallies: readonly ProductTally[]): Sliced<SalesHistoryReport['byProduct']> {
  const rows = tallies.map(({ product, live, imported }) => {
    // Totals are taken once here, so the sort need not work them out again at each comparison.
    const [liveTtc, importedTtc] = [live.ttc.total(), imported.ttc.total()];
    return { product, live, liveTtc, imported, importedTtc, ttc: liveTtc.add(importedTtc) };
  });
  // Best seller first, by live and imported takings together. Equal takings go by name in French
  // order.
  const ranked = yield* sortSliced(
    rows,
    (a, b) => b.ttc.cmp(a.ttc) || compareFrench(a.product.name, b.product.name),
  );
  return yield* mapSliced(ranked, ({ product, live, liveTtc, imported, importedTtc, ttc }) => ({
    liveQuantity: live.quantity.total().toString(),
    liveTtc: liveTtc.toString(),
    importedQuantity: imported.quantity.total().toString(),
    importedTtc: importedTtc.toString(),
    ttc: ttc.toString(),
    ...product,
  }));
}
