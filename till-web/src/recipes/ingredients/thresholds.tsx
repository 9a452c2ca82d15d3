/*
 * Edits the alert level, minimum and maximum stock of an ingredient, typed either in the small
 * unit or in one of its packs. The draft holds the text together with the pack it is meant in, and
 * convert rewrites both when another pack is picked. On submit, readThresholds turns the text into
 * stock units and saveThresholds spreads them over two separate saves. Afterwards the draft shows
 * the saved values in the small unit.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { ProductEdit } from '../../api/calls/catalogue-api.ts';
import { lotsApi } from '../../api/calls/lots-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Product, TaxCategory } from '../../api/records/catalogue.ts';
import type { Ingredient, Pack } from '../../api/records/recipes.ts';
import { ApiError } from '../../api/request.ts';
import { formatScaled, trimDecimal } from '../../format/exact-numbers.ts';
import { decimalForField } from '../../format/money.ts';
import { baseUnitLabel, type IngredientUnit } from '../../format/units.ts';
import { localizedLabel } from '../../language/localized-names.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { SectionForm } from '../../ui/dialogs/drawer-section.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { Field, FormGrid, Select } from '../../ui/forms/fields.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { unlessProblem } from '../../ui/sending/input-problem.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { activeUnitPacks, parseStockEntry } from '../purchase-packs.ts';
import { type Checked, quantityForField, thousandths, typedScale } from '../quantities.ts';
import type { IngredientSectionProps } from './ingredient-flags.tsx';

/**
 * The keys do double duty: the Thresholds type and the NAMES list are both taken from them, so
 * they must be names of Ingredient fields.
 */
const LABELS = markTranslatable({
  reorderThreshold: 'Alerte sous ({unit})',
  stockMin: 'Stock minimum ({unit})',
  stockMax: 'Stock maximum ({unit})',
});

type Thresholds = Pick<Ingredient, keyof typeof LABELS>;
/**
 * The text of the three fields plus the pack that they are counted in. An empty packId stands for
 * the small unit.
 */
type Typed = Record<keyof Thresholds | 'packId', string>;
const NAMES = Object.keys(LABELS) as (keyof Thresholds)[];

/**
 * A threshold that is not set is null in the record and blank in the form. readThresholds makes
 * the way back.
 */
function inBaseUnit({ reorderThreshold, stockMin, stockMax }: Thresholds, unit: IngredientUnit): Typed {
  const shown = (quantity: string | null) => (quantity === null ? '' : quantityForField(quantity, unit));
  return {
    packId: '',
    reorderThreshold: shown(reorderThreshold),
    stockMin: shown(stockMin),
    stockMax: shown(stockMax),
  };
}

/** The same thresholds in another pack or in the small unit. One that does not come out even there is left blank. */
function convert(typed: Typed, unit: IngredientUnit, from: Pack | undefined, to: Pack | undefined): Typed {
  const converted = (text: string) => {
    // Goes through the stock unit: the text is read in the old pack first and then expressed in
    // the new one. Text that is blank or cannot be read ends up blank.
    const read = parseStockEntry(text, unit, from);
    if ('problem' in read || read.qty === null) return '';
    if (!to) return quantityForField(read.qty, unit);
    // Exact whole-number arithmetic in thousandths. 7.500 kg into a sack of 5.000 is 7500 * 1000 /
    // 5000 = 1500, which is 1.5 sacks. 7 kg into a pack of 3.000 leaves a remainder and gives a
    // blank, since a rounded number would silently change the threshold. The factor must not be
    // zero, because a BigInt division by zero throws.
    const [held, perPack] = [thousandths(read.qty) * 1000n, thousandths(to.factor)];
    return held % perPack === 0n ? decimalForField(formatScaled(held / perPack, 3)) : '';
  };
  return {
    packId: to?.packId ?? '',
    reorderThreshold: converted(typed.reorderThreshold),
    stockMin: converted(typed.stockMin),
    stockMax: converted(typed.stockMax),
  };
}

/**
 * Reads the three fields in the unit they were typed in and returns them in stock units: "2" with
 * a pack of 5.000 becomes 10.000. The first problem ends the reading, so a partly read set is
 * never returned. A blank field stays null.
 */
function readThresholds(typed: Typed, unit: IngredientUnit, pack: Pack | undefined): Checked<Thresholds> {
  const read: Record<keyof Thresholds, string | null> = {
    reorderThreshold: null,
    stockMin: null,
    stockMax: null,
  };
  for (const name of NAMES) {
    const entry = parseStockEntry(typed[name], unit, pack);
    if ('problem' in entry) return entry;
    read[name] = entry.qty;
  }
  return read;
}

