import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount, storedPrice } from '@kavru/domain/money';
import { COST_SCALE, QUANTITY_SCALE } from '../amounts.ts';
import { type UnitCost, unitCostsFor } from '../recipes/unit-costs.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';

/** What a period earned on its goods, at what they cost today. */
export interface PeriodMargin {
  /** Without tax, less what came back. */
  salesHt: string;
  /** Cost of the goods sold. */
  cogs: string;
  grossMargin: string;
  /** Lines that count in full as margin because nobody knows what the goods cost. */
  costUnknownLines: number;
}

export interface MarginPeriod {
  tenantId: string;
  /** Business dates, both included. */
  from: string;
  to: string;
  outletId?: string | null | undefined;
}

interface SoldLine {
  productId: string;
  quantity: string;
  subtotal: string;
  sign: 1 | -1;
}

const LINES = `SELECT l.product_id AS productId, l.quantity, l.line_subtotal AS subtotal, 1 AS sign
  FROM sale s JOIN sale_line l ON l.sale_id = s.sale_id
  WHERE s.tenant_id = @tenantId AND s.business_date BETWEEN @from AND @to
    AND (@outletId IS NULL OR s.outlet_id = @outletId)
  UNION ALL
  SELECT l.product_id, l.quantity, l.line_subtotal, -1
  FROM "return" r JOIN return_line l ON l.return_id = r.return_id
  WHERE r.tenant_id = @tenantId AND r.business_date BETWEEN @from AND @to
    AND (@outletId IS NULL OR r.outlet_id = @outletId)`;

/** `recipeCosts` holds what a unit of a dish costs to make, by product. */
export function periodGrossMargin(
  db: Db,
  { tenantId, from, to, outletId = null }: MarginPeriod,
  recipeCosts: ReadonlyMap<string, string> = new Map(),
): PeriodMargin {
  const scale = moneyScaleIn(db, tenantId);
  const lines = db.all<SoldLine>(LINES, { tenantId, from, to, outletId });
  const unitCosts = unitCostsFor(
    db,
    tenantId,
    lines.map((line) => line.productId),
  );
  let sales = Fixed.zero(scale);
  let cogs = Fixed.zero(scale);
  let costUnknownLines = 0;
  for (const { productId, quantity, subtotal, sign } of lines) {
    const signed = (amount: Fixed): Fixed => (sign === 1 ? amount : amount.neg());
    sales = sales.add(signed(storedAmount(subtotal, scale)));
    const cost = costOf(unitCosts.get(productId), recipeCosts.get(productId));
    if (cost === null) costUnknownLines += 1;
    else cogs = cogs.add(signed(Fixed.fromString(quantity, QUANTITY_SCALE).mul(cost, scale)));
  }
  return {
    salesHt: sales.toString(),
    cogs: cogs.toString(),
    grossMargin: sales.sub(cogs).toString(),
    costUnknownLines,
  };
}

/** What a dish costs by its recipe stands behind the average of goods received, and before a declared cost. */
function costOf(unitCost: UnitCost | undefined, recipeCost: string | undefined): Fixed | null {
  const cost = unitCost?.source === 'average' ? unitCost.cost : (recipeCost ?? unitCost?.cost ?? null);
  return cost === null ? null : storedPrice(cost, COST_SCALE);
}
