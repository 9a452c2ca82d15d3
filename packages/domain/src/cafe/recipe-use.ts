import { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '../scales.ts';

export interface UsedLine {
  ingredientId: string;
  quantity: string;
}

/** What a chosen option does to a recipe. Each kind has only the fields that it needs. */
export interface AppliedEffect {
  kind: 'add' | 'replace' | 'scale' | 'none';
  targetIngredientId?: string | null;
  ingredientId?: string | null;
  quantity?: string | null;
  factor?: string | null;
}

type ReadQuantity = (text: string) => Fixed;

/**
 * How much of each ingredient one unit of a product takes: lines are replaced, then scaled, and what the options add
 * comes on top, unscaled. The till deducts by this rule, and the recipe's editor shows its cost by it.
 */
export function ingredientsPerUnit(
  lines: readonly UsedLine[],
  effects: readonly AppliedEffect[],
  read: ReadQuantity = (text) => Fixed.fromString(text, QUANTITY_SCALE),
): [ingredientId: string, perUnit: Fixed][] {
  const parts = [
    ...lines.map((line) => lineWith(line, effects, read)),
    ...effects
      .filter((effect) => effect.kind === 'add')
      .map((effect) => [effect.ingredientId!, read(effect.quantity!)] as const),
  ];
  const totals = new Map<string, Fixed>();
  for (const [ingredientId, part] of parts)
    totals.set(ingredientId, totals.get(ingredientId)?.add(part) ?? part);
  return [...totals].filter(([, perUnit]) => !perUnit.isZero());
}

/** Effects aim at the ingredient that the line names, also once it is replaced: a large oat latte has more oat milk. */
function lineWith(line: UsedLine, effects: readonly AppliedEffect[], read: ReadQuantity) {
  const aimed = effects.filter((effect) => effect.targetIngredientId === line.ingredientId);
  const replacement = aimed.findLast((effect) => effect.kind === 'replace');
  const exact = aimed
    .filter((effect) => effect.kind === 'scale')
    .reduce(
      (quantity, effect) => quantity.mulExact(read(effect.factor!)),
      read(replacement?.quantity ?? line.quantity),
    );
  return [replacement?.ingredientId ?? line.ingredientId, exact.rescale(QUANTITY_SCALE)] as const;
}
