import { groupBy } from '@kavru/domain/group-by';
import { storedAmount } from '@kavru/domain/money';
import type { ProductUnit } from '../../catalogue/product-record.ts';
import type { Db } from '../../store/db.ts';
import { fitsUnit, idList, type StockItems, stockItems } from '../stock-items.ts';
import { VALUE_SCALE } from '../unit-costs.ts';

/** What one unit of a product consumes. Its units are those that the ingredients had when it was saved. */
export interface Recipe {
  productId: string;
  version: number;
  active: boolean;
  /** Worked out at every reading, so that mending an ingredient mends its recipes. */
  usable: boolean;
  lines: RecipeLine[];
  effects: OptionEffect[];
}

export interface RecipeLine {
  recipeLineId: string;
  ingredientId: string;
  quantity: string;
  unit: ProductUnit;
}

/** "none" says that the option changes nothing in this recipe, whatever its defaults. */
export type EffectKind = 'add' | 'replace' | 'scale' | 'none';

/** What choosing an option does to a recipe. */
export interface OptionEffect {
  effectId: string;
  optionId: string;
  /** Null for a default of the option, which holds in every recipe that says nothing itself. */
  productId: string | null;
  kind: EffectKind;
  /** The line that is replaced or scaled, by its ingredient. */
  targetIngredientId: string | null;
  targetUnit: ProductUnit | null;
  /** What is added, or put in the target's place. */
  ingredientId: string | null;
  ingredientUnit: ProductUnit | null;
  /** A replacement without one keeps the line's. */
  quantity: string | null;
  factor: string | null;
  sortOrder: number;
}

/** An option that a guest can choose today: active, in an active group of the product. */
export interface OfferedOption {
  optionId: string;
  groupId: string;
  maxChoices: number;
  isDefault: boolean;
  priceDelta: string;
  nameFr: string;
  nameAr: string | null;
}

/** All that is needed to work with the recipes of some products, read in a handful of statements and never kept. */
export interface RecipePlan {
  recipes: ReadonlyMap<string, Recipe>;
  /** By option. */
  defaults: ReadonlyMap<string, OptionEffect[]>;
  /** By product, in the order of the menu. */
  offered: ReadonlyMap<string, OfferedOption[]>;
  /** Those that were asked for. */
  products: StockItems;
  /** All that a line or an effect names. */
  ingredients: StockItems;
}

export interface PlanOptions {
  /** Removed recipes too. */
  includeInactive?: boolean;
  /** The options of lines that are consumed: they may have left the menu since they were ordered. */
  optionIds?: readonly string[];
}

type OfProduct<Row> = Row & { productId: string };

const RECIPES = `SELECT r.product_id AS productId, r.version, r.active
  FROM json_each(?) id CROSS JOIN recipe r ON r.product_id = id.value WHERE r.tenant_id = ?`;

const LINES = `SELECT l.product_id AS productId, l.recipe_line_id AS recipeLineId, l.ingredient_id AS ingredientId,
    l.quantity, l.unit
  FROM json_each(?) id CROSS JOIN recipe_line l ON l.product_id = id.value
  WHERE l.tenant_id = ? ORDER BY l.sort_order, l.recipe_line_id`;

const effectsWhere = (condition: string) => `SELECT e.effect_id AS effectId, e.option_id AS optionId,
    e.product_id AS productId, e.kind, e.target_ingredient_id AS targetIngredientId, e.target_unit AS targetUnit,
    e.ingredient_id AS ingredientId, e.ingredient_unit AS ingredientUnit, e.quantity, e.factor,
    e.sort_order AS sortOrder
  FROM json_each(?) id CROSS JOIN recipe_option_effect e ON ${condition}
  WHERE e.tenant_id = ? ORDER BY e.sort_order, e.effect_id`;
const PRODUCT_EFFECTS = effectsWhere('e.product_id = id.value');
const DEFAULT_EFFECTS = effectsWhere('e.option_id = id.value AND e.product_id IS NULL');

const OFFERED = `SELECT l.product_id AS productId, o.option_id AS optionId, g.group_id AS groupId,
    g.max_choices AS maxChoices, o.is_default AS isDefault, o.price_delta AS priceDelta, o.name_fr AS nameFr,
    o.name_ar AS nameAr
  FROM json_each(?) id CROSS JOIN product_modifier_group l ON l.product_id = id.value
    CROSS JOIN modifier_group g ON g.group_id = l.group_id AND g.tenant_id = l.tenant_id AND g.active = 1
    CROSS JOIN modifier_option o ON o.group_id = g.group_id AND o.active = 1
  WHERE l.tenant_id = ? ORDER BY l.sort_order, l.rowid, o.sort_order, o.rowid`;

