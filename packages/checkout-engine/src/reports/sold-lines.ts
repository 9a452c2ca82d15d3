import type { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { type Period, type TradingDay, tradingDays } from './active-days.ts';
import { type CurrentCost, currentUnitCosts, type RecipeCosts } from './current-costs.ts';
import { DayMemory } from './day-memory.ts';
import { figureOf } from './stored-figures.ts';

/** As it was stored. Lines that are alike share one. */
export interface SoldLine {
  productId: string;
  quantity: string;
  subtotal: string;
  total: string;
}

/** Takes lines that are alike. Of those that came back, `times` is negative. */
export type Book<Line> = (line: Line, times: number) => void;

interface SoldDay {
  lines: SoldLine[];
  /** In the order of the lines. */
  times: number[];
}

// Handing a row over costs more than reading it, so a day comes in one piece.
const SOLD = `SELECT json_group_array(s.kind) AS kinds, json_group_array(s.lines) AS times
  FROM sold_day d CROSS JOIN sold_by_day s ON s.day = d.day
  WHERE d.tenant_id = @tenantId AND d.business_date = @date AND (@outletId IS NULL OR d.outlet_id = @outletId)`;

const KINDS = `SELECT k.kind, k.product_id AS productId, k.quantity, k.subtotal, k.total
  FROM json_each(?) id CROSS JOIN sold_kind k ON k.kind = id.value`;

const CAME_BACK = `SELECT l.product_id AS productId, l.quantity, l.line_subtotal AS subtotal, l.line_total AS total
  FROM "return" r JOIN return_line l ON l.return_id = r.return_id
  WHERE r.tenant_id = @tenantId AND r.business_date = @date AND (@outletId IS NULL OR r.outlet_id = @outletId)`;

/** Weighed goods are seldom alike, and a year of them must not fill the memory. */
const MOST_REMEMBERED = 20_000;

/** Those of all remembered days together: a year of most shops, and a month of the busiest. */
const MOST_LINES_OF_DAYS = 200_000;

const soldDays = new DayMemory<SoldDay>(MOST_LINES_OF_DAYS, (day) => day.lines.length);
const soldKinds = new WeakMap<Db, Map<number, SoldLine>>();

function linesOf(db: Db, day: TradingDay, outletId: string | null): SoldDay {
  const { found, keep } = soldDays.of(db, day, outletId);
  if (found) return found;
  const sold = db.get<Record<'kinds' | 'times', string>>(SOLD, { ...day, outletId })!;
  const cameBack = db.all<SoldLine>(CAME_BACK, { ...day, outletId });
  return keep({
    lines: linesOfKinds(db, JSON.parse(sold.kinds)).concat(cameBack),
    times: JSON.parse(sold.times).concat(cameBack.map(() => -1)),
  });
}

function linesOfKinds(db: Db, kinds: number[]): SoldLine[] {
  const known = soldKinds.get(db) ?? new Map<number, SoldLine>();
  soldKinds.set(db, known);
  if (known.size > MOST_REMEMBERED) known.clear();
  const unread = kinds.filter((kind) => !known.has(kind));
  for (const { kind, ...line } of db.all<SoldLine & { kind: number }>(KINDS, JSON.stringify(unread))) {
    known.set(kind, line);
  }
  return kinds.map((kind) => known.get(kind)!);
}

/** Reads the lines of one day after the other. What alike lines say is converted only once. */
export function soldLineReader<Line>(
  db: Db,
  convert: (lines: SoldLine[]) => Line[],
): (day: TradingDay, outletId: string | null, book: Book<Line>) => void {
  const known = new Map<SoldLine, Line>();
  return (day, outletId, book) => {
    if (known.size > MOST_REMEMBERED) known.clear();
    const { lines, times } = linesOf(db, day, outletId);
    const unknown = lines.filter((line) => !known.has(line));
    for (const [place, line] of convert(unknown).entries()) known.set(unknown[place]!, line);
    for (let place = 0; place < lines.length; place += 1) {
      book(known.get(lines[place]!) as Line, times[place]!);
    }
  };
}

/** Booking them all takes a few milliseconds. */
const MOST_COUNTED = 5000;

/** Counts alike lines over several days, so that each kind of them is booked once and not every day. */
export class AlikeOverDays<Line> {
  private readonly counts = new Map<Line, number>();
  private readonly book: Book<Line>;

  constructor(book: Book<Line>) {
    this.book = book;
  }

  count(line: Line, times: number): void {
    this.counts.set(line, (this.counts.get(line) ?? 0) + times);
    if (this.counts.size > MOST_COUNTED) this.settle();
  }

  /** Belongs behind the last day. */
  settle(): void {
    for (const [line, times] of this.counts) this.book(line, times);
    this.counts.clear();
  }
}

/** The figures of one line. */
export interface CostedLine {
  productId: string;
  quantity: Fixed;
  /** Without tax. */
  revenue: Fixed;
  unitCost: CurrentCost | null;
  cost: Fixed | null;
}

export interface MarginPeriod extends Period {
  outletId?: string | null | undefined;
}

/** What was sold and taken back, day by day, at what the goods cost today. A day is read when its lines are booked. */
export function* costedDays(
  db: Db,
  period: MarginPeriod,
  recipeCosts: RecipeCosts,
): Generator<{ day: TradingDay; bookLines: (book: Book<CostedLine>) => void }> {
  const { tenantId, outletId = null } = period;
  const scale = moneyScaleIn(db, tenantId);
  // Asked once for each product: a delivery that comes in meanwhile must not give it two costs in one report.
  const unitCosts = new Map<string, CurrentCost | null>();
  const readDay = soldLineReader(db, (lines) => {
    const newIds = new Set(lines.map((line) => line.productId).filter((id) => !unitCosts.has(id)));
    if (newIds.size > 0) {
      for (const [id, cost] of currentUnitCosts(db, tenantId, newIds, recipeCosts)) unitCosts.set(id, cost);
    }
    return lines.map(({ productId, quantity: stored, subtotal }): CostedLine => {
      const quantity = figureOf(stored, QUANTITY_SCALE);
      const unitCost = unitCosts.get(productId) ?? null;
      const cost = unitCost?.cost.mul(quantity, scale) ?? null;
      return { productId, quantity, revenue: figureOf(subtotal, scale), unitCost, cost };
    });
  });
  for (const day of tradingDays(db, period)) {
    yield { day, bookLines: (book) => readDay(day, outletId, book) };
  }
}
