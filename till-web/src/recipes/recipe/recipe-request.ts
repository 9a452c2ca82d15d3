/*
 * Turns the typed text of a recipe draft, or of an option's default effects, into the content of a
 * request. Both entry points end in the same effect parser and differ in what an effect may aim
 * at: the recipe's own lines, or any known ingredient. Parsing stops at the first problem and
 * returns it in place of the content, so callers test for `problem` before using the result.
 * Nothing is sent or changed here, which lets the cost display run the same checks on an
 * unfinished draft.
 */
import { OPTION_EFFECTS_MAX, RECIPE_EFFECTS_MAX, RECIPE_LINES_MAX } from '@kavru/domain/input-limits';
import type { Ingredient } from '../../api/records/recipes.ts';
import { formatScaled } from '../../format/exact-numbers.ts';
import { markTranslatable } from '../../language/translate.ts';
import { readTypedDecimal } from '../../stock/entries/pack-quantities.ts';
import { makeProblem } from '../../ui/forms/problems.ts';
import { type Checked, parseLineQuantity, refused } from '../quantities.ts';
import type { EffectDraft, LineDraft, RecipeDraft } from './recipe-draft.ts';

/** In thousandths. */
const FACTOR_MAX = 10_000n;

/**
 * Has no word for `scale`, whose branch returns before a quantity is read.
 */
const EFFECT_KIND_WORDS = markTranslatable({ add: 'ajoute', replace: 'remplace' });

const PROBLEMS = markTranslatable({
  noLine: 'Ajoutez au moins un ingrédient.',
  tooManyLines: '30 ingrédients au plus.',
  noIngredient: 'Ligne {n} : choisissez un ingrédient.',
  twice: '« {name} » figure deux fois : une ligne par ingrédient.',
  line: 'Ligne {n} ({name}) : {p}',
  targetNoLine: "Effet : l'ingrédient remplacé ou multiplié doit être une ligne de la recette.",
  noTarget: "Effet : choisissez l'ingrédient visé.",
  factor: 'Effet : un facteur entre 0 et 10, 3 décimales au plus.',
  effectIngredient: 'Effet : choisissez un ingrédient.',
  sameIngredient: 'Effet : choisissez un autre ingrédient que celui remplacé.',
  effectQuantity: 'Effet « {kind} » : {p}',
  effectTwice: 'Effet en double pour la même option et le même ingrédient.',
  productEffects: '60 effets au plus par produit.',
  optionEffects: '10 effets au plus par option.',
});

/** By product id. */
export type IngredientRefs = ReadonlyMap<string, Pick<Ingredient, 'nameFr' | 'unit' | 'content' | 'cost'>>;

/**
 * The kind decides which optional fields are present: target and factor for `scale`, ingredient
 * and quantity for `add`, target and ingredient with perhaps a quantity for `replace`, and none of
 * them for `none`.
 */
export interface RequestEffect {
  effectId: string;
  optionId: string;
  kind: EffectDraft['kind'] | 'none';
  targetIngredientId?: string;
  ingredientId?: string;
  quantity?: string;
  factor?: string;
}

export interface RecipeContent {
  lines: Omit<LineDraft, 'entry'>[];
  effects: RequestEffect[];
}

/**
 * Lines come first because their ingredients are the permitted targets of the effects. A problem
 * in a line is therefore reported before one in an effect.
 */
export function parseRecipeDraft(
  draft: Omit<RecipeDraft, 'zeroProductStock'>,
  ingredients: IngredientRefs,
): Checked<RecipeContent> {
  const read = parseLines(draft.lines, ingredients);
  if ('problem' in read) return read;
  const targets = {
    ids: new Set(read.lines.map(({ ingredientId }) => ingredientId)),
    otherwise: PROBLEMS.targetNoLine,
  };

  const effects: RequestEffect[] = [];
  // The default value covers an option set back to its defaults, whose key remains with an
  // undefined value: it yields no effects. A `none` mark, by contrast, yields one effect that must
  // be sent.
  for (const [optionId, override = []] of Object.entries(draft.overrides)) {
    const own: Checked<{ effects: RequestEffect[] }> =
      'none' in override
        ? { effects: [{ effectId: override.none, optionId, kind: 'none' }] }
        : parseEffects(override, optionId, ingredients, targets);
    if ('problem' in own) return own;
    effects.push(...own.effects);
  }
  // The limit is on the sum over the options, in which a `none` mark counts as one effect.
  return effects.length > RECIPE_EFFECTS_MAX ? refused(PROBLEMS.productEffects) : { ...read, effects };
}

/** An option's defaults may aim at any ingredient: they apply where a recipe has it. */
export function buildOptionEffectsRequest(
  drafts: readonly EffectDraft[],
  ingredients: IngredientRefs,
  optionId: string,
): Checked<{ effects: RequestEffect[] }> {
  if (drafts.length > OPTION_EFFECTS_MAX) return refused(PROBLEMS.optionEffects);
  return parseEffects(drafts, optionId, ingredients, { ids: ingredients, otherwise: PROBLEMS.noTarget });
}