export function loadRecipePlan(
  db: Db,
  tenantId: string,
  productIds: readonly string[],
  { includeInactive = false, optionIds = [] }: PlanOptions = {},
): RecipePlan {
  const products = stockItems(db, tenantId, productIds);
  const offered = offeredOptions(db, tenantId, productIds);
  const stored = storedRecipes(db, tenantId, productIds, includeInactive);

  const onMenu = new Set([...offered.values()].flat().map((option) => option.optionId));
  const allDefaults = optionDefaults(db, tenantId, [...onMenu, ...optionIds]);
  const ingredients = stockItems(db, tenantId, [
    ...stored.flatMap((recipe) => recipe.lines.map((line) => line.ingredientId)),
    ...[...stored.flatMap((recipe) => recipe.effects), ...allDefaults].flatMap(ingredientsOf),
  ]);
  // Nobody would be asked to mend the default of an option that has left the menu, so it is dropped and spoils nothing.
  const defaults = groupBy(
    allDefaults.filter((effect) => onMenu.has(effect.optionId) || effectFits(effect, ingredients)),
    (effect) => effect.optionId,
  );

  const plan = { defaults, offered, products, ingredients };
  const recipes = new Map(
    stored.map((recipe) => [recipe.productId, { ...recipe, usable: isUsable(recipe, plan) }]),
  );
  return { ...plan, recipes };
}

type StoredRecipe = Omit<Recipe, 'usable'>;

function storedRecipes(
  db: Db,
  tenantId: string,
  productIds: readonly string[],
  includeInactive: boolean,
): StoredRecipe[] {
  const heads = db
    .all<OfProduct<{ version: number; active: number }>>(RECIPES, idList(productIds), tenantId)
    .filter((head) => includeInactive || head.active === 1);
  if (heads.length === 0) return [];
  const ids = idList(heads.map((head) => head.productId));
  const lines = groupBy(
    db.all<OfProduct<RecipeLine>>(LINES, ids, tenantId),
    (line) => line.productId,
    ({ productId: _, ...line }) => line,
  );
  const effects = groupBy(
    db.all<OfProduct<OptionEffect>>(PRODUCT_EFFECTS, ids, tenantId),
    (effect) => effect.productId,
  );
  return heads.map(({ productId, version, active }) => ({
    productId,
    version,
    active: active === 1,
    lines: lines.get(productId) ?? [],
    effects: effects.get(productId) ?? [],
  }));
}

function offeredOptions(
  db: Db,
  tenantId: string,
  productIds: readonly string[],
): Map<string, OfferedOption[]> {
  type Row = OfProduct<Omit<OfferedOption, 'isDefault'>> & { isDefault: number };
  return groupBy(
    db.all<Row>(OFFERED, idList(productIds), tenantId),
    (row) => row.productId,
    ({ productId: _, ...row }) => ({
      ...row,
      isDefault: row.isDefault === 1,
      priceDelta: storedAmount(row.priceDelta, VALUE_SCALE).toString(),
    }),
  );
}

export function optionDefaults(db: Db, tenantId: string, optionIds: readonly string[]): OptionEffect[] {
  return db.all<OptionEffect>(DEFAULT_EFFECTS, idList(optionIds), tenantId);
}

function ingredientsOf({ ingredientId, targetIngredientId }: OptionEffect): string[] {
  return [ingredientId, targetIngredientId].filter((id) => id !== null);
}

function effectFits(effect: OptionEffect, ingredients: StockItems): boolean {
  const fits = (id: string | null, unit: string | null) => id === null || fitsUnit(ingredients.get(id), unit);
  return (
    fits(effect.ingredientId, effect.ingredientUnit) && fits(effect.targetIngredientId, effect.targetUnit)
  );
}

function isUsable(recipe: StoredRecipe, plan: Omit<RecipePlan, 'recipes'>): boolean {
  const product = plan.products.get(recipe.productId);
  if (!product?.active || product.unit !== 'piece' || product.trackLots) return false;
  const inForce = optionsOf(plan, recipe.productId).flatMap(({ optionId }) =>
    effectsOf(plan, recipe, optionId),
  );
  return (
    recipe.lines.every((line) => fitsUnit(plan.ingredients.get(line.ingredientId), line.unit)) &&
    [...recipe.effects, ...inForce].every((effect) => effectFits(effect, plan.ingredients))
  );
}

// Asking a plan

/** Null for a product that is sold from its own stock: it has no recipe, or one that needs review. */
export function usableRecipe(plan: RecipePlan, productId: string): Recipe | null {
  const recipe = plan.recipes.get(productId);
  return recipe?.active && recipe.usable ? recipe : null;
}

export function optionsOf(plan: Pick<RecipePlan, 'offered'>, productId: string): OfferedOption[] {
  return plan.offered.get(productId) ?? [];
}

/** How the product comes when the guest asks for nothing. */
export function defaultOptions(plan: RecipePlan, productId: string): OfferedOption[] {
  return optionsOf(plan, productId).filter((option) => option.isDefault);
}

/** One effect of the recipe's own switches off all defaults of that option. */
export function effectsOf(
  plan: Pick<RecipePlan, 'defaults'>,
  recipe: Pick<Recipe, 'lines' | 'effects'>,
  optionId: string,
): OptionEffect[] {
  const own = recipe.effects.filter((effect) => effect.optionId === optionId);
  if (own.length > 0) return own.filter((effect) => effect.kind !== 'none');
  return (plan.defaults.get(optionId) ?? []).filter(
    (effect) =>
      effect.kind === 'add' || recipe.lines.some((line) => line.ingredientId === effect.targetIngredientId),
  );
}
