import type { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { COST_SCALE } from '@kavru/domain/scales';
import { unitCostsFor } from '../recipes/unit-costs.ts';
import type { Db } from '../store/db.ts';

export type CostSource = 'average' | 'recipe' | 'declared';

export interface CurrentCost {
  cost: Fixed;
  source: CostSource;
}

/** What a unit of a dish costs to make, by product. */
export type RecipeCosts = ReadonlyMap<string, string>;

/**
 * What the products cost today; null where nobody knows. What a dish costs by its recipe stands behind the average of
 * goods received, and before a declared cost.
 */
export function currentUnitCosts(
  db: Db,
  tenantId: string,
  productIds: Iterable<string>,
  recipeCosts: RecipeCosts,
): Map<string, CurrentCost | null> {
  const costs = new Map<string, CurrentCost | null>();
  const entry = (cost: string, source: CostSource) => ({ cost: storedAmount(cost, COST_SCALE), source });
  for (const [productId, { cost, source }] of unitCostsFor(db, tenantId, productIds)) {
    const recipeCost = recipeCosts.get(productId);
    if (source === 'average') costs.set(productId, entry(cost, 'average'));
    else if (recipeCost !== undefined) costs.set(productId, entry(recipeCost, 'recipe'));
    else costs.set(productId, cost === null ? null : entry(cost, 'declared'));
  }
  return costs;
}
