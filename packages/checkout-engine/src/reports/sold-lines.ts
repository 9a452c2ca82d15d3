import type { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '../amounts.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { type Period, type ShopDay, tradingDays } from './active-days.ts';
import { type CurrentCost, currentUnitCosts, type RecipeCosts } from './current-costs.ts';
import { figureOf, type Sign } from './stored-figures.ts';

/** Lines of sales or of returns that are alike, with the stored figures of one of them. */
export interface SoldLine {
  productId: string;
  quantity: string;
  subtotal: string;
  total: string;
  sign: Sign;
  times: number;
}

// Handing a row over costs more than reading it, and most lines of a day have their like.
const LINES = `SELECT l.product_id AS productId, l.quantity, l.line_subtotal AS subtotal, l.line_total AS total,
    1 AS sign, count(*) AS times
  FROM sale s JOIN sale_line l ON l.sale_id = s.sale_id
  WHERE s.tenant_id = @tenantId AND s.business_date = @date AND (@outletId IS NULL OR s.outlet_id = @outletId)
  GROUP BY l.product_id, l.quantity, l.line_subtotal, l.line_total
  UNION ALL
  SELECT l.product_id, l.quantity, l.line_subtotal, l.line_total, -1, 1
  FROM "return" r JOIN return_line l ON l.return_id = r.return_id
  WHERE r.tenant_id = @tenantId AND r.business_date = @date AND (@outletId IS NULL OR r.outlet_id = @outletId)`;

export function soldLinesOf(db: Db, day: ShopDay, outletId: string | null = null): SoldLine[] {
  return db.all<SoldLine>(LINES, { ...day, outletId });
}

/** The figures of lines that are alike, together. Those of a return are negative. */
export interface CostedLine {
  productId: string;
  sign: Sign;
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

/** What was sold and taken back, day by day, at what the goods cost today. Each day is read when it is asked for. */
export function* costedDays(
  db: Db,
  period: MarginPeriod,
  recipeCosts: RecipeCosts,
): Generator<{ day: ShopDay; lines: CostedLine[] }> {
  const scale = moneyScaleIn(db, period.tenantId);
  // Asked once for each product: a delivery that comes in meanwhile must not give it two costs in one report.
  const unitCosts = new Map<string, CurrentCost | null>();
  for (const day of tradingDays(db, period)) {
    const sold = soldLinesOf(db, day, period.outletId);
    const newIds = new Set(sold.map((line) => line.productId).filter((id) => !unitCosts.has(id)));
    for (const [id, cost] of currentUnitCosts(db, day.tenantId, newIds, recipeCosts)) unitCosts.set(id, cost);
    const lines = sold.map(({ productId, sign, times, quantity, subtotal }) => {
      const each = figureOf(quantity, QUANTITY_SCALE, sign);
      const unitCost = unitCosts.get(productId) ?? null;
      return {
        productId,
        sign,
        times,
        quantity: each.times(times),
        revenue: figureOf(subtotal, scale, sign).times(times),
        unitCost,
        cost: unitCost?.cost.mul(each, scale).times(times) ?? null,
      };
    });
    yield { day, lines };
  }
}
