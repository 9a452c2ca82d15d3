import type { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { type Period, type ShopDay, tradingDays } from './active-days.ts';
import { type CurrentCost, currentUnitCosts, type RecipeCosts } from './current-costs.ts';
import { DayMemory } from './day-memory.ts';
import { figureOf } from './stored-figures.ts';

/** As it was stored. */
export interface SoldLine {
  productId: string;
  quantity: string;
  subtotal: string;
  total: string;
}

/** Lines that are alike. Of those that came back, `times` is negative. */
export interface AlikeLines<Line> {
  line: Line;
  times: number;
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

const soldDays = new DayMemory<Record<'kinds' | 'times', number[]>>();

function soldOnDay(db: Db, day: ShopDay, outletId: string | null) {
  const { found, keep } = soldDays.of(db, day, outletId);
  if (found) return found;
  const { kinds, times } = db.get<Record<'kinds' | 'times', string>>(SOLD, { ...day, outletId })!;
  return keep({ kinds: JSON.parse(kinds), times: JSON.parse(times) });
}

/** Weighed goods are seldom alike, and a year of them must not fill the memory. */
const MOST_REMEMBERED = 20_000;

/** Gives the lines of one day after the other. What lines say that are alike is read, and converted, only once. */
export function soldLineReader<Line>(
  db: Db,
  convert: (lines: SoldLine[]) => Line[],
): (day: ShopDay, outletId?: string | null) => AlikeLines<Line>[] {
  const known = new Map<number, Line>();

  const learn = (kinds: readonly number[]) => {
    const unread = kinds.filter((kind) => !known.has(kind));
    if (unread.length === 0) return;
    const rows = db.all<SoldLine & { kind: number }>(KINDS, JSON.stringify(unread));
    for (const [place, line] of convert(rows).entries()) known.set(rows[place]!.kind, line);
  };

  return (day, outletId = null) => {
    if (known.size > MOST_REMEMBERED) known.clear();
    const { kinds, times } = soldOnDay(db, day, outletId);
    learn(kinds);
    const lines = kinds.map((kind, place) => ({ line: known.get(kind) as Line, times: times[place]! }));
    const cameBack = convert(db.all<SoldLine>(CAME_BACK, { ...day, outletId }));
    return lines.concat(cameBack.map((line) => ({ line, times: -1 })));
  };
}

/** Booking them all takes a few milliseconds. */
const MOST_COUNTED = 5000;

/** Counts alike lines over several days, so that each kind of them is booked once and not every day. */
export class AlikeOverDays<Line> {
  private readonly counts = new Map<Line, number>();
  private readonly book: (line: Line, times: number) => void;

  constructor(book: (line: Line, times: number) => void) {
    this.book = book;
  }

  count(lines: readonly AlikeLines<Line>[]): void {
    for (const { line, times } of lines) this.counts.set(line, (this.counts.get(line) ?? 0) + times);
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

/** What was sold and taken back, day by day, at what the goods cost today. Each day is read when it is asked for. */
export function* costedDays(
  db: Db,
  period: MarginPeriod,
  recipeCosts: RecipeCosts,
): Generator<{ day: ShopDay; lines: AlikeLines<CostedLine>[] }> {
  const { tenantId, outletId } = period;
  const scale = moneyScaleIn(db, tenantId);
  // Asked once for each product: a delivery that comes in meanwhile must not give it two costs in one report.
  const unitCosts = new Map<string, CurrentCost | null>();
  const linesOf = soldLineReader(db, (lines) => {
    const newIds = new Set(lines.map((line) => line.productId).filter((id) => !unitCosts.has(id)));
    if (newIds.size > 0) {
      for (const [id, cost] of currentUnitCosts(db, tenantId, newIds, recipeCosts)) unitCosts.set(id, cost);
    }
    return lines.map(({ productId, ...line }): CostedLine => {
      const quantity = figureOf(line.quantity, QUANTITY_SCALE);
      const unitCost = unitCosts.get(productId) ?? null;
      const cost = unitCost?.cost.mul(quantity, scale) ?? null;
      return { productId, quantity, revenue: figureOf(line.subtotal, scale), unitCost, cost };
    });
  });
  for (const day of tradingDays(db, period)) yield { day, lines: linesOf(day, outletId) };
}
