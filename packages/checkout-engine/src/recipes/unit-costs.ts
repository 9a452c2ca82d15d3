import { storedPrice } from '@kavru/domain/money';
import { COST_SCALE } from '../amounts.ts';
import type { Db } from '../store/db.ts';

/** What one unit of a product costs today, with four decimals, and where the figure comes from. */
export type UnitCost = { cost: string; source: 'average' | 'declared' } | { cost: null; source: null };

const UNKNOWN: UnitCost = { cost: null, source: null };

// The list travels as one JSON text: a statement takes only so many values. CROSS JOIN makes it lead, so that not every
// product of the shop is held against it.
const COSTS = `SELECT p.product_id AS productId, v.average_cost AS average, p.cost_basis AS declared
  FROM json_each(?) id CROSS JOIN product p ON p.product_id = id.value
    LEFT JOIN product_valuation v ON v.tenant_id = p.tenant_id AND v.product_id = p.product_id
  WHERE p.tenant_id = ?`;

/** The average of the goods received wins over the cost that somebody typed into the product's page. */
export function unitCostsFor(db: Db, tenantId: string, productIds: Iterable<string>): Map<string, UnitCost> {
  const ids = [...new Set(productIds)];
  const costs = new Map(ids.map((id) => [id, UNKNOWN]));
  const rows = db.all<{ productId: string; average: string | null; declared: string | null }>(
    COSTS,
    JSON.stringify(ids),
    tenantId,
  );
  for (const { productId, average, declared } of rows) costs.set(productId, costFrom(average, declared));
  return costs;
}

function costFrom(average: string | null, declared: string | null): UnitCost {
  if (average !== null) return { cost: storedPrice(average, COST_SCALE).toString(), source: 'average' };
  if (declared === null || declared.trim() === '') return UNKNOWN;
  const cost = storedPrice(declared, COST_SCALE);
  return cost.units > 0n ? { cost: cost.toString(), source: 'declared' } : UNKNOWN;
}
