/*
 * Puts together what is shown of one product's recipe: lines, costs, margin, stock and the effect
 * of each option, or a starting point when there is no recipe yet. Both readers work from one
 * loaded plan and the product's pricing. The full view also reads unit costs and takes the default
 * options as the baseline that every other selection is compared with. Figures are worked out at
 * each call, so they follow current costs and prices.
 */
import { assertCafeEnabled } from '../../cafe/pack-switch.ts';
import { getStockOnHand } from '../../stock/on-hand.ts';
import type { Db } from '../../store/db.ts';
import { costIn, type UnitCost, unitCostsFor } from '../unit-costs.ts';
import {
  costProduct,
  deltasOf,
  type Margin,
  marginOf,
  NO_DELTAS,
  type OptionDeltas,
  priceHtOf,
  pricingFor,
  selectionWith,
} from './margins.ts';
import {
  defaultOptions,
  loadRecipePlan,
  type OfferedOption,
  type OptionEffect,
  optionsOf,
  type RecipeLine,
  type RecipePlan,
} from './recipe-plan.ts';

export interface RecipeView extends Margin {
  productId: string;
  version: number;
  active: boolean;
  /**
   * When true, the cost, the margin and the deltas of all options are null, since costProduct
   * gives no cost for an unusable recipe.
   */
  needsReview: boolean;
  /** The product's own stock, which its sales leave alone. */
  onHand: string;
  lines: (RecipeLine & { nameFr: string; nameAr: string | null; cost: UnitCost })[];
  /** Also those of options that have left the menu, which a save refuses. */
  effects: OptionEffect[];
  /**
   * Deltas compare the default selection with the one where this option is chosen. A default
   * option in a group of several choices leaves the selection as it was, so its deltas are zero if
   * the cost is known.
   */
  options: RecipeOptionView[];
}

interface RecipeOptionView extends Omit<OfferedOption, 'maxChoices'>, OptionDeltas {
  effects: OptionEffect[];
  /** The effects are the option's defaults. */
  inherited: boolean;
}

/** Where a new recipe starts from. */
export interface RecipeDraft {
  recipe: null;
  productId: string;
  options: RecipeOptionView[];
  priceHt: string;
  onHand: string;
}

/** A removed recipe too. Null when the product never had one. */
export function getRecipe(db: Db, tenantId: string, outletId: string, productId: string): RecipeView | null {
  assertCafeEnabled(db, tenantId);
  const plan = loadRecipePlan(db, tenantId, [productId], { includeInactive: true });
  const recipe = plan.recipes.get(productId);
  const [pricing] = pricingFor(db, tenantId, [productId]);
  if (!recipe || !pricing) return null;

  // The plan's ingredients include those named by effects and by option defaults, so these costs
  // cover the other selections as well as the recipe's lines.
  const costs = unitCostsFor(db, tenantId, plan.ingredients.keys());
  // costProduct asks whether the recipe is usable, not whether it is active, so a removed recipe
  // can still show its cost.
  const usual = costProduct(plan, costs, pricing, defaultOptions(plan, productId));
  const offered = optionsOf(plan, productId);
  return {
    productId,
    version: recipe.version,
    active: recipe.active,
    needsReview: !recipe.usable,
    onHand: getStockOnHand(db, tenantId, outletId, productId),
    lines: recipe.lines.map((line) => {
      // An ingredient that is not found gets an empty name, so the recipe can still be opened.
      const { nameFr = '', nameAr = null } = plan.ingredients.get(line.ingredientId) ?? {};
      return { ...line, nameFr, nameAr, cost: costIn(costs, line.ingredientId) };
    }),
    effects: recipe.effects,
    options: offered.map((option) => ({
      ...optionView(plan, option, recipe.effects),
      ...deltasOf(usual, costProduct(plan, costs, pricing, selectionWith(offered, option))),
    })),
    ...marginOf(usual),
  };
}

/** Null for what is no product of the tenant. */
export function getRecipeDraft(
  db: Db,
  tenantId: string,
  outletId: string,
  productId: string,
): RecipeDraft | null {
  assertCafeEnabled(db, tenantId);
  const [pricing] = pricingFor(db, tenantId, [productId]);
  if (!pricing) return null;
  // Without includeInactive a removed recipe is not loaded. The options below are given no recipe
  // effects, so they show their defaults.
  const plan = loadRecipePlan(db, tenantId, [productId]);
  return {
    recipe: null,
    productId,
    options: optionsOf(plan, productId).map((option) => optionView(plan, option, [])),
    priceHt: priceHtOf(pricing, defaultOptions(plan, productId)).toString(),
    onHand: getStockOnHand(db, tenantId, outletId, productId),
  };
}

function optionView(
  plan: RecipePlan,
  { maxChoices: _, ...option }: OfferedOption,
  recipeEffects: readonly OptionEffect[],
): RecipeOptionView {
  // A "none" effect counts as the recipe's own here and stays visible, whereas effectsOf drops it
  // when the recipe is worked out. Defaults are shown whole too, even those whose target is not in
  // the recipe.
  const own = recipeEffects.filter((effect) => effect.optionId === option.optionId);
  const effects = own.length > 0 ? own : (plan.defaults.get(option.optionId) ?? []);
  // NO_DELTAS only fills the fields; getRecipe spreads the real deltas after this result, and that
  // order must stay.
  return { ...option, effects, inherited: own.length === 0 && effects.length > 0, ...NO_DELTAS };
}
