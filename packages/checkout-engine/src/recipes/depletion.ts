import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import { soldOutProducts } from '../cafe-menu/sold-out.ts';
import type { ProductUnit } from '../catalogue/product-record.ts';
import type { Db } from '../store/db.ts';
import { effectsOf, loadRecipePlan, optionsOf, type Recipe, type RecipePlan } from './dishes/recipe-plan.ts';
import { soldOutOptions } from './sold-out-options.ts';
import { byFrenchName, currentIngredients, isKeptFromSale, readOnHand } from './stock-items.ts';

/** An ingredient that has run out, with what is still on sale and needs it. Marking those is left to a person. */
interface DepletedIngredient {
  ingredientId: string;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  onHand: string;
  products: { productId: string; nameFr: string }[];
  options: { optionId: string; groupId: string; nameFr: string }[];
}

export interface Depletion {
  items: DepletedIngredient[];
  /** The products whose recipe cannot be used as it stands. */
  needsReview: string[];
}

const ACTIVE_RECIPES = 'SELECT product_id FROM recipe WHERE tenant_id = ? AND active = 1';

function dishIds(db: Db, tenantId: string): string[] {
  return db.all<{ product_id: string }>(ACTIVE_RECIPES, tenantId).map((row) => row.product_id);
}

export function depletion(db: Db, tenantId: string, outletId: string, businessDate: string): Depletion {
  assertCafeEnabled(db, tenantId);
  const productIds = dishIds(db, tenantId);
  const plan = loadRecipePlan(db, tenantId, productIds);
  const recipes = [...plan.recipes.values()];
  const needsReview = recipes.filter((recipe) => !recipe.usable).map((recipe) => recipe.productId);

  const onHand = readOnHand(db, tenantId, outletId, plan.ingredients.keys());
  const depleted = new Map<string, DepletedIngredient>();
  for (const { productId: ingredientId, nameFr, nameAr, unit, flag } of plan.ingredients.values()) {
    if (flag !== 'ingredient' || onHand(ingredientId).units > 0n) continue;
    const stock = onHand(ingredientId).toString();
    depleted.set(ingredientId, {
      ingredientId,
      nameFr,
      nameAr,
      unit,
      onHand: stock,
      products: [],
      options: [],
    });
  }
  if (depleted.size === 0) return { items: [], needsReview };

  const markedProducts = soldOutProducts(db, tenantId, businessDate);
  const optionIds = [...plan.offered.values()].flat().map((option) => option.optionId);
  const markedOptions = soldOutOptions(db, tenantId, optionIds, businessDate);
  for (const recipe of recipes) {
    if (recipe.usable && !markedProducts.has(recipe.productId))
      listNeeds(plan, recipe, markedOptions, depleted);
  }

  const items = [...depleted.values()].filter((item) => item.products.length + item.options.length > 0);
  for (const { products } of items) products.sort(byFrenchName((product) => product.productId));
  return { items: items.sort(byFrenchName((item) => item.ingredientId)), needsReview };
}

/** A product needs its lines, even where an option could replace one; an option needs what it brings in. */
function listNeeds(
  plan: RecipePlan,
  recipe: Recipe,
  markedOptions: ReadonlySet<string>,
  depleted: ReadonlyMap<string, DepletedIngredient>,
): void {
  const { productId } = recipe;
  const product = { productId, nameFr: plan.products.get(productId)?.nameFr ?? '' };
  for (const line of recipe.lines) depleted.get(line.ingredientId)?.products.push(product);

  for (const { optionId, groupId, nameFr } of optionsOf(plan, productId)) {
    if (markedOptions.has(optionId)) continue;
    for (const { ingredientId } of effectsOf(plan, recipe, optionId)) {
      const options = ingredientId === null ? undefined : depleted.get(ingredientId)?.options;
      if (options?.every((listed) => listed.optionId !== optionId))
        options.push({ optionId, groupId, nameFr });
    }
  }
}

/** What the menu at the counter shows of the store room. */
export interface CafeMenuRecipeState {
  soldOutOptionIds: Set<string>;
  /** The ingredients that are not sold, and get no tile. */
  ingredientIds: string[];
  /** The products that are made to order, and so have no stock of their own. */
  dishIds: string[];
  depletion: DepletedIngredient[];
  needsReview: string[];
}

export function cafeMenuRecipeState(
  db: Db,
  tenantId: string,
  outletId: string,
  businessDate: string,
  optionIds: Iterable<string>,
): CafeMenuRecipeState {
  const { items, needsReview } = depletion(db, tenantId, outletId, businessDate);
  return {
    soldOutOptionIds: soldOutOptions(db, tenantId, optionIds, businessDate),
    ingredientIds: currentIngredients(db, tenantId)
      .filter(isKeptFromSale)
      .map((item) => item.productId),
    dishIds: dishIds(db, tenantId),
    depletion: items,
    needsReview,
  };
}
