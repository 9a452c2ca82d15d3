import type { Preparation } from '../../api/records/recipes.ts';
import { divideHalfUp, formatScaled } from '../../format/exact-numbers.ts';
import { markTranslatable } from '../../language/translate.ts';
import { parseBatchCount } from '../../rules/quantities.ts';
import { costPer, totalCost } from '../costs.ts';
import { type Checked, parseIngredientQuantity, refused, thousandths } from '../quantities.ts';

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
  ecartPercent: string;
  /** Under 80 % or over 120 % of what was expected. */
  unusual: boolean;
  components: { line: Component; quantity: string; after: string; negative: boolean }[];
  anyNegative: boolean;
  /** Absent for whoever may not see costs; `null` when a component has none. */
  unitCost?: string | null;
}

const forBatches = (perBatch: string, batches: bigint) =>
  divideHalfUp(thousandths(perBatch) * batches, 1000n);

/** `null` while the number of batches cannot be read. */
export function expectedQuantity({ yieldQuantity }: Formula, batchesText: string): string | null {
  const batches = parseBatchCount(batchesText);
  return batches === null ? null : formatScaled(forBatches(yieldQuantity, batches), 3);
}

export function productionPreview(
  formula: Formula,
  batchesText: string,
  producedText: string,
): Checked<ProductionPreview> {
  const batches = parseBatchCount(batchesText);
  if (batches === null) return refused(PROBLEMS.batches);
  const read = parseIngredientQuantity(producedText, formula.unit);
  if ('problem' in read) return read;
  const expected = forBatches(formula.yieldQuantity, batches);
  const produced = thousandths(read.qty);
  if (produced > 2n * expected) return refused(PROBLEMS.tooMuch);

  const components = formula.lines.flatMap((line) => {
    const used = forBatches(line.quantity, batches);
    const after = thousandths(line.onHand) - used;
    if (used === 0n) return [];
    return { line, quantity: formatScaled(used, 3), after: formatScaled(after, 3), negative: after < 0n };
  });
  const total = totalCost(components.map(({ line, quantity }) => ({ quantity, cost: line.cost?.cost })));
  return {
    batches: formatScaled(batches, 3),
    produced: read.qty,
    ecart: formatScaled(expected - produced, 3),
    ecartPercent: formatScaled(divideHalfUp((expected - produced) * 1000n, expected), 1),
    unusual: produced * 10n < expected * 8n || produced * 10n > expected * 12n,
    components,
    anyNegative: components.some(({ negative }) => negative),
    ...(formula.lines.every((line) => line.cost) && {
      unitCost: total === null ? null : costPer(total, read.qty),
    }),
  };
}
