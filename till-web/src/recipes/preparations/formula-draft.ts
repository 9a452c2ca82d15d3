/*
 * Turns a stored formula into editable text, turns the typed text back into a request, and prices
 * that request. Quantities stay strings in the draft, so half-typed input survives until
 * buildPreparationRequest parses it in the unit the ingredient has now. That function stops at the
 * first problem and returns it as a message in place of a body. preparationCost goes through the
 * same check, so a draft that can't be sent gets no estimate either.
 */
import { costPerUnit, worthOf } from '@kavru/domain/cafe/batch-figures';
import { SHELF_LIFE_DAYS_MAX } from '@kavru/domain/input-limits';
import type { Ingredient, Preparation } from '../../api/records/recipes.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { markTranslatable } from '../../language/translate.ts';
import {
  type Checked,
  exactQuantity,
  parseIngredientQuantity,
  quantityToday,
  refused,
  type UnitsToday,
} from '../quantities.ts';

/**
 * The shelf-life text spells out 90 while the check reads SHELF_LIFE_DAYS_MAX, so the two have to
 * change together.
 */
const PROBLEMS = markTranslatable({
  preparation: 'Choisissez la préparation.',
  yield: 'Rendement : {why}',
  shelfLife: 'La durée de conservation va de 1 à 90 jours.',
  noLine: 'Ajoutez au moins un ingrédient.',
  noIngredient: 'Ligne {n} : choisissez un ingrédient.',
  line: 'Ligne {n} : {why}',
});

/**
 * The key stays on the client. It tells lines apart while ingredientId is still empty or the same
 * ingredient is chosen twice.
 */
export interface FormulaLineDraft {
  key: string;
  ingredientId: string;
  quantityText: string;
}

export interface FormulaDraft {
  productId: string;
  yieldText: string;
  shelfText: string;
  lines: readonly FormulaLineDraft[];
}

export type KnownIngredients = ReadonlyMap<string, Pick<Ingredient, 'unit' | 'cost'>>;

export const newFormulaLine = (): FormulaLineDraft => ({
  key: newUuid(),
  ingredientId: '',
  quantityText: '',
});

export function preparationToDraft(saved: Preparation | undefined, today: UnitsToday): FormulaDraft {
  if (!saved) return { productId: '', yieldText: '', shelfText: '', lines: [newFormulaLine()] };
  const { productId, unit } = saved;
  // The yield is measured in the preparation's own unit, so the preparation is passed as the
  // ingredient here. A missing shelf life becomes empty text.
  return {
    productId,
    yieldText: quantityToday(saved.yieldQuantity, { ingredientId: productId, unit }, today),
    shelfText: String(saved.shelfLifeDays ?? ''),
    lines: saved.lines.map((line) => ({
      key: newUuid(),
      ingredientId: line.ingredientId,
      quantityText: quantityToday(line.quantity, line, today),
    })),
  };
}

interface Formula {
  yieldQuantity: string;
  shelfLifeDays: number | null;
  lines: { ingredientId: string; quantity: string }[];
}

export function buildPreparationRequest(
  draft: FormulaDraft,
  known: KnownIngredients,
): Checked<{ body: Formula }> {
  const preparation = known.get(draft.productId);
  if (!preparation) return refused(PROBLEMS.preparation);
  const yielded = parseIngredientQuantity(draft.yieldText, preparation.unit);
  if ('problem' in yielded) return refused(PROBLEMS.yield, { why: yielded.problem });
  const shelfText = draft.shelfText.trim();
  // Blank text and text that isn't all digits both give 0. Blank passes the next check and leaves
  // as null; '0', 'abc' and '1.5' are refused, and '30' gives 30.
  const days = /^[0-9]+$/.test(shelfText) ? Number(shelfText) : 0;
  if (shelfText !== '' && (days < 1 || days > SHELF_LIFE_DAYS_MAX)) return refused(PROBLEMS.shelfLife);
  if (draft.lines.length === 0) return refused(PROBLEMS.noLine);

  const lines = [];
  for (const [place, { ingredientId, quantityText }] of draft.lines.entries()) {
    const ingredient = known.get(ingredientId);
    if (!ingredient) return refused(PROBLEMS.noIngredient, { n: place + 1 });
    const read = parseIngredientQuantity(quantityText, ingredient.unit);
    if ('problem' in read) return refused(PROBLEMS.line, { n: place + 1, why: read.problem });
    lines.push({ ingredientId, quantity: read.qty });
  }
  return { body: { yieldQuantity: yielded.qty, shelfLifeDays: days || null, lines } };
}

/** `null` for a formula that could not be saved, or has a component without a cost. */
export function preparationCost(
  draft: FormulaDraft,
  known: KnownIngredients,
): { batch: string; perUnit: string } | null {
  const request = buildPreparationRequest(draft, known);
  if ('problem' in request) return null;
  const { lines, yieldQuantity } = request.body;
  // An ingredient without a cost hands on null, which leaves no total instead of counting it as
  // free.
  const total = worthOf(
    lines.map(({ ingredientId, quantity }) => ({
      quantity: exactQuantity(quantity),
      unitCost: known.get(ingredientId)?.cost.cost ?? null,
    })),
  );
  const perUnit = costPerUnit(total, exactQuantity(yieldQuantity));
  // The batch total keeps four decimals here; rounding to cents is left to the display.
  return total && perUnit ? { batch: total.rescale(4).toString(), perUnit } : null;
}
