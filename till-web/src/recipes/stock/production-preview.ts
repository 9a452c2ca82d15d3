/*
 * Works out what a production run would do to the stock before it is booked: the quantity obtained
 * against the one expected, what remains of each component, and the unit cost. Both exported
 * functions read the typed number of batches through the same helper, so they accept the same
 * entries. The preview returns the first refusal it meets, in this order: batches, quantity
 * produced, ceiling on the yield. Sums are made on fixed-point values, and the quantities leave as
 * strings.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { costPerUnit, exceedsYield, forBatches, worthOf, yieldGap } from '@kavru/domain/cafe/batch-figures';
import type { Preparation } from '../../api/records/recipes.ts';
import { markTranslatable } from '../../language/translate.ts';
import { type Checked, exactQuantity, parseIngredientQuantity, refused } from '../quantities.ts';
import { batchCountText } from './batch-count.ts';

const PROBLEMS = markTranslatable({
  batches: 'Le nombre de fournées va de 0,5 à 20, par pas de 0,5.',
  tooMuch: 'La quantité obtenue dépasse le double du rendement prévu : vérifiez la saisie.',
});

type Formula = Pick<Preparation, 'unit' | 'yieldQuantity' | 'lines'>;
type Component = Formula['lines'][number];

export interface ProductionPreview {
  batches: string;
  produced: string;
  /** Expected less produced. */
  ecart: string;
  ecartPercent: string | null;
  /** Under 80 % or over 120 % of what was expected. */
  unusual: boolean;
  components: { line: Component; quantity: string; after: string; negative: boolean }[];
  anyNegative: boolean;
  /** Absent for whoever may not see costs; `null` when a component has none. */
  unitCost?: string | null;
}

function readBatches(text: string): Fixed | null {
  const count = batchCountText(text);
  return count === null ? null : exactQuantity(count);
}

/** `null` while the number of batches cannot be read. */
export function expectedQuantity({ yieldQuantity }: Formula, batchesText: string): string | null {
  const batches = readBatches(batchesText);
  // A batch count that cannot be read passes through as `null`; only a count that was read reaches
  // the multiplication.
  return batches && forBatches(exactQuantity(yieldQuantity), batches).toString();
}

export function productionPreview(
  formula: Formula,
  batchesText: string,
  producedText: string,
): Checked<ProductionPreview> {
  const batches = readBatches(batchesText);
  if (batches === null) return refused(PROBLEMS.batches);
  const read = parseIngredientQuantity(producedText, formula.unit);
  if ('problem' in read) return read;
  const expected = forBatches(exactQuantity(formula.yieldQuantity), batches);
  const produced = exactQuantity(read.qty);
  if (exceedsYield(produced, expected)) return refused(PROBLEMS.tooMuch);

  const used = formula.lines.map((line) => ({
    line,
    quantity: forBatches(exactQuantity(line.quantity), batches),
    unitCost: line.cost?.cost ?? null,
  }));
  const components = used.map(({ line, quantity }) => {
    // May fall below zero: 3 on hand less 5 used gives -2. The preview flags such a component and
    // does not refuse the run.
    const after = exactQuantity(line.onHand).sub(quantity);
    return { line, quantity: quantity.toString(), after: after.toString(), negative: after.isNegative() };
  });
  // The bounds are compared by multiplying whole units instead of dividing, so nothing is rounded.
  // For 100 expected units, 79 is unusual (790 < 800), while 80 and 120 exactly are not. The
  // `unitCost` key is left out when any line has no `cost` object, since spreading `false` adds
  // nothing.
  return {
    batches: batches.toString(),
    produced: read.qty,
    ...yieldGap(produced, expected),
    unusual: produced.units * 10n < expected.units * 8n || produced.units * 10n > expected.units * 12n,
    components,
    anyNegative: components.some(({ negative }) => negative),
    ...(formula.lines.every((line) => line.cost) && { unitCost: costPerUnit(worthOf(used), produced) }),
  };
}
