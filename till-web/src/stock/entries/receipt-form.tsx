/*
 * Takes in a delivery of one product. The parent owns the draft and supplies packs and suppliers;
 * the form finds the chosen pack, words its labels to suit, and leaves building and posting to
 * `useStockBooking`. Quantity and price stay in the draft as typed, in packs or in units, and
 * `receiptOf` is given the pack along with them to tell which is meant.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Product } from '../../api/records/catalogue.ts';
import { currencyUnit } from '../../format/locale.ts';
import { unitAbbreviation } from '../../format/units.ts';
import { translate } from '../../language/translate.ts';
import { SerialListField } from '../../serials/serial-list-field.tsx';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { Field, FormGrid, Input } from '../../ui/forms/fields.tsx';
import type { Draft } from '../../ui/forms/use-draft.ts';
import { LotEntryFields } from './lot-fields.tsx';
import { PackEquivalentLine, PackSelect, type PurchasePack, packFieldLabels } from './pack-fields.tsx';
import {
  EMPTY_RECEIPT,
  type ReceiptDraft,
  receiptOf,
  type SupplierName,
  TYPED_COST_SCALE,
} from './stock-entries.ts';
import { SupplierSelect } from './supplier-select.tsx';
import { useStockBooking } from './use-stock-booking.ts';

export function ReceiptForm({
  product,
  draft,
  packs,
  suppliers,
  onChanged,
}: {
  product: Product;
  draft: Draft<ReceiptDraft>;
  /**
   * Expected to fit the product already, as `packsForProduct` returns them: neither the unit nor
   * whether a pack is active is looked at here.
   */
  packs: readonly PurchasePack[];
  suppliers: readonly SupplierName[];
  onChanged: () => void;
}) {
  const { values, change, text, typed } = draft;
  const { serialTracking, unit } = product;
  // Numbered units are counted and priced one by one.
  const offered = serialTracking ? [] : packs;
  // Looked up among the packs on offer, so an empty choice, a pack no longer offered or a product
  // with numbered units all end in undefined, which means the product's own unit.
  const pack = offered.find(({ packId }) => packId === values.packId);
  // The same two fields hold packs or units depending on the choice, and switching does not
  // convert what was typed. The labels have to follow, or 2 cartons could be read as 2 pieces.
  const labels = pack
    ? packFieldLabels(pack)
    : {
        count: translate('Quantité reçue ({unit})', { unit: unitAbbreviation(product) }),
        price: translate('Coût unitaire ({currency})', { currency: currencyUnit() }),
      };
  const { form, dialog } = useStockBooking({
    subject: `receipt ${product.productId}`,
    // The pack must be the one the labels and the equivalent line use, otherwise something other
    // than what was shown would be booked.
    build: () => receiptOf(product, values, pack),
    post: tillApi.receiveStock,
    success: translate('Réception enregistrée.'),
    // Empties the parent's draft after a booking, so that the same delivery does not stay filled
    // in.
    onDone: () => change(EMPTY_RECEIPT),
    onChanged,
  });

  return (
    <>
      <ActionForm action={translate('Enregistrer la réception')} {...form}>
        <FormGrid>
          <PackSelect
            className="col-span-full"
            packs={offered}
            packId={values.packId}
            unit={unit}
            onChange={(packId) => change({ packId })}
          />
          {serialTracking ? (
            <SerialListField kind={serialTracking} {...typed('serialText')} />
          ) : (
            <AmountField label={labels.count} scale={QUANTITY_SCALE} {...typed('quantity')} />
          )}
          <AmountField
            label={labels.price}
            hint={translate('Facultatif.')}
            scale={TYPED_COST_SCALE}
            {...typed('unitCost')}
          />
          {pack && (
            <PackEquivalentLine pack={pack} count={values.quantity} price={values.unitCost} unit={unit} />
          )}
          {product.trackLots && <LotEntryFields value={values} onChange={change} />}
          <Field
            label={translate('Fournisseur')}
            hint={suppliers.length === 0 && translate('Aucun fournisseur enregistré (page Fournisseurs).')}
          >
            <SupplierSelect suppliers={suppliers} {...text('supplierId')} />
          </Field>
          <Field label={translate('Note')}>
            <Input dir="auto" placeholder={translate('Livraison hebdomadaire')} {...text('note')} />
          </Field>
        </FormGrid>
      </ActionForm>
      {dialog}
    </>
  );
}
