import type { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '../../amounts.ts';
import { NO_QUANTITY, storedQuantity } from '../stock-items.ts';
import { effectsOf, type OptionEffect, type RecipeLine, type RecipePlan } from './recipe-plan.ts';

export interface UsedIngredient {
  ingredientId: string;
  /** For one unit of the product. */
  perUnit: Fixed;
  quantity: Fixed;
}

/**
 * What so many units of a product consume with these options: lines are replaced, then scaled, and what the options
 * add comes on top, unscaled. An option that is taken twice stands twice in `optionIds`. Whether the recipe may be
 * used is for the caller to ask.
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
  const parts = [
    ...recipe.lines.map((line) => lineWith(line, effects)),
    ...effects
      .filter((effect) => effect.kind === 'add')
      .map((effect) => ({ ingredientId: effect.ingredientId!, perUnit: storedQuantity(effect.quantity!) })),
  ];

  const totals = new Map<string, Fixed>();
  for (const { ingredientId, perUnit } of parts) {
    totals.set(ingredientId, perUnit.add(totals.get(ingredientId) ?? NO_QUANTITY));
  }
  return [...totals]
    .filter(([, perUnit]) => !perUnit.isZero())
    .map(([ingredientId, perUnit]) => ({
      ingredientId,
      perUnit,
      quantity: perUnit.mul(quantity, QUANTITY_SCALE),
    }));
}

/** Effects aim at the ingredient that the line names, also once it is replaced: a large oat latte has more oat milk. */
function lineWith(line: RecipeLine, effects: readonly OptionEffect[]): Omit<UsedIngredient, 'quantity'> {
  const aimed = effects.filter((effect) => effect.targetIngredientId === line.ingredientId);
  const replacement = aimed.findLast((effect) => effect.kind === 'replace');
  const exact = aimed
    .filter((effect) => effect.kind === 'scale')
    .reduce(
      (quantity, effect) => quantity.mulExact(storedQuantity(effect.factor!)),
      storedQuantity(replacement?.quantity ?? line.quantity),
    );
  return {
    ingredientId: replacement?.ingredientId ?? line.ingredientId,
    perUnit: exact.rescale(QUANTITY_SCALE),
  };
}
