import type { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { type Period, type ShopDay, tradingDays } from './active-days.ts';
import { type CurrentCost, currentUnitCosts, type RecipeCosts } from './current-costs.ts';
import { figureOf } from './stored-figures.ts';

/** Lines that are alike, with the stored figures of one of them. Of those that came back, `times` is negative. */
type SoldLine = [productId: string, quantity: string, subtotal: string, total: string, times: number];

// Handing a row over costs more than reading it, so a day comes in one piece.
const LINES = `SELECT json_group_array(json_array(product_id, quantity, subtotal, total, times) || '') AS lines FROM (
  SELECT product_id, quantity, subtotal, total, lines AS times FROM sold_by_day
    WHERE tenant_id = @tenantId AND business_date = @date AND (@outletId IS NULL OR outlet_id = @outletId)
  UNION ALL
  SELECT l.product_id, l.quantity, l.line_subtotal, l.line_total, -1
    FROM "return" r JOIN return_line l ON l.return_id = r.return_id
    WHERE r.tenant_id = @tenantId AND r.business_date = @date AND (@outletId IS NULL OR r.outlet_id = @outletId))`;

/** Each as a text, which is the same on every day with as many lines like it, and need be read only once. */
function soldTextsOf(db: Db, day: ShopDay, outletId: string | null): string[] {
  return JSON.parse(db.get<{ lines: string }>(LINES, { ...day, outletId })!.lines);
}

function readSoldLine(text: string): SoldLine {
  return JSON.parse(text);
}

export function soldLinesOf(db: Db, day: ShopDay): SoldLine[] {
  return soldTextsOf(db, day, null).map(readSoldLine);
}

/** The figures of lines that are alike, together. Those of a return are negative. */
export interface CostedLine {
  productId: string;
  /** How many there are; less than none came back. */
  times: number;
  quantity: Fixed;
  /** Without tax. */
  revenue: Fixed;
  unitCost: CurrentCost | null;
  /** Rounded line by line. */
  cost: Fixed | null;
}

export interface MarginPeriod extends Period {
  outletId?: string | null | undefined;
}

/** Weighed goods are seldom alike, and a year of them must not fill the memory. */
const MOST_REMEMBERED = 20_000;

/** What was sold and taken back, day by day, at what the goods cost today. Each day is read when it is asked for. */
export function* costedDays(
  db: Db,
  period: MarginPeriod,
  recipeCosts: RecipeCosts,
): Generator<{ day: ShopDay; lines: CostedLine[] }> {
  const scale = moneyScaleIn(db, period.tenantId);
  // Asked once for each product: a delivery that comes in meanwhile must not give it two costs in one report.
  const unitCosts = new Map<string, CurrentCost | null>();
  const costed = ([productId, quantity, subtotal, , times]: SoldLine): CostedLine => {
    const each = figureOf(quantity, QUANTITY_SCALE);
    const unitCost = unitCosts.get(productId) ?? null;
    return {
      productId,
      times,
      quantity: each.times(times),
      revenue: figureOf(subtotal, scale).times(times),
      unitCost,
      cost: unitCost?.cost.mul(each, scale).times(times) ?? null,
    };
  };
  const known = new Map<string, CostedLine>();
  for (const day of tradingDays(db, period)) {
    if (known.size > MOST_REMEMBERED) known.clear();
    const texts = soldTextsOf(db, day, period.outletId ?? null);
    const unread = texts
      .filter((text) => !known.has(text))
      .map((text) => ({ text, line: readSoldLine(text) }));
    const newIds = new Set(unread.map(({ line }) => line[0]).filter((id) => !unitCosts.has(id)));
    for (const [id, cost] of currentUnitCosts(db, day.tenantId, newIds, recipeCosts)) unitCosts.set(id, cost);
    for (const { text, line } of unread) known.set(text, costed(line));
    yield { day, lines: texts.map((text) => known.get(text)!) };
  }
}
