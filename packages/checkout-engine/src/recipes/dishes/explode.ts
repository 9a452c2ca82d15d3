import type { Fixed } from '@kavru/decimal/fixed';
import { ingredientsPerUnit } from '@kavru/domain/cafe/recipe-use';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { storedQuantity } from '../stock-items.ts';
import { effectsOf, type RecipePlan } from './recipe-plan.ts';

export interface UsedIngredient {
  ingredientId: string;
  /** For one unit of the product. */
  perUnit: Fixed;
  quantity: Fixed;
}

/**
 * What so many units of a product consume with these options. An option that is taken twice stands twice in
 * `optionIds`. Whether the recipe may be used is for the caller to ask.
 */
export function explode(
  plan: RecipePlan,
  productId: string,
  optionIds: readonly string[],
  quantity: Fixed,
): UsedIngredient[] {
  const recipe = plan.recipes.get(productId);
  if (!recipe) return [];
  const effects = optionIds.flatMap((optionId) => effectsOf(plan, recipe, optionId));
  return ingredientsPerUnit(recipe.lines, effects, storedQuantity).map(([ingredientId, perUnit]) => ({
    ingredientId,
    perUnit,
    quantity: perUnit.mul(quantity, QUANTITY_SCALE),
  }));
}
