/*
 * Checks the ingredients, quantities and option effects sent for a recipe, and turns the effects
 * into the form in which they are stored. `cleanEffects` first reads the named ingredients and the
 * holders of the effect ids, then takes the entries in order: id, option and kind, then the fields
 * of that kind, then the entry against the accepted ones of the same option. Each refusal is
 * thrown at once with the place of the entry, so a result means that all of them passed. Nothing
 * is written here.
 */
import type { JsonRecord } from '@kavru/domain/json-values';
import { wholeQuantity } from '../../amounts.ts';
import type { Db } from '../../store/db.ts';
import { RecipeInvalidError } from '../errors.ts';
import { entriesOf, idsIn, isId, positiveInput } from '../request-rules.ts';
import { idList, namedItem, type StockItem, type StockItems, stockItems } from '../stock-items.ts';
import type { EffectKind, OptionEffect } from './recipe-plan.ts';

const RECIPE_QTY_MAX = wholeQuantity(1000);
const SCALE_FACTOR_MAX = wholeQuantity(10);

export interface EffectInput {
  effectId: string;
  optionId: string;
  kind: string;
  targetIngredientId?: string | null | undefined;
  ingredientId?: string | null | undefined;
  quantity?: string | null | undefined;
  factor?: string | null | undefined;
}

export const EFFECT_FIELDS = ['targetIngredientId', 'ingredientId', 'quantity', 'factor'] as const;

/**
 * The fields a kind may carry, not those it must: a `replace` may come without a quantity. A
 * `scale` that brings a quantity is refused with `fields`.
 */
const FIELDS_OF_KIND: Record<EffectKind, readonly (typeof EFFECT_FIELDS)[number][]> = {
  add: ['ingredientId', 'quantity'],
  replace: ['targetIngredientId', 'ingredientId', 'quantity'],
  scale: ['targetIngredientId', 'factor'],
  none: [],
};

// What lines and effects have in common

type Place = { line: number } | { effect: number };

/**
 * The first test that fails gives the reason, so an archived item that also tracks lots is
 * reported as archived. An unknown id and a product that is no ingredient get the same answer.
 */
export function checkedIngredient(items: StockItems, ingredientId: unknown, place: Place): StockItem {
  const refusal = (reason: string) =>
    new RecipeInvalidError('recipe_ingredient_invalid', { ...place, ingredientId, reason });
  const item = namedItem(items, ingredientId);
  if (!item || item.flag === 'none') throw refusal('not_ingredient');
  if (item.flag === 'archived') throw refusal('archived');
  if (item.trackLots) throw refusal('lot_tracked');
  if (item.hasRecipe) throw refusal('has_recipe');
  return item;
}

export function checkedQuantity(value: unknown, place: Place): string {
  const quantity = positiveInput(value, RECIPE_QTY_MAX);
  if (!quantity) throw new RecipeInvalidError('recipe_quantity_invalid', { ...place, field: 'quantity' });
  return quantity.toString();
}

// Effects

/** Whose effects they are: a recipe's own, or the defaults of one option. */
export type EffectOwner =
  | {
      productId: string;
      /**
       * A recipe's own effects may replace or scale nothing but these.
       */
      lineIngredients: ReadonlySet<string>;
      /** The options of all groups of the product, each with whether it is active. */
      linked: ReadonlyMap<string, boolean>;
    }
  | { productId: null; optionId: string };

export function effectEntries(effects: unknown, max: number): JsonRecord[] {
  const entries = entriesOf(effects, 0, max);
  if (!entries) throw new RecipeInvalidError('recipe_effect_invalid', { reason: 'effect_count' });
  return entries;
}

/**
 * The lookup is not narrowed to a tenant or product, so an id in use elsewhere is found as well.
 */
const HOLDERS = `SELECT e.effect_id AS effectId, e.product_id AS productId, e.option_id AS optionId
  FROM json_each(?) id CROSS JOIN recipe_option_effect e ON e.effect_id = id.value`;

/** The effects as they will be stored. The first fault refuses them all. */
export function cleanEffects(
  db: Db,
  tenantId: string,
  entries: readonly JsonRecord[],
  owner: EffectOwner,
): OptionEffect[] {
  const items = stockItems(db, tenantId, idsIn(entries, 'ingredientId', 'targetIngredientId'));
  // An id may be sent again by the owner that holds it already. For the defaults of an option both
  // product ids are null, so the option has to match too.
  const foreign = db
    .all<Pick<OptionEffect, 'effectId' | 'productId' | 'optionId'>>(
      HOLDERS,
      idList(idsIn(entries, 'effectId')),
    )
    .filter(
      (held) =>
        held.productId !== owner.productId || (owner.productId === null && held.optionId !== owner.optionId),
    );
  // Accepted ids are added in the loop, so an id used twice in one request is refused the second
  // time.
  const takenIds = new Set(foreign.map((held) => held.effectId));

  const clean: OptionEffect[] = [];
  for (const [index, entry] of entries.entries()) {
    const check = { entry, index, owner, items };
    const head = checkedHead(check, takenIds);
    const siblings = clean.filter((earlier) => earlier.optionId === head.optionId);
    // `none` has to be the sole effect of its option, whichever comes first: `add` after `none` is
    // refused just like `none` after `add`.
    if (siblings.some((earlier) => earlier.kind === 'none' || head.kind === 'none')) {
      throw refusal(check, 'none_not_alone');
    }
    const effect = {
      ...head,
      productId: owner.productId,
      ...checkedFields(check, head.kind),
      sortOrder: index,
    };
    // Two `replace` effects on milk clash even if they bring in different ingredients. A `replace`
    // and a `scale` on milk differ in kind and both pass.
    if (siblings.some((earlier) => earlier.kind === effect.kind && aimOf(earlier) === aimOf(effect))) {
      throw refusal(check, 'duplicate');
    }
    takenIds.add(effect.effectId);
    clean.push(effect);
  }
  return clean;
}

