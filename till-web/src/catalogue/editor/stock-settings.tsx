/*
 * Edits the stock settings of an existing product in a form of its own. `settingsOf` turns the
 * product into a draft, `problemOf` checks it, and the save sends up to two requests: the
 * settings, then the place in a family. Each answer goes to `onStored`, so the list shows the
 * first even if the second fails. `useEditorPart` gets the draft and the submit function, which
 * lets the drawer's main button save this section too.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { useApiData } from '../../api/api-data.ts';
import { lotsApi } from '../../api/calls/lots-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Product, ProductFamily } from '../../api/records/catalogue.ts';
import { decimalForField, decimalToSend, isDecimalInput } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { type EditorParts, useEditorPart } from '../../products/editor-parts.ts';
import { SupplierSelect } from '../../stock/entries/supplier-select.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Input, Select } from '../../ui/forms/fields.tsx';
import { CardRefusal } from '../../ui/forms/setting-card.tsx';
import { type Draft, useDraft } from '../../ui/forms/use-draft.ts';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { assertNoFault } from '../../ui/sending/input-problem.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';

type Settings = ReturnType<typeof settingsOf>;

/**
 * Missing values become empty text, since inputs and selects work with strings. Here an empty
 * `familyId` means no family, and an empty `preferredSupplierId` no usual supplier.
 */
function settingsOf(product: Product) {
  return {
    trackLots: product.trackLots,
    stockMin: decimalForField(product.stockMin),
    stockMax: decimalForField(product.stockMax),
    preferredSupplierId: product.preferredSupplierId ?? '',
    contentQty: decimalForField(product.contentQty),
    contentUnit: (product.contentUnit ?? '') as string,
    familyId: product.familyId ?? '',
    attributes: product.variantAttributes ?? {},
  };
}

/**
 * Gives the first problem, or `undefined` when the draft may be sent.
 */
function problemOf({ stockMin, stockMax, contentQty, contentUnit }: Settings): string | undefined {
  // All the quantities are optional, so empty text is not a fault.
  const isUnreadable = (text: string) => text !== '' && !isDecimalInput(text, QUANTITY_SCALE);
  if (isUnreadable(stockMin) || isUnreadable(stockMax))
    return translate('Quantité minimum/maximum invalide.');
  if (isUnreadable(contentQty)) return translate('Contenance invalide.');
  // Equal means both empty or both filled, which is fine. `1,5` without a unit compares false with
  // true and falls through to the message.
  if ((contentQty === '') === (contentUnit === '')) return undefined;
  return translate('Indiquez la contenance et son unité, ou aucune des deux.');
}

/** Lots, the quantities to order by, the content for the shelf label, and the product's place in a family. */
export function StockSettingsSection({ product, parts }: { product: Product; parts: EditorParts }) {
  const draft = useDraft(() => settingsOf(product));
  // While the families load the list is empty and no attribute inputs are drawn. The draft still
  // holds the stored `familyId`, so a save in the meantime does not lose it.
  const families = useApiData(lotsApi.families).data?.families ?? [];

  // `stored` and `saved` are declared further down, because `useEditorPart` needs `form.submit`
  // first. That works since these functions run on a submit, after the render has set both; they
  // must not be called while rendering.
  const form = useSubmit(
    async () => {
      // Stands before both requests, so that a fault in the content is found before anything is
      // stored.
      assertNoFault(problemOf(draft.values));
      // The family and its attributes are taken out because they go with the second request. What
      // remains in `settings` is sent as it is; the three quantities are converted first.
      const { familyId, attributes, stockMin, stockMax, contentQty, ...settings } = draft.values;
      const changed = await lotsApi.saveStockSettings(product.productId, {
        ...settings,
        stockMin: decimalToSend(stockMin),
        stockMax: decimalToSend(stockMax),
        contentQty: decimalToSend(contentQty),
      });
      // The settings stay saved when the variant is refused.
      parts.onStored(() => changed);
      // A product that had no family and gets none needs no second request. One that leaves its
      // family does, with null as the family. One that stays also does, since its attributes may
      // have changed.
      if (familyId === '' && stored.familyId === '') return true;
      return lotsApi
        .assignVariant(product.productId, familyId || null, attributes)
        .then((variant) => parts.onStored(() => variant));
    },
    { success: translate('Réglages de stock enregistrés.'), onDone: () => saved() },
  );
  const { stored, saved } = useEditorPart(parts, draft.values, form.submit);

  // Stands beside the product form and not inside it, as HTML does not allow nested forms. The
  // content fields depend on the unit of the stored product, so choosing another unit in the form
  // above does not show or hide them until that is saved.
  return (
    <form noValidate className="grid grid-cols-1 gap-3 border-line border-t pt-4" onSubmit={form.submit}>
      <SubsectionTitle>{translate('Stock, lots et variante')}</SubsectionTitle>
      <FormGrid>
        <SupplyFields {...draft} />
        {product.unit === 'piece' && <ContentFields {...draft} />}
        <VariantFields draft={draft} families={families} />
      </FormGrid>
      {form.refusal && <CardRefusal>{form.refusal}</CardRefusal>}
      <Button type="submit" size="touch" loading={form.busy}>
        {translate('Enregistrer les réglages de stock')}
      </Button>
    </form>
  );
}

