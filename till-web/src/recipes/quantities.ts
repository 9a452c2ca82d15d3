import { Fixed } from '@kavru/decimal/fixed';
import { RECIPE_NOTE_MAX } from '@kavru/domain/input-limits';
import { formatScaled, parseScaled } from '../format/exact-numbers.ts';
import { withComma } from '../format/money.ts';
import { BASE_UNITS, displayQuantity, type IngredientUnit } from '../format/units.ts';
import { markTranslatable } from '../language/translate.ts';
import { readTypedDecimal } from '../stock/entries/pack-quantities.ts';
import { makeProblem, type Problem } from '../ui/forms/problems.ts';
import type { NetContent } from './waste-choices.ts';

// People type grams, millilitres and pieces. The engine keeps kilograms, litres and pieces with three decimals.

export type EntryUnit = (typeof BASE_UNITS)[IngredientUnit];

/** What a form makes of its typing, or the first thing that is wrong with it. */
export type Checked<Result> = Result | { problem: Problem };

export function refused(key: string, vars?: Problem['vars']): { problem: Problem } {
  return { problem: makeProblem(key, vars) };
}

/** In thousandths. */
const LINE_QUANTITY_MAX = 1_000_000n;

const PROBLEMS = markTranslatable({
  invalid: 'Quantité invalide.',
  decimals: '3 décimales au plus.',
  zero: 'La quantité doit être supérieure à 0.',
  whole: 'Saisir un nombre entier de {unit}.',
  inPieces: 'Saisir en pièces.',
  inexact: 'Conversion inexacte : saisir en pièces.',
  lineMax: '1000 unités de stock au plus.',
  note: 'Note : 200 caractères au plus.',
});

export const thousandths = (quantity: string): bigint => parseScaled(quantity, 3);

export const exactQuantity = (quantity: string): Fixed => Fixed.fromUnits(thousandths(quantity), 3);

export interface QuantityOptions {
  /** A piece with a net content may be typed in grams or millilitres. */
  entry?: EntryUnit | undefined;
  content?: NetContent | null;
  allowZero?: boolean;
}

export function parseIngredientQuantity(
  text: string,
  unit: IngredientUnit,
  { entry = 'pce', content = null, allowZero = false }: QuantityOptions = {},
): Checked<{ qty: string }> {
  const typedIn = unit === 'piece' ? entry : BASE_UNITS[unit];
  const isPartOfPiece = unit === 'piece' && typedIn !== 'pce';
  if (isPartOfPiece && (!content || contentUnitOf(content) !== typedIn)) return refused(PROBLEMS.inPieces);

  const typed = readTypedDecimal(text, typedIn === 'pce' ? 3 : 0);
  if (typed === null) return refused(PROBLEMS.invalid);
  if (typed === 'too-many-decimals') {
    return typedIn === 'pce'
      ? refused(PROBLEMS.decimals)
      : refused(PROBLEMS.whole, { unit: makeProblem(typedIn) });
  }
  if (typed === 0n && !allowZero) return refused(PROBLEMS.zero);
  if (!isPartOfPiece || !content) return { qty: formatScaled(typed, 3) };

  const perPiece = thousandths(content.qty);
  if (perPiece <= 0n) return refused(PROBLEMS.inPieces);
  if ((typed * 1000n) % perPiece !== 0n) return refused(PROBLEMS.inexact);
  return { qty: formatScaled((typed * 1000n) / perPiece, 3) };
}

/** The quantity of one line of a recipe or a loss. */
export function parseLineQuantity(
  text: string,
  unit: IngredientUnit,
  options?: QuantityOptions,
): Checked<{ qty: string }> {
  const read = parseIngredientQuantity(text, unit, options);
  return 'qty' in read && thousandths(read.qty) > LINE_QUANTITY_MAX ? refused(PROBLEMS.lineMax) : read;
}

export function contentUnitOf(content: NetContent): EntryUnit {
  return content.unit === 'kg' ? 'g' : 'ml';
}

/** A stored quantity as its field shows it. */
export function quantityForField(quantity: string, unit: IngredientUnit): string {
  return withComma(displayQuantity(quantity, unit));
}

/** The ingredients as they are today, by product id. */
export type UnitsToday = ReadonlyMap<string, { unit: IngredientUnit }>;

/**
 * `quantityForField` for what was written when the ingredient may have had another unit. Its stock and its cost have
 * kept their numbers since, and so does this: 0.030 kg goes on as 0.030 pieces, not as the 30 that grams showed.
 */
export function quantityToday(
  quantity: string,
  { ingredientId, unit }: { ingredientId: string; unit: IngredientUnit },
  today: UnitsToday,
): string {
  return quantityForField(quantity, today.get(ingredientId)?.unit ?? unit);
}

/** The decimals that a field takes: grams and millilitres are whole. */
export function typedScale(unit: IngredientUnit | undefined): number {
  return unit === 'kg' || unit === 'litre' ? 0 : 3;
}

export function quantityDelta(a: string, b: string): { delta: string; sign: 'plus' | 'minus' | 'zero' } {
  const delta = thousandths(a) - thousandths(b);
  return { delta: formatScaled(delta, 3), sign: delta > 0n ? 'plus' : delta < 0n ? 'minus' : 'zero' };
}

/** A request has a note only when somebody wrote one. */
export function parseNote(text: string): Checked<{ note?: string }> {
  const note = text.trim();
  if (note.length > RECIPE_NOTE_MAX) return refused(PROBLEMS.note);
  return note === '' ? {} : { note };
}