/**
 * Reads the lines in order and reports the first problem, with line numbers counted from 1 as on
 * screen. An empty recipe is refused.
 */
function parseLines(
  drafts: readonly LineDraft[],
  ingredients: IngredientRefs,
): Checked<Pick<RecipeContent, 'lines'>> {
  if (drafts.length === 0) return refused(PROBLEMS.noLine);
  if (drafts.length > RECIPE_LINES_MAX) return refused(PROBLEMS.tooManyLines);
  const lines: RecipeContent['lines'] = [];
  for (const [place, { recipeLineId, ingredientId, quantity, entry }] of drafts.entries()) {
    const ingredient = ingredients.get(ingredientId);
    if (!ingredient) return refused(PROBLEMS.noIngredient, { n: place + 1 });
    const { nameFr: name, unit, content } = ingredient;
    // Compares with the lines already accepted, so it is the second occurrence that is refused.
    // One line per ingredient lets an effect point at a line by ingredient id alone.
    if (lines.some((line) => line.ingredientId === ingredientId)) return refused(PROBLEMS.twice, { name });
    // `entry` and `content` let a piece ingredient be typed in the unit of its content. The result
    // is in the stored unit: 7 typed for an ingredient in kg becomes 0.007.
    const read = parseLineQuantity(quantity, unit, { entry, content });
    if ('problem' in read) return refused(PROBLEMS.line, { n: place + 1, name, p: read.problem });
    lines.push({ recipeLineId, ingredientId, quantity: read.qty });
  }
  return { lines };
}

/** What an effect may replace or multiply, and what is said when it aims at something else. */
interface Targets {
  /**
   * Asks for no more than `has`, so a Set of line ingredients and the map of ingredients both fit.
   */
  ids: { has: (ingredientId: string) => boolean };
  otherwise: string;
}

function parseEffects(
  drafts: readonly EffectDraft[],
  optionId: string,
  ingredients: IngredientRefs,
  targets: Targets,
): Checked<{ effects: RequestEffect[] }> {
  const byKey = new Map<string, RequestEffect>();
  for (const draft of drafts) {
    const { effectId, kind } = draft;
    // An addition has no target, and one left in the draft from another kind is ignored.
    if (kind !== 'add' && !targets.ids.has(draft.targetIngredientId)) return refused(targets.otherwise);
    const fields = parseEffectFields(draft, ingredients);
    if ('problem' in fields) return fields;
    // Two effects clash when they share kind and subject: the added ingredient for `add`, the
    // target for the others. Two `scale:coffee` are refused, while `scale:coffee` and
    // `replace:coffee` may stand together.
    const key = `${kind}:${kind === 'add' ? draft.ingredientId : draft.targetIngredientId}`;
    if (byKey.has(key)) return refused(PROBLEMS.effectTwice);
    byKey.set(key, { effectId, optionId, kind, ...fields });
  }
  return { effects: [...byKey.values()] };
}

/**
 * Returns just the fields the kind uses. The draft keeps leftovers when the user switches kind,
 * and this is where they are dropped.
 */
function parseEffectFields(
  { kind, targetIngredientId, ingredientId, ...typed }: EffectDraft,
  ingredients: IngredientRefs,
): Checked<Omit<RequestEffect, 'effectId' | 'optionId' | 'kind'>> {
  if (kind === 'scale') {
    const factor = parseScaleFactor(typed.factor);
    return factor === null ? refused(PROBLEMS.factor) : { targetIngredientId, factor };
  }
  const ingredient = ingredients.get(ingredientId);
  if (!ingredient) return refused(PROBLEMS.effectIngredient);
  if (kind === 'replace' && ingredientId === targetIngredientId) return refused(PROBLEMS.sameIngredient);
  const named = kind === 'replace' ? { targetIngredientId, ingredientId } : { ingredientId };
  // A replacement without a quantity takes that of the line.
  if (kind === 'replace' && typed.quantity.trim() === '') return named;
  // An addition with an empty quantity reaches this point and is refused. Unlike for a line, no
  // entry unit is passed.
  const read = parseLineQuantity(typed.quantity, ingredient.unit);
  if ('qty' in read) return { ...named, quantity: read.qty };
  return refused(PROBLEMS.effectQuantity, { kind: makeProblem(EFFECT_KIND_WORDS[kind]), p: read.problem });
}

function parseScaleFactor(text: string): string | null {
  // Accepts a comma or a point and up to 3 decimals, and refuses signs, exponents and a missing
  // whole part. 1,5 is read as 1500 thousandths and returned as 1.500.
  const factor = /^[0-9]+(?:[.,][0-9]{1,3})?$/.test(text.trim()) ? readTypedDecimal(text, 3) : null;
  // Zero is refused and 10 is allowed: 10.001 becomes 10001, above FACTOR_MAX.
  return typeof factor === 'bigint' && factor > 0n && factor <= FACTOR_MAX ? formatScaled(factor, 3) : null;
}