/** The alert level is a field of the product, the two others are its stock settings. */
async function saveThresholds(
  productId: string,
  { reorderThreshold, stockMin, stockMax }: Thresholds,
): Promise<void> {
  // Saving the alert level sends the product's other fields along, so the product is read from the
  // catalogue just before. The ingredient record does not carry all of them.
  const { products, taxCategories } = await tillApi.catalogue(true);
  const product = products.find((one) => one.productId === productId);
  if (!product) throw new ApiError(404, 'product_not_found', `product ${productId} not found`);
  // Compared without trailing zeros, and with null equal to blank, so a mere difference in
  // spelling does not cause a product save. It also helps a second attempt: if only the stock
  // settings failed, the alert level already matches and is skipped.
  if (trimDecimal(product.reorderThreshold ?? '') !== trimDecimal(reorderThreshold ?? '')) {
    await tillApi.saveProduct({ ...productSaveBody(product, taxCategories), reorderThreshold });
  }
  // Runs after the product save, so a refusal there leaves the stock settings untouched. A
  // threshold that is not set goes out as an empty string.
  await lotsApi.saveStockSettings(productId, { stockMin: stockMin ?? '', stockMax: stockMax ?? '' });
}

/** What saves a product as it is. Its own price goes back, not the one that this outlet charges. */
function productSaveBody(product: Product, taxCategories: readonly TaxCategory[]): ProductEdit {
  // The product refers to its tax category by id while the edit wants the name, hence the lookup.
  // An id that is not in the list gives an empty name.
  return {
    sku: product.sku,
    nameFr: product.nameFr,
    nameAr: product.nameAr,
    unit: product.unit,
    barcode: product.barcode,
    costBasis: product.costBasis,
    cartonSize: product.cartonSize,
    active: product.active,
    categoryName: product.categoryName,
    extraBarcodes: product.extraBarcodes,
    scaleCode: product.scaleCode,
    unitPrice: product.basePrice ?? product.unitPrice,
    taxCategoryName: taxCategories.find((one) => one.taxCategoryId === product.taxCategoryId)?.name ?? '',
  };
}

export function ThresholdsSection({ ingredient, onDone }: IngredientSectionProps) {
  const { productId, unit } = ingredient;
  const packs = activeUnitPacks(ingredient.packs, unit);
  const draft = useDraft(() => inBaseUnit(ingredient, unit));
  // Found again at each draw from the draft's packId. Undefined means that the amounts are in the
  // small unit.
  const pack = packs.find(({ packId }) => packId === draft.values.packId);
  const form = useSubmit(
    async () => {
      // All three fields are checked before the first request goes out.
      const thresholds = unlessProblem(readThresholds(draft.values, unit, pack));
      await saveThresholds(productId, thresholds);
      // The form returns to the small unit after a save: 2 sacks of 5 kg then read as 10000 g, and
      // the select goes back to its first option.
      draft.change(inBaseUnit(thresholds, unit));
    },
    {
      typed: draft.values,
      success: translate('Seuils enregistrés.'),
      onDone,
    },
  );

  // Picking another entry unit replaces the whole draft at once, so the text and the pack it is
  // counted in cannot drift apart. The old pack is needed as well, to read what is there. Labels
  // and scales follow the chosen pack.
  return (
    <SectionForm
      title={translate('Seuils')}
      sub={translate(
        "« Alerte sous 2 sacs » : saisissez en formats ou en {unit}. Alerte seulement, une vente n'est jamais bloquée.",
        { unit: baseUnitLabel(unit) },
      )}
      action={translate('Enregistrer les seuils')}
      form={form}
    >
      <FormGrid>
        <Field label={translate('Saisi en')}>
          <Select
            value={pack?.packId ?? ''}
            onChange={({ target }) =>
              draft.change(
                convert(
                  draft.values,
                  unit,
                  pack,
                  packs.find(({ packId }) => packId === target.value),
                ),
              )
            }
          >
            <option value="">{baseUnitLabel(unit)}</option>
            {packs.map((one) => (
              <option key={one.packId} value={one.packId}>
                {localizedLabel(one)}
              </option>
            ))}
          </Select>
        </Field>
        {NAMES.map((name) => (
          <AmountField
            key={name}
            label={translate(LABELS[name], { unit: pack ? localizedLabel(pack) : baseUnitLabel(unit) })}
            scale={pack ? QUANTITY_SCALE : typedScale(unit)}
            {...draft.typed(name)}
          />
        ))}
      </FormGrid>
    </SectionForm>
  );
}