function SupplyFields({ values, change, text, typed }: Draft<Settings>) {
  // Empty until the suppliers are loaded; the chosen id is kept in the draft, not in this list.
  const suppliers = useApiData(tillApi.suppliers).data ?? [];
  return (
    <>
      <CheckField
        className="col-span-full"
        checked={values.trackLots}
        onChange={({ target }) => change({ trackLots: target.checked })}
      >
        {translate('Suivi des lots et péremptions')}
        <span className="block text-ink-soft text-xs">
          {translate(
            "Chaque réception indique un lot ; les ventes prennent d'abord le lot qui périme le plus tôt.",
          )}
        </span>
      </CheckField>
      <AmountField
        label={translate('Stock minimum')}
        hint={translate('Déclenche une suggestion de commande.')}
        scale={QUANTITY_SCALE}
        {...typed('stockMin')}
      />
      <AmountField
        label={translate('Stock maximum')}
        hint={translate('Quantité visée après commande.')}
        scale={QUANTITY_SCALE}
        {...typed('stockMax')}
      />
      <Field label={translate('Fournisseur habituel')} className="col-span-full">
        <SupplierSelect suppliers={suppliers} {...text('preferredSupplierId')} />
      </Field>
    </>
  );
}

/**
 * The two fields belong together, such as `1,5` with `L`. The dash stands for the empty unit, and
 * `problemOf` refuses one without the other.
 */
function ContentFields({ text, typed }: Draft<Settings>) {
  return (
    <>
      <AmountField
        label={translate('Contenance')}
        hint={translate("Pour le prix au kilo/litre de l'étiquette.")}
        scale={QUANTITY_SCALE}
        placeholder="1,5"
        {...typed('contentQty')}
      />
      <Field label={translate('Unité de contenance')}>
        <Select {...text('contentUnit')}>
          <option value="">—</option>
          <option value="kg">{translate('kg')}</option>
          <option value="L">{translate('L')}</option>
        </Select>
      </Field>
    </>
  );
}

/**
 * The chosen family decides which attribute inputs follow, one for each of its attribute names.
 */
function VariantFields({
  draft: { values, change, text },
  families,
}: {
  draft: Draft<Settings>;
  families: readonly ProductFamily[];
}) {
  // Undefined for an independent product and while the families load; no attribute input is drawn
  // then.
  const family = families.find(({ familyId }) => familyId === values.familyId);
  // A map finds only what was stored. Reading the plain object by a name such as `constructor`
  // would give an inherited member instead of nothing.
  const typedValues = new Map(Object.entries(values.attributes));
  // An attribute is written over a copy of the others, as `change` replaces `attributes` as a
  // whole: with `Taille` at `M`, typing a `Couleur` keeps the `M`.
  return (
    <>
      <Field
        label={translate('Famille (variante)')}
        hint={translate(
          'Ex. T-shirt en plusieurs tailles : chaque variante garde son SKU, son prix et son stock.',
        )}
        className="col-span-full"
      >
        <Select {...text('familyId')}>
          <option value="">{translate('Produit indépendant')}</option>
          {families.map(({ familyId, nameFr }) => (
            <option key={familyId} value={familyId}>
              {nameFr}
            </option>
          ))}
        </Select>
      </Field>
      {family?.attributeNames.map((name) => (
        <Field key={name} label={<bdi>{name}</bdi>}>
          <Input
            dir="auto"
            value={typedValues.get(name) ?? ''}
            onChange={({ target }) => change({ attributes: { ...values.attributes, [name]: target.value } })}
          />
        </Field>
      ))}
    </>
  );
}