interface EffectCheck {
  entry: JsonRecord;
  index: number;
  owner: EffectOwner;
  items: StockItems;
}

function refusal({ entry, index }: EffectCheck, reason: string): RecipeInvalidError {
  return new RecipeInvalidError('recipe_effect_invalid', { effect: index, optionId: entry.optionId, reason });
}

function checkedHead(
  check: EffectCheck,
  takenIds: ReadonlySet<string>,
): Pick<OptionEffect, 'effectId' | 'optionId' | 'kind'> {
  const { entry, owner } = check;
  const { effectId, kind } = entry;
  if (Object.keys(entry).length === 0) throw refusal(check, 'kind');
  if (!isId(effectId) || takenIds.has(effectId)) throw refusal(check, 'effect_id');
  const optionId = checkedOption(check);
  // The kind has to be known before its fields are looked up below. `none` is open to a recipe
  // alone, not to the defaults of an option.
  if (!isEffectKind(kind) || (kind === 'none' && owner.productId === null)) throw refusal(check, 'kind');
  // Null counts as left out, so a sender may list all four fields and fill in those that apply.
  if (EFFECT_FIELDS.some((field) => entry[field] != null && !FIELDS_OF_KIND[kind].includes(field))) {
    throw refusal(check, 'fields');
  }
  return { effectId, optionId, kind };
}

function isEffectKind(kind: unknown): kind is EffectKind {
  // `hasOwn` keeps out inherited names such as `toString`, which `in` would accept as a kind.
  return typeof kind === 'string' && Object.hasOwn(FIELDS_OF_KIND, kind);
}

function checkedOption(check: EffectCheck): string {
  const { owner } = check;
  const { optionId } = check.entry;
  if (owner.productId === null) {
    if (optionId !== owner.optionId) throw refusal(check, 'option');
    return owner.optionId;
  }
  if (typeof optionId !== 'string' || !owner.linked.has(optionId)) throw refusal(check, 'option_unlinked');
  // The map holds inactive options too, which is how a switched-off option gets a different reason
  // from one the product does not have.
  if (!owner.linked.get(optionId)) throw refusal(check, 'option_inactive');
  return optionId;
}

function checkedFields(check: EffectCheck, kind: EffectKind) {
  const { entry, items } = check;
  const place = { effect: check.index };
  const fields = FIELDS_OF_KIND[kind];
  const target = fields.includes('targetIngredientId') ? checkedTarget(check) : null;
  const ingredient = fields.includes('ingredientId')
    ? checkedIngredient(items, entry.ingredientId, place)
    : null;
  // Without a target the right side is undefined, so an `add` cannot fail here.
  if (ingredient && ingredient.productId === target?.productId) throw refusal(check, 'same_ingredient');
  // `add` needs a quantity and `replace` may leave it null. For `scale` and `none` it is null by
  // now, since `checkedHead` has refused any other value.
  const quantity = kind === 'add' || entry.quantity != null ? checkedQuantity(entry.quantity, place) : null;
  const factor = positiveInput(entry.factor, SCALE_FACTOR_MAX);
  if (kind === 'scale' && !factor) throw refusal(check, 'factor');
  return {
    targetIngredientId: target?.productId ?? null,
    targetUnit: target?.unit ?? null,
    ingredientId: ingredient?.productId ?? null,
    ingredientUnit: ingredient?.unit ?? null,
    quantity,
    factor: factor?.toString() ?? null,
  };
}

function checkedTarget(check: EffectCheck): StockItem {
  const { owner } = check;
  const id = check.entry.targetIngredientId;
  // The defaults of an option belong to no recipe and have no lines to compare with, so there the
  // target just has to be a usable ingredient.
  if (typeof id !== 'string' || id === '' || (owner.productId !== null && !owner.lineIngredients.has(id))) {
    throw refusal(check, 'target');
  }
  return checkedIngredient(check.items, id, { effect: check.index });
}

/** An option adds an ingredient once, and replaces or scales a line once. */
function aimOf(effect: OptionEffect): string | null {
  // For `replace` and `scale` this is the target; `add` has none and falls back to the ingredient
  // it brings in.
  return effect.targetIngredientId ?? effect.ingredientId;
}
