/*
 * Draws the forms for a new purchase order and for a delivery without one. Both keep supplier,
 * note and lines in a draft and share the line editor, but differ in the rules they hand to it.
 * The same rules are used again when the request is built, so what the fields ask for and what is
 * accepted stay in step. Building the request is also the check of the input: `supplierToSend` and
 * `goodsOfLines` throw an `InputProblem` for whatever is missing or unreadable.
 */
import { purchasingApi, type SupplierBalance } from '../api/calls/purchasing-api.ts';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { localizedName, translate } from '../language/translate.ts';
import { useIngredientPacks } from '../stock/entries/pack-fields.tsx';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { Field, FormGrid } from '../ui/forms/fields.tsx';
import { SelectField } from '../ui/forms/select-field.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Alert } from '../ui/notices.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { useSubmitWithId } from '../ui/sending/use-submit-with-id.ts';
import { useToast } from '../ui/toasts.tsx';
import { NoteField } from './goods-fields.tsx';
import { emptyPurchaseLine, goodsOfLines, type PurchaseLine } from './purchase-lines.ts';
import { PurchaseLinesEditor } from './purchase-lines-editor.tsx';
import { useSupplierReceipt } from './use-supplier-receipt.ts';

// The two documents that begin on an empty sheet: an order, and a delivery that follows none.

interface NewDocumentProps {
  suppliers: readonly SupplierBalance[];
  products: readonly StockedProduct[];
  onClose: () => void;
}

/**
 * The first supplier is chosen beforehand. With no suppliers the id is empty, which
 * `supplierToSend` refuses on sending. One blank line is there from the start, as `goodsOfLines`
 * refuses a document without lines.
 */
function emptyDocument(suppliers: readonly SupplierBalance[]) {
  const lines: readonly PurchaseLine[] = [emptyPurchaseLine()];
  return { supplierId: suppliers[0]?.supplierId ?? '', note: '', lines };
}

/**
 * Creates the order as a draft and hands its id to `onCreated`. Optional fields are kept as empty
 * strings while typed and go out as null, the note also when it holds nothing but spaces.
 */
export function NewOrderDrawer({
  suppliers,
  products,
  onClose,
  onCreated,
}: NewDocumentProps & { onCreated: (poId: string) => void }) {
  const toast = useToast();
  const draft = useDraft(() => ({ ...emptyDocument(suppliers), expectedDate: '' }));
  const { supplierId, expectedDate, note, lines } = draft.values;
  // Without `costRequired` a blank cost is sent as null. Without `serialMode` a product with
  // serial numbers is counted by its typed quantity, since the units themselves are not known when
  // ordering.
  const rules = { products, packs: useIngredientPacks() };
  const booking = useSubmitWithId({
    // The supplier is checked before the lines, so with both missing the user hears of the
    // supplier first. The cost is renamed on the way: `goodsOfLines` gives `unitCost`, an order
    // calls it `unitCostExpected`.
    request: (poId) => ({
      poId,
      supplierId: supplierToSend(supplierId),
      expectedDate: expectedDate || null,
      note: note.trim() || null,
      lines: goodsOfLines(lines, rules).map(({ productId, quantity, unitCost }) => ({
        productId,
        quantity,
        unitCostExpected: unitCost,
      })),
    }),
    post: purchasingApi.createPurchaseOrder,
    recordedAt: (order) => order.createdAt,
    shown: ({ number }) => number,
    onRecorded({ poId, number }) {
      toast(translate('Bon de commande {n} créé (brouillon).', { n: number }));
      onCreated(poId);
    },
  });

  return (
    <FormDialog
      {...booking}
      drawer
      buttonOnly
      width={520}
      title={translate('Nouveau bon de commande')}
      action={translate('Créer le brouillon')}
      onClose={onClose}
    >
      <FormGrid>
        <SupplierField suppliers={suppliers} {...draft.typed('supplierId')} />
        <Field label={translate('Livraison prévue le')} hint={translate('Facultatif.')}>
          <DateField {...draft.typed('expectedDate')} />
        </Field>
      </FormGrid>
      <PurchaseLinesEditor
        lines={lines}
        onChange={(changed) => draft.change({ lines: changed })}
        rules={rules}
        costLabel={translate('Coût unitaire prévu (HT)')}
      />
      <NoteField {...draft.text('note')} />
    </FormDialog>
  );
}

/**
 * Books goods in at once, with no order to compare them with. Products tracked by lot that stand
 * on a line are named in a warning; since the product list is filtered and not the lines, a
 * product on two lines is named once.
 */
export function DirectReceiptDrawer({ suppliers, products, onClose }: NewDocumentProps) {
  const draft = useDraft(() => emptyDocument(suppliers));
  const { supplierId, note, lines } = draft.values;
  // Stricter than for an order: a blank cost is refused, and a product with serial tracking is
  // counted by the numbers typed for it, three numbers making a quantity of 3. `as const` keeps
  // `in` a literal, as `LineRules` demands.
  const rules = { products, packs: useIngredientPacks(), costRequired: true, serialMode: 'in' } as const;
  // There is no lot to type here, and the till takes these products in by their lot only.
  const inLots = products.filter(
    ({ productId, trackLots }) => trackLots && lines.some((line) => line.productId === productId),
  );
  // The hook gives two things to draw: the props of the form, and a dialog of its own that has to
  // be rendered beside the form.
  const { booking, imeiDialog } = useSupplierReceipt(
    (receiptId) => ({
      receiptId,
      supplierId: supplierToSend(supplierId),
      note: note.trim() || null,
      lines: goodsOfLines(lines, rules),
    }),
    onClose,
  );

  return (
    <>
      <FormDialog
        {...booking}
        drawer
        buttonOnly
        width={520}
        title={translate('Réception sans commande')}
        action={translate('Enregistrer la réception')}
        onClose={onClose}
      >
        <SupplierField suppliers={suppliers} {...draft.typed('supplierId')} />
        <PurchaseLinesEditor
          lines={lines}
          onChange={(changed) => draft.change({ lines: changed })}
          rules={rules}
          costLabel={translate('Coût unitaire (HT)')}
        />
        {inLots.map((product) => (
          <Alert key={product.productId} tone="warn">
            {translate(
              '{name} : produit suivi par lot. Réceptionnez-le par un bon de commande ou depuis la page Stock.',
              { name: localizedName(product) },
            )}
          </Alert>
        ))}
        <NoteField placeholder={translate('N° de bon de livraison…')} {...draft.text('note')} />
      </FormDialog>
      {imeiDialog}
    </>
  );
}

function SupplierField({
  suppliers,
  ...choice
}: Pick<NewDocumentProps, 'suppliers'> & { value: string; onChange: (supplierId: string) => void }) {
  // `as const` makes each entry a pair of id and name and not an array of any length.
  const options = suppliers.map(({ supplierId, displayName }) => [supplierId, displayName] as const);
  return <SelectField label={translate('Fournisseur')} options={options} {...choice} />;
}

/**
 * The empty string stands for no choice. Throwing here keeps it from ever being sent as an id.
 */
function supplierToSend(supplierId: string): string {
  if (supplierId === '') throw new InputProblem(translate('Choisissez un fournisseur.'));
  return supplierId;
}
