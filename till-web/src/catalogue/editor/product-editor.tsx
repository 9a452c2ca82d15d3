import { useId, useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Catalogue, Product } from '../../api/records/catalogue.ts';
import { isRefusal } from '../../api/request.ts';
import { useLocale, vatRatesOf } from '../../format/locale.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { type EditorParts, useEditorPart } from '../../products/editor-parts.ts';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { FormFooter } from '../../ui/forms/form-footer.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { assertNoFault } from '../../ui/sending/input-problem.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import type { CafeCatalogue } from '../cafe-catalogue.ts';
import { CafeSections } from './cafe-sections.tsx';
import { productAfterSave, productDraft, productEdit, productProblem } from './product-draft.ts';
import { ProductFields } from './product-fields.tsx';
import { StockSettingsSection } from './stock-settings.tsx';

/**
 * Adds a product or changes one. Below the form of an existing one stand sections that can be saved by themselves;
 * the drawer's own button saves them too.
 */
export function ProductEditor({
  product,
  catalogue,
  cafe,
  onStored,
  onSaved,
  onClose,
}: {
  product: Product | undefined;
  catalogue: Catalogue;
  cafe: CafeCatalogue;
  onStored: EditorParts['onStored'];
  onSaved: () => void;
  onClose: () => void;
}) {
  const formId = useId();
  const { scale, pack } = useLocale();
  const { defaultRate } = vatRatesOf(pack);
  const [unsaved] = useState(() => new Map<string, () => void>());
  const parts: EditorParts = { unsaved, onStored, onSaved, onClose };
  const draft = useDraft(() => productDraft(product, catalogue.taxCategories, defaultRate));
  const { stored, saved } = useEditorPart(parts, draft.values);

  // A product that has one of these SKUs is this form's own, made by an attempt whose answer was lost.
  const [unanswered] = useState(() => new Set<string>());

  const form = useSubmit(
    async () => {
      const sku = draft.values.sku.trim();
      assertNoFault(productProblem(draft.values, scale));
      if (!product && !unanswered.has(sku)) assertNoFault(await takenSku(sku));
      // A planned price may have come into force since the list was read, and an older one would end it.
      const isPriceKept = product && draft.values.unitPrice === stored.unitPrice;
      const unitPrice = isPriceKept && (await tillApi.productOfSku(sku)).product?.basePrice;
      const edit = { ...productEdit(draft.values), ...(unitPrice && { unitPrice }) };
      const answer = await tillApi.saveProduct(edit).catch((error: unknown) => {
        if (!isRefusal(error)) unanswered.add(sku);
        throw error;
      });
      onStored((listed) => productAfterSave(listed, answer));
    },
    {
      success: product ? translate('Produit mis à jour.') : translate('Produit créé.'),
      onDone() {
        for (const saveOther of saved()) saveOther();
      },
    },
  );

  return (
    <Drawer
      title={product ? <bdi>{localizedName(product)}</bdi> : translate('Nouveau produit')}
      sub={
        product ? (
          <LeftToRight>{product.sku}</LeftToRight>
        ) : (
          translate("Visible en caisse dès l'enregistrement.")
        )
      }
      width={560}
      onClose={form.busy ? undefined : onClose}
      footer={<FormFooter {...form} form={formId} onCancel={onClose} />}
    >
      <div className="grid grid-cols-1 gap-6">
        <form id={formId} noValidate onSubmit={form.submit}>
          <ProductFields product={product} catalogue={catalogue} draft={draft} />
        </form>
        {product && <StockSettingsSection product={product} parts={parts} />}
        {product && <CafeSections product={product} cafe={cafe} parts={parts} />}
      </div>
    </Drawer>
  );
}

/** The engine finds a product by its SKU: a new one under a known SKU would overwrite that one, archived or not. */
async function takenSku(sku: string): Promise<string | undefined> {
  const { product: holder } = await tillApi.productOfSku(sku);
  if (!holder) return undefined;
  const name = localizedName(holder);
  return holder.active
    ? translate('Ce SKU est déjà celui de « {name} ».', { name })
    : translate('Ce SKU est déjà celui du produit archivé « {name} ».', { name });
}
