/*
 * Turns the input of a recipe save into lines and effects that can be stored, or throws a
 * RecipeInvalidError at the first fault. The product is checked first, then the number of entries,
 * then the lines, and the effects last, because they are judged against the ingredients of the
 * cleaned lines and the options linked to the product. The statements here only read; storing the
 * result is left to the caller.
 */
import { RECIPE_EFFECTS_MAX, RECIPE_LINES_MAX } from '@kavru/domain/input-limits';
import type { JsonRecord } from '@kavru/domain/json-values';
import type { Db } from '../../store/db.ts';
import { RecipeInvalidError } from '../errors.ts';
import { entriesOf, idsIn, isId } from '../request-rules.ts';
import { idList, stockItem, stockItems } from '../stock-items.ts';
import {
  checkedIngredient,
  checkedQuantity,
  cleanEffects,
  type EffectInput,
  effectEntries,
} from './effect-rules.ts';
import type { Recipe, RecipeLine } from './recipe-plan.ts';

export interface RecipeInput {
  productId: string;
  /**
   * The unit is left out because cleanLines takes it from the ingredient as it stands at the save.
   */
  lines: readonly Omit<RecipeLine, 'unit'>[];
  effects: readonly EffectInput[];
}

export function recipeProductRefusal(productId: string, reason: string): RecipeInvalidError {
  return new RecipeInvalidError('recipe_product_invalid', { productId, reason });
}

// Whether the group is active does not matter to a save.
const LINKED_OPTIONS = `SELECT o.option_id AS optionId, o.active
  FROM product_modifier_group l JOIN modifier_option o ON o.group_id = l.group_id
  WHERE l.product_id = ? AND l.tenant_id = ?`;

/** Lines and effects as they will be stored. The first fault refuses the recipe. */
export function validateRecipe(
  db: Db,
  tenantId: string,
  input: RecipeInput,
): Pick<Recipe, 'lines' | 'effects'> {
  const { productId } = input;
  validateRecipeProduct(db, tenantId, productId);
  const lineEntries = entriesOf(input.lines, 1, RECIPE_LINES_MAX);
  if (!lineEntries) throw new RecipeInvalidError('recipe_ingredient_invalid', { reason: 'line_count' });
  const entries = effectEntries(input.effects, RECIPE_EFFECTS_MAX);

  const lines = cleanLines(db, tenantId, productId, lineEntries);
  // Inactive options stay in the map with false, so a switched-off option can be told from one
  // that is not linked to the product at all.
  const options = db.all<{ optionId: string; active: number }>(LINKED_OPTIONS, productId, tenantId);
  const effects = cleanEffects(db, tenantId, entries, {
    productId,
    lineIngredients: new Set(lines.map((line) => line.ingredientId)),
    linked: new Map(options.map((option) => [option.optionId, option.active === 1])),
  });
  return { lines, effects };
}

/**
 * The active, piece and lot conditions are the same ones that isUsable asks at every reading of a
 * plan. Loosening them here alone would let a recipe be saved that counts as unusable at once.
 */
function validateRecipeProduct(db: Db, tenantId: string, productId: string): void {
  const product = stockItem(db, tenantId, productId);
  if (!product) throw recipeProductRefusal(productId, 'unknown');
  if (!product.active) throw recipeProductRefusal(productId, 'inactive');
  if (product.unit !== 'piece') throw recipeProductRefusal(productId, 'not_piece');
  if (product.trackLots) throw recipeProductRefusal(productId, 'lot_tracked');
  if (product.flag === 'ingredient') throw recipeProductRefusal(productId, 'ingredient');
}

/**
 * The product's own line ids are left out, so saving a recipe again may keep them. An id that
 * another product holds is found whatever its tenant.
 */
const LINES_OF_OTHERS = `SELECT l.recipe_line_id AS id
  FROM json_each(?) id CROSS JOIN recipe_line l ON l.recipe_line_id = id.value WHERE l.product_id <> ?`;

function cleanLines(
  db: Db,
  tenantId: string,
  productId: string,
  entries: readonly JsonRecord[],
): RecipeLine[] {
  const items = stockItems(db, tenantId, idsIn(entries, 'ingredientId'));
  const foreign = db.all<{ id: string }>(LINES_OF_OTHERS, idList(idsIn(entries, 'recipeLineId')), productId);
  const takenIds = new Set(foreign.map((row) => row.id));

  const lines: RecipeLine[] = [];
  for (const [line, entry] of entries.entries()) {
    const { recipeLineId } = entry;
    if (!isId(recipeLineId) || takenIds.has(recipeLineId)) {
      throw new RecipeInvalidError('recipe_ingredient_invalid', { line, reason: 'line_id' });
    }
    const { productId: ingredientId, unit } = checkedIngredient(items, entry.ingredientId, { line });
    // An effect names its target line by ingredient alone, so two lines of milk would leave it
    // open which one is scaled or replaced.
    if (lines.some((earlier) => earlier.ingredientId === ingredientId)) {
      throw new RecipeInvalidError('recipe_ingredient_invalid', { line, ingredientId, reason: 'duplicate' });
    }
    lines.push({ recipeLineId, ingredientId, quantity: checkedQuantity(entry.quantity, { line }), unit });
    // Adding the accepted id makes a second line with the same id in this request fail like one
    // taken by another product.
    takenIds.add(recipeLineId);
  }
  return lines;
}
