import { isWholeNumber } from '@kavru/domain/json-values';
import { readFields, type Sent, type SentFields, type Unread } from '../http/declared-fields.ts';
import { badField, integer, isPresent, optional, requiredFlag, whenSent } from '../http/fields.ts';
import {
  decimal,
  listOf,
  nullableDecimal,
  nullableText,
  object,
  objectOf,
  requestId,
  text,
} from './strict-fields.ts';

// Ingredients

const PACK = { packId: text, labelFr: text, labelAr: nullableText, factor: decimal };

export const packList = listOf(objectOf({ ...PACK, active: whenSent(requiredFlag) }));

const NEW_INGREDIENT = {
  requestId,
  nameFr: text,
  nameAr: nullableText,
  unit: text,
  pack: optional(objectOf(PACK)),
  opening: optional(objectOf({ quantity: decimal, unitCost: nullableDecimal })),
  declaredCost: nullableDecimal,
};

export type NewIngredientBody = SentFields<typeof NEW_INGREDIENT>;

export function readNewIngredient(body: Unread<NewIngredientBody>) {
  if (isPresent(body.pack)) object(body.pack, 'pack');
  if (isPresent(body.opening)) object(body.opening, 'opening');
  return readFields(NEW_INGREDIENT, body);
}

// Recipes

export const effectList = whenSent(
  listOf(
    objectOf({
      effectId: text,
      optionId: text,
      kind: text,
      targetIngredientId: optional(text),
      ingredientId: optional(text),
      quantity: optional(decimal),
      factor: optional(decimal),
    }),
  ),
);

const RECIPE_CHANGE = { requestId, baseVersion: recipeVersion };
const RECIPE = {
  lines: listOf(objectOf({ recipeLineId: text, ingredientId: text, quantity: decimal })),
  effects: effectList,
  zeroProductStock: whenSent(requiredFlag),
};

export type RecipeRemovalBody = SentFields<typeof RECIPE_CHANGE> & { remove: true };
export type RecipeBody = SentFields<typeof RECIPE_CHANGE & typeof RECIPE>;

/** `recipe` is null when it is to be removed. */
export function readRecipeChange(body: Unread<RecipeBody | RecipeRemovalBody>) {
  const change = readFields(RECIPE_CHANGE, body);
  if (body.remove !== undefined) {
    if (body.remove !== true) throw badField('remove must be true');
    return { change, recipe: null };
  }
  const recipe = readFields(RECIPE, body);
  return { change, recipe: { ...recipe, effects: recipe.effects ?? [] } };
}

function recipeVersion(value: Sent<number>): number {
  if (isWholeNumber(value, 0, Number.MAX_SAFE_INTEGER)) return value;
  throw badField("baseVersion must be the recipe's version (0 for a new recipe)");
}

// Preparations

export const FORMULA_REMOVAL = { baseVersion: integer, requestId };
export const FORMULA = {
  baseVersion: integer,
  shelfLifeDays: optional(integer),
  requestId,
  yieldQuantity: decimal,
  lines: listOf(objectOf({ ingredientId: text, quantity: decimal })),
};

export type FormulaRemovalBody = SentFields<typeof FORMULA_REMOVAL> & { remove: true };
export type FormulaBody = SentFields<typeof FORMULA>;
