/*
 * Works out what one unit of a drafted recipe costs and what margin that leaves. The draft first
 * goes through the same parser as a save, so a cost exists just for a draft that passes it. The
 * effects of the default options are then applied to the lines, and the resulting quantities are
 * priced from the ingredient refs. Amounts are decimal strings computed as scaled bigints, without
 * floating point.
 */
import { worthOf } from '@kavru/domain/cafe/batch-figures';
import { type AppliedEffect, ingredientsPerUnit } from '@kavru/domain/cafe/recipe-use';
import type { MarginRow } from '../../api/records/recipes.ts';
import { divideHalfUp, formatScaled, parseScaled } from '../../format/exact-numbers.ts';
import type { RecipeDraft } from './recipe-draft.ts';
import { type IngredientRefs, parseRecipeDraft } from './recipe-request.ts';

export interface CostedOption {
  optionId: string;
  isDefault: boolean;
  /** Its effects on a product that has none of its own. */
  defaults: readonly AppliedEffect[];
}

/** Of one unit with the default options. `null` for a draft that could not be saved. */
export function computeRecipeCost(
  draft: Omit<RecipeDraft, 'zeroProductStock'>,
  ingredients: IngredientRefs,
  options: readonly CostedOption[],
): MarginRow['cost'] | null {
  const recipe = parseRecipeDraft(draft, ingredients);
  if ('problem' in recipe) return null;
  const effects = options
    .filter(({ isDefault }) => isDefault)
    .flatMap(({ optionId, defaults }): readonly AppliedEffect[] => {
      // A `none` override is parsed into one effect of kind none, so this list is not empty and
      // the defaults stay out. An override with no effects leaves it empty, and the defaults
      // apply.
      const own = recipe.effects.filter((effect) => effect.optionId === optionId);
      return own.length > 0 ? own : defaults;
    });
  const used = ingredientsPerUnit(recipe.lines, effects).map(([ingredientId, perUnit]) => {
    // An ingredient without a known cost gets a null unitCost and is listed in `missing`.
    const { cost, source } = ingredients.get(ingredientId)?.cost ?? {};
    return { ingredientId, quantity: perUnit, unitCost: cost ?? null, source };
  });
  return {
    cost: worthOf(used)?.rescale(4).toString() ?? null,
    declared: used.some(({ source }) => source === 'declared'),
    missing: used.filter(({ unitCost }) => unitCost === null).map(({ ingredientId }) => ingredientId),
  };
}

export function recipeMargin(
  priceHt: string,
  cost: string | null,
): Pick<MarginRow, 'margin' | 'marginPercent'> {
  if (cost === null) return { margin: null, marginPercent: null };
  const price = parseScaled(priceHt, 2);
  // The price has 2 decimals and the cost 4, so the price is scaled up before subtracting and the
  // result rounded back to cents: 12.00 and 13.4567 give 120000 - 134567 = -14567, then -146,
  // which is -1.46. The percentage uses this rounded margin: -146000 / 1200 rounds to -122, which
  // is -12.2.
  const margin = divideHalfUp(price * 100n - parseScaled(cost, 4), 100n);
  return {
    margin: formatScaled(margin, 2),
    marginPercent: price > 0n ? formatScaled(divideHalfUp(margin * 1000n, price), 1) : null,
  };
}
