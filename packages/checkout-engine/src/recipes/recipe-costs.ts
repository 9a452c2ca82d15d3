import { getCafeSetting } from '../cafe/pack-switch.ts';
import type { Db } from '../store/db.ts';

export interface RecipeCost {
  productId: string;
  /** The product is sold from its own stock. */
  noRecipe: boolean;
  /** One unit at today's prices of its ingredients; null when one of them has no known cost. */
  cost: { cost: string | null };
}

/** The shop keeps no recipes yet. */
function listRecipeCosts(_db: Db, _tenantId: string): RecipeCost[] {
  return [];
}

/** What a unit of each dish costs to make, by product; only a till that works as a café has any. */
export function dishCosts(db: Db, tenantId: string): Map<string, string> {
  const dishes = getCafeSetting(db, tenantId).enabled ? listRecipeCosts(db, tenantId) : [];
  const known = dishes.flatMap(({ productId, noRecipe, cost: { cost } }): [string, string][] =>
    noRecipe || cost === null ? [] : [[productId, cost]],
  );
  return new Map(known);
}
