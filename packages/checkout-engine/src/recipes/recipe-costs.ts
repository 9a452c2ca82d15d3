import type { Db } from '../store/db.ts';

export interface RecipeCost {
  productId: string;
  /** The product is sold from its own stock. */
  noRecipe: boolean;
  /** One unit at today's prices of its ingredients; null when one of them has no known cost. */
  cost: { cost: string | null };
}

/** The shop keeps no recipes yet. */
export function listRecipeCosts(_db: Db, _tenantId: string): RecipeCost[] {
  return [];
}
