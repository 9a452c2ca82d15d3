import type { Fixed } from '@kavru/decimal/fixed';
import type { Db } from '../store/db.ts';

// What is made in the kitchen takes its ingredients out of stock instead of itself. The shop keeps no recipes yet, so
// every product is sold from its own stock and comes back to it.

export interface Recipe {
  recipeId: string;
  version: number;
}

/** The recipes of everything that one sale sells, with the costs of their ingredients. */
export interface SaleRecipePlan {
  recipes: ReadonlyMap<string, Recipe>;
}

export function loadSaleRecipePlan(
  _db: Db,
  _tenantId: string,
  _productIds: readonly string[],
  _optionIds: readonly string[],
): SaleRecipePlan {
  return { recipes: new Map() };
}

/** Null for a product that is sold from its own stock. */
export function usableRecipe(plan: SaleRecipePlan, productId: string): Recipe | null {
  return plan.recipes.get(productId) ?? null;
}

export interface RecipeConsumption {
  plan: SaleRecipePlan;
  recipe: Recipe;
  tenantId: string;
  outletId: string;
  saleId: string;
  lineId: string;
  optionIds: readonly string[];
  quantity: Fixed;
  businessDate: string;
  at: string;
}

/** Only inside the sale's transaction. */
export function writeRecipeConsumptionInTx(_db: Db, { recipe }: RecipeConsumption): void {
  throw new Error(`recipe ${recipe.recipeId} cannot be consumed: recipes are not kept yet`);
}

/** What a sale line consumed, as far as its return has to know. */
export interface SaleLineRecipe {
  saleId: string;
  productId: string;
  quantity: string;
}

/** Null when the line took its product out of stock. */
export function getSaleLineRecipe(_db: Db, _lineId: string): SaleLineRecipe | null {
  return null;
}

export interface RestoredIngredient {
  ingredientId: string;
  quantity: string;
  unitCost: string | null;
}

export interface ReturnedRecipe {
  tenantId: string;
  outletId: string;
  saleId: string;
  recipeLine: SaleLineRecipe;
  returnLineId: string;
  originalLineId: string;
  quantity: Fixed;
  at: string;
}

/** Only inside the return's transaction. */
export function restoreRecipeForReturnLine(_db: Db, line: ReturnedRecipe): RestoredIngredient[] {
  throw new Error(`sale line ${line.originalLineId} cannot give ingredients back: recipes are not kept yet`);
}
