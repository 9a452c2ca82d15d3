/*
 * Draws the inputs of the product form, all of them over one draft that the editor owns. The
 * groups read `values`, bind inputs by field name through `text` and `typed`, and write several
 * kinds of change through `change`. The unit picked among the price fields decides whether the
 * fields for pieces are shown. Hiding a field does not empty it in the draft; `productEdit` leaves
 * out what does not apply. Nothing is checked or sent here: that happens when the editor submits.
 */
import { BRAND_MAX, UNIT_LABEL_MAX } from '@kavru/domain/input-limits';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { type KeyboardEvent, useMemo } from 'react';
import type { Catalogue, Product, ProductUnit } from '../../api/records/catalogue.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { UNIT_LABELS } from '../../format/units.ts';
import { translate } from '../../language/translate.ts';
import { brandsOf } from '../../products/brands.ts';
import { NameFields } from '../../products/name-fields.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Input, Select, TextArea } from '../../ui/forms/fields.tsx';
import type { Draft } from '../../ui/forms/use-draft.ts';
import { scannedCode } from '../../ui/taps-and-scans/scanner.ts';
import { taxChoiceText } from '../vat/rate-text.ts';
import { ProductPhotoPicker } from './photo-picker.tsx';
import { costScale, type ProductDraft } from './product-draft.ts';

/**
 * For the groups that need lists from the catalogue besides the draft. The others take the draft
 * alone, spread into their props.
 */
interface FieldsProps {
  catalogue: Catalogue;
  /**
   * Passed down and not copied, so that a change in one group is seen by the others in the same
   * form.
   */
  draft: Draft<ProductDraft>;
}

/**
 * Without a product the SKU can be typed and the archive box is absent, so a new product is sent
 * as active. For an existing one the SKU is locked, because a save finds the product by it:
 * another SKU would reach another product or make a new one.
 */
export function ProductFields({ product, catalogue, draft }: FieldsProps & { product: Product | undefined }) {
  const { values, change, text } = draft;
  // The piece fields go when the unit becomes `kg` or `litre`. A unit label typed before, such as
  // `sac`, stays in the draft: it is back when `piece` is chosen again, and is sent as null
  // otherwise.
  return (
    <FormGrid>
      <Field
        label={translate('SKU')}
        className="col-span-full"
        hint={
          product
            ? translate('Le SKU identifie le produit ; il ne peut pas être modifié.')
            : translate('Code interne unique, ex. HUILE-1L.')
        }
      >
        <Input mono dir="ltr" autoComplete="off" disabled={product !== undefined} {...text('sku')} />
      </Field>
      <NameFields french={text('nameFr')} arabic={text('nameAr')} />
      <ProductPhotoPicker product={product} change={values.photo} onChange={(photo) => change({ photo })} />
      <PriceFields catalogue={catalogue} draft={draft} />
      <GroupingFields catalogue={catalogue} draft={draft} />
      {values.unit === 'piece' && <PieceFields {...draft} />}
      <CodeFields {...draft} />
      <PurchaseFields {...draft} />
      {product && (
        <CheckField
          className="col-span-full"
          checked={values.archived}
          onChange={({ target }) => change({ archived: target.checked })}
        >
          {translate('Archivé')}
          <span className="block text-ink-soft text-xs">
            {translate("Retiré de la caisse ; l'historique et le stock sont conservés.")}
          </span>
        </CheckField>
      )}
    </FormGrid>
  );
}

/**
 * Unit, price and tax rate. The chosen category decides whether the price is labelled as before or
 * with tax. Choosing another one changes the label alone; the typed number is not converted.
 */
function PriceFields({ catalogue: { taxCategories }, draft: { values, change, text, typed } }: FieldsProps) {
  // Looked up by name, because the draft holds the category's name and not its id. When no
  // category matches, the label stays the one for a price with tax.
  const isBeforeTax = taxCategories.some((tax) => tax.name === values.taxCategoryName && !tax.inclusive);
  const currency = currencyUnit();
  // The empty option exists only while there are no categories. It matches the empty name that
  // `productDraft` gives then, and `productProblem` asks for a rate first.
  return (
    <>
      <Field label={translate('Unité')}>
        <Select value={values.unit} onChange={({ target }) => change({ unit: target.value as ProductUnit })}>
          <option value="piece">{translate('Pièce')}</option>
          <option value="kg">{translate('Kilogramme')}</option>
          <option value="litre">{translate('Litre')}</option>
        </Select>
      </Field>
      <AmountField
        label={
          isBeforeTax
            ? translate('Prix HT ({currency})', { currency })
            : translate('Prix TTC ({currency})', { currency })
        }
        placeholder={formatDecimal('0')}
        {...typed('unitPrice')}
      />
      <Field label={translate('Taux de TVA')}>
        <Select {...text('taxCategoryName')}>
          {taxCategories.length === 0 && <option value="">{translate('Aucun taux défini')}</option>}
          {taxCategories.map((tax) => (
            <option key={tax.taxCategoryId} value={tax.name}>
              {taxChoiceText(tax)}
            </option>
          ))}
        </Select>
      </Field>
    </>
  );
}

/**
 * Category and brand are free text with suggestions, so a name that is not in the lists can be
 * typed as well.
 */
