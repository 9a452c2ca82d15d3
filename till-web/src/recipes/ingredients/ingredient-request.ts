/*
 * Turns what was typed for a new ingredient into the body of a request, or into a problem to show.
 * There is one builder for the free form and one for a row of the starter list. Each settles the
 * name, the pack and the stock, then both meet in `withStockAndPrice`, which decides what the
 * price means. Nothing is sent here, and the body still lacks its `requestId`.
 */
import type { NewIngredient } from '../../api/records/recipes.ts';
import { divideHalfUp, formatScaled } from '../../format/exact-numbers.ts';
import type { IngredientUnit } from '../../format/units.ts';
import { markTranslatable } from '../../language/translate.ts';
import { packUnitCost, readTypedDecimal } from '../../stock/entries/pack-quantities.ts';
import {
  ONE_STOCK_UNIT,
  type PackDraft,
  type PackInput,
  parsePackDraft,
  parsePacksAndLoose,
  parseStockEntry,
} from '../purchase-packs.ts';
import { type Checked, refused, thousandths } from '../quantities.ts';

const PROBLEMS = markTranslatable({
  name: 'Le nom est obligatoire.',
  stock: 'Stock actuel : {p}',
  price: 'Prix du format invalide (2 décimales au plus).',
});

export interface IngredientTemplate {
  nameFr: string;
  nameAr: string;
  unit: IngredientUnit;
  /**
   * Templates carry no pack id; the draft brings one when the request is built.
   */
  packs: readonly Omit<PackInput, 'packId'>[];
}

/**
 * The factor is the content of a pack in stock units: a 250 g box of an ingredient kept in kg is
 * '0.250'.
 */
const pack = (labelFr: string, labelAr: string, factor: string) => ({ labelFr, labelAr, factor });

/** What nearly every café buys. */
export const INGREDIENT_TEMPLATES: readonly IngredientTemplate[] = [
  {
    nameFr: 'Café en grains',
    nameAr: 'حبوب القهوة',
    unit: 'kg',
    packs: [pack('Sac 1 kg', 'كيس 1 كغ', '1.000')],
  },
  {
    nameFr: 'Lait',
    nameAr: 'حليب',
    unit: 'litre',
    packs: [pack('Bouteille 1 L', 'قنينة 1 ل', '1.000'), pack('Sachet 0,5 L', 'كيس 0,5 ل', '0.500')],
  },
  { nameFr: 'Sucre', nameAr: 'سكر', unit: 'kg', packs: [pack('Paquet 1 kg', 'علبة 1 كغ', '1.000')] },
  { nameFr: 'Thé vert', nameAr: 'شاي أخضر', unit: 'kg', packs: [pack('Boîte 250 g', 'علبة 250 غ', '0.250')] },
  { nameFr: 'Menthe', nameAr: 'نعناع', unit: 'piece', packs: [pack('Botte', 'ربطة', '1.000')] },
  { nameFr: 'Gobelet', nameAr: 'كأس ورقي', unit: 'piece', packs: [pack('Carton 50', 'كرتونة 50', '50.000')] },
  { nameFr: 'Pain / msemen', nameAr: 'خبز / مسمن', unit: 'piece', packs: [] },
];

type IngredientRequest = Checked<{ body: Omit<NewIngredient, 'requestId'> }>;

export interface IngredientDraft {
  nameFr: string;
  nameAr: string;
  unit: IngredientUnit;
  pack: PackDraft | null;
  stockPacks: string;
  stockLoose: string;
  /** Of one pack, or without one of a kilogram, litre or piece. */
  price: string;
}

/**
 * The first problem found is the one returned, in the order name, pack, stock, price. The pack is
 * read before the stock because the stock may be counted in packs.
 */
export function buildIngredientRequest(draft: IngredientDraft): IngredientRequest {
  const { unit } = draft;
  const nameFr = draft.nameFr.trim();
  if (nameFr === '') return refused(PROBLEMS.name);
  const pack = draft.pack ? parsePackDraft(draft.pack, unit) : { input: undefined };
  if ('problem' in pack) return pack;
  const stock = parsePacksAndLoose({ packs: draft.stockPacks, loose: draft.stockLoose }, unit, pack.input);
  const ingredient = {
    nameFr,
    nameAr: draft.nameAr.trim() || null,
    unit,
    ...(pack.input && { pack: pack.input }),
  };
  return withStockAndPrice(ingredient, stock, draft.price);
}

export interface StarterDraft {
  preset: IngredientTemplate;
  nameFr: string;
  packIndex: number;
  packId: string;
  /** In packs, or in stock units where the template has none. */
  stock: string;
  price: string;
}

export function buildPresetIngredientRequest({ preset, packId, ...draft }: StarterDraft): IngredientRequest {
  const { nameAr, unit, packs } = preset;
  // An index outside the list falls back to the first pack. A template without packs gives
  // undefined, and the stock then counts in single units.
  const pack = packs[draft.packIndex] ?? packs[0];
  const stock = parseStockEntry(draft.stock, unit, pack ?? { factor: ONE_STOCK_UNIT });
  // A blank name takes that of the template, so this builder has no problem to report for a
  // missing name.
  const ingredient = {
    nameFr: draft.nameFr.trim() || preset.nameFr,
    nameAr,
    unit,
    ...(pack && { pack: { packId, ...pack } }),
  };
  return withStockAndPrice(ingredient, stock, draft.price);
}

/** Stock on hand is received at the price, which starts the average cost. A price alone is only declared. */
function withStockAndPrice(
  ingredient: Pick<NewIngredient, 'nameFr' | 'nameAr' | 'unit'> & { pack?: PackInput },
  stock: Checked<{ qty: string | null }>,
  price: string,
): IngredientRequest {
  if ('problem' in stock) return refused(PROBLEMS.stock, { p: stock.problem });
  const factor = ingredient.pack?.factor ?? ONE_STOCK_UNIT;
  // A bigint only when the price could be read with at most two decimals.
  const cents = readTypedDecimal(price, 2);
  // A blank price is allowed; only one that was typed and cannot be read is refused.
  if (price.trim() !== '' && typeof cents !== 'bigint') return refused(PROBLEMS.price);

  // A stock of zero is no opening stock, so its price goes on to be declared instead.
  if (stock.qty !== null && thousandths(stock.qty) > 0n) {
    // Without a price the stock is still sent, with a null cost.
    const unitCost = packUnitCost(price, factor)?.unitCost ?? null;
    return { body: { ...ingredient, opening: { quantity: stock.qty, unitCost } } };
  }
  if (typeof cents !== 'bigint') return { body: ingredient };
  // Brings the price of a pack down to one stock unit. At 12.50 for a pack of 0.250 kg, 1250 cents
  // × 1000 / 250 gives 5000 cents, so '50.00' per kg. The 1000 balances the factor, which is
  // counted in thousandths.
  return {
    body: { ...ingredient, declaredCost: formatScaled(divideHalfUp(cents * 1000n, thousandths(factor)), 2) },
  };
}
