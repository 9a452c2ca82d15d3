import { PACK_LABEL_MAX } from '@kavru/domain/input-limits';
import type { Pack } from '../api/records/recipes.ts';
import { formatScaled } from '../format/exact-numbers.ts';
import type { IngredientUnit } from '../format/units.ts';
import { markTranslatable } from '../language/translate.ts';
import { packsToQuantity } from '../stock/entries/pack-quantities.ts';
import { type Checked, parseIngredientQuantity, refused, thousandths } from './quantities.ts';

/** The factor of what is bought without a pack. */
export const ONE_STOCK_UNIT = '1.000';
/** In thousandths of a stock unit. */
const PACK_FACTOR_MAX = 100_000_000n;

const PROBLEMS = markTranslatable({
  label: 'Donnez un nom au format (40 caractères au plus).',
  contents: 'Contenu du format « {label} » : {p}',
  tooLarge: 'Un format contient au plus 100000 unités de base.',
});

export interface PackDraft {
  packId: string;
  labelFr: string;
  labelAr: string;
  /** In grams, millilitres or pieces. */
  contents: string;
}

export interface PackInput {
  packId: string;
  labelFr: string;
  labelAr: string | null;
  factor: string;
}

export function parsePackDraft(draft: PackDraft, unit: IngredientUnit): Checked<{ input: PackInput }> {
  const labelFr = draft.labelFr.trim();
  const labelAr = draft.labelAr.trim();
  if (labelFr === '' || Math.max(labelFr.length, labelAr.length) > PACK_LABEL_MAX)
    return refused(PROBLEMS.label);
  const contents = parseIngredientQuantity(draft.contents, unit);
  if ('problem' in contents) return refused(PROBLEMS.contents, { label: labelFr, p: contents.problem });
  if (thousandths(contents.qty) > PACK_FACTOR_MAX) return refused(PROBLEMS.tooLarge);
  return { input: { packId: draft.packId, labelFr, labelAr: labelAr || null, factor: contents.qty } };
}

/** A pack that was made before the ingredient changed its unit means nothing any more. */
export function activeUnitPacks(packs: readonly Pack[], unit: IngredientUnit): Pack[] {
  return packs.filter((pack) => pack.active && pack.unit === unit);
}

/** A quantity typed in packs or, without one, in the small unit. Blank is none; zero is a quantity. */
export function parseStockEntry(
  text: string,
  unit: IngredientUnit,
  pack: { factor: string } | null | undefined,
): Checked<{ qty: string | null }> {
  if (text.trim() === '') return { qty: null };
  return pack
    ? packsToQuantity(text, pack.factor, { allowZero: true })
    : parseIngredientQuantity(text, unit, { allowZero: true });
}

/** So many packs and what lies loose beside them; none when both are blank. */
export function parsePacksAndLoose(
  { packs, loose }: { packs: string; loose: string },
  unit: IngredientUnit,
  pack: { factor: string } | null | undefined,
): Checked<{ qty: string | null }> {
  const packed = parseStockEntry(pack ? packs : '', unit, pack);
  if ('problem' in packed) return packed;
  const rest = parseStockEntry(loose, unit, null);
  if ('problem' in rest || packed.qty === null) return rest;
  return { qty: formatScaled(thousandths(packed.qty) + thousandths(rest.qty ?? '0'), 3) };
}

export function splitIntoPacks(quantity: string, factor: string): { whole: string; rest: string } | null {
  const [held, perPack] = [thousandths(quantity), thousandths(factor)];
  if (perPack <= 0n || held < 0n) return null;
  return { whole: String(held / perPack), rest: formatScaled(held % perPack, 3) };
}