function GroupingFields({ catalogue: { categories, products }, draft: { text } }: FieldsProps) {
  // The form is drawn again at each key typed, while these options depend on the catalogue alone.
  // The memo avoids collecting the brands of all products each time. The two ids must stay the
  // same as the `list` of the inputs below.
  const suggestions = useMemo(
    () => (
      <>
        <datalist id="kavru-categories">
          {categories.map(({ categoryId, nameFr }) => (
            <option key={categoryId} value={nameFr} />
          ))}
        </datalist>
        <datalist id="kavru-brands">
          {brandsOf(products).map((brand) => (
            <option key={brand} value={brand} />
          ))}
        </datalist>
      </>
    ),
    [categories, products],
  );
  return (
    <>
      <Field
        label={translate('Catégorie')}
        hint={translate('Facultatif. Une nouvelle catégorie est créée automatiquement.')}
      >
        <Input dir="auto" list="kavru-categories" {...text('categoryName')} />
      </Field>
      <Field label={translate('Marque')} hint={translate('Facultatif.')}>
        <Input dir="auto" list="kavru-brands" maxLength={BRAND_MAX} {...text('brand')} />
      </Field>
      {suggestions}
    </>
  );
}

/**
 * The warranty appears once a tracking is chosen. Back at the empty option it is hidden but keeps
 * its text, and `isTracked` then keeps it out of both the check and the request.
 */
function PieceFields({ values: { serialTracking }, text, typed }: Draft<ProductDraft>) {
  // Three characters still allow up to 999 months. The real limit is in `productProblem`, which
  // takes 120 and refuses 121.
  return (
    <>
      <Field
        label={translate("Nom de l'unité")}
        hint={translate('Ex. boîte, sac, bouteille — remplace « pce ».')}
      >
        <Input dir="auto" maxLength={UNIT_LABEL_MAX} placeholder={UNIT_LABELS.piece} {...text('unitLabel')} />
      </Field>
      <Field
        label={translate('Suivi par numéro de série')}
        hint={
          serialTracking === 'imei'
            ? translate('15 chiffres, vérifiés à la saisie.')
            : translate('Un numéro par article, à la réception et à la vente.')
        }
      >
        <Select {...text('serialTracking')}>
          <option value="">{translate('Non suivi')}</option>
          <option value="serial">{translate('Numéro de série')}</option>
          <option value="imei">{translate('IMEI (téléphone)')}</option>
        </Select>
      </Field>
      {serialTracking !== '' && (
        <AmountField
          label={translate('Garantie (mois)')}
          hint={translate('Facultatif. Imprimée sur le ticket avec chaque numéro.')}
          scale={0}
          inputMode="numeric"
          maxLength={3}
          placeholder="12"
          {...typed('warrantyMonths')}
        />
      )}
    </>
  );
}

function CodeFields({ text, change }: Draft<ProductDraft>) {
  /** Scanned again, a code must not stand behind itself: no scan would find the product. */
  function keepLastScan({ nativeEvent }: KeyboardEvent): void {
    const barcode = scannedCode(nativeEvent);
    // Replaces the whole field instead of adding to it: with `123` there, a new scan of `123`
    // leaves `123`, not `123123`. Without a scan the key is left to the input.
    if (barcode !== undefined) change({ barcode });
  }
  // Only the main code has the scan handler. The other codes are plain text, which `productEdit`
  // splits at spaces, line breaks, commas and semicolons, so the hint's one per line is not a
  // must.
  return (
    <>
      <Field
        label={translate('Code-barres')}
        hint={translate('Facultatif. Scanné en caisse.')}
        className="col-start-1"
      >
        <Input mono dir="ltr" autoComplete="off" onKeyDown={keepLastScan} {...text('barcode')} />
      </Field>
      <Field
        label={translate('Autres codes-barres')}
        hint={translate('Un par ligne — par exemple le même produit chez un autre fournisseur.')}
        className="row-span-2"
      >
        <TextArea dir="ltr" className="numeric" spellCheck={false} {...text('extraBarcodes')} />
      </Field>
      <Field
        label={translate('Code balance')}
        hint={translate('Code article imprimé par la balance dans les étiquettes à prix ou poids intégré.')}
      >
        <Input mono dir="ltr" inputMode="numeric" autoComplete="off" {...text('scaleCode')} />
      </Field>
    </>
  );
}

/**
 * All three may stay empty: `productProblem` lets blank ones pass and `productEdit` sends null for
 * them. It needs the whole `values` because `costScale` compares two fields.
 */
function PurchaseFields({ values, typed }: Draft<ProductDraft>) {
  // The scales here have to be those of `productProblem`, or a field would take what the save
  // refuses. The one for the cost can change while typing: a stored `3,3333` has the finer scale
  // until its text differs, and gets it back when the same text is restored.
  return (
    <>
      <AmountField
        label={translate("Coût d'achat ({currency})", { currency: currencyUnit() })}
        hint={translate('Pour les marges, jamais utilisé en caisse.')}
        scale={costScale(values)}
        {...typed('costBasis')}
      />
      <AmountField
        label={translate('Unités par carton')}
        hint={translate('Vente au carton.')}
        scale={0}
        inputMode="numeric"
        {...typed('cartonSize')}
      />
      <AmountField
        label={translate('Seuil de réapprovisionnement')}
        hint={translate('Alerte de stock uniquement, ne bloque jamais une vente.')}
        scale={QUANTITY_SCALE}
        {...typed('reorderThreshold')}
      />
    </>
  );
}
