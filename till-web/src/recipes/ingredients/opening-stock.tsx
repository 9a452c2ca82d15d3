/*
 * Lets the user book the stock already on the shelf as a priced receipt. The typed count and price
 * go through openingReceipt, which converts them from packs to stock units and insists on a price.
 * The result is sent with tillApi.receiveStock under an id from useRepeatableRequest. After a
 * success, and also after a refusal, onDone lets the caller refresh.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { tillApi } from '../../api/calls/till-api.ts';
import { currencyUnit } from '../../format/locale.ts';
import { UNIT_LABELS } from '../../format/units.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { PackSelect, packFieldLabels } from '../../stock/entries/pack-fields.tsx';
import { packPurchaseToUnits } from '../../stock/entries/pack-quantities.ts';
import { movementShown } from '../../stock/entries/use-stock-booking.ts';
import { SectionForm } from '../../ui/dialogs/drawer-section.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { FormGrid } from '../../ui/forms/fields.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { unlessProblem } from '../../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../../ui/sending/repeatable-request.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { activeUnitPacks, ONE_STOCK_UNIT } from '../purchase-packs.ts';
import { type Checked, refused } from '../quantities.ts';
import type { IngredientSectionProps } from './ingredient-flags.tsx';

/** Stored with the receipt, and the same that the engine writes for a new ingredient. */
const OPENING_NOTE = 'Stock de départ';
/**
 * Marked for translation here because it is returned as a problem and not shown on the spot.
 */
const NO_PRICE = markTranslatable('Indiquez le prix pour démarrer le coût moyen.');

/**
 * The factor says how many stock units one counted item holds. A count of 2 with a factor of
 * "5.000" stands for 10 units, so quantity and unitCost no longer refer to packs.
 */
function openingReceipt(
  typed: { count: string; price: string },
  factor: string,
): Checked<{ quantity: string; unitCost: string }> {
  const purchase = packPurchaseToUnits(typed, factor);
  if ('problem' in purchase) return purchase;
  const { quantity, unitCost } = purchase;
  // A null unitCost means that no price was given. The conversion lets that pass, but an average
  // cost cannot start from it, so it is refused here.
  return unitCost === null ? refused(NO_PRICE) : { quantity, unitCost };
}

/** A first receipt with a price, from which the average cost starts. */
export function OpeningStockSection({ ingredient, onDone }: IngredientSectionProps) {
  const { productId, unit } = ingredient;
  const packs = activeUnitPacks(ingredient.packs, unit);
  // The first active pack is preselected. An empty packId matches no pack, and the amounts then
  // count in the stock unit itself.
  const draft = useDraft(() => ({ packId: packs[0]?.packId ?? '', count: '', price: '' }));
  const pack = packs.find(({ packId }) => packId === draft.values.packId);
  // The product is part of the key, so receipts of different ingredients are not taken for repeats
  // of each other.
  const request = useRepeatableRequest(`receipt ${productId}`);
  const form = useSubmit(
    () => {
      // Checked before the request is booked, so a bad amount or a missing price sends nothing.
      // Without a pack, ONE_STOCK_UNIT makes the typed count the quantity.
      const receipt = unlessProblem(openingReceipt(draft.values, pack?.factor ?? ONE_STOCK_UNIT));
      const opening = { productId, ...receipt, note: OPENING_NOTE };
      return request.book((id) => tillApi.receiveStock(opening, id), movementShown);
    },
    {
      typed: draft.values,
      success: translate('Stock de départ enregistré.'),
      // Empties the amounts but keeps the chosen pack. The reload is started without waiting for
      // it.
      onDone() {
        draft.change({ count: '', price: '' });
        void onDone();
      },
      // If the receipt was booked and only its answer got lost, this section is gone after the reload.
      onRefused: () => void onDone(),
    },
  );
  const words = { unit: UNIT_LABELS[unit], currency: currencyUnit() };
  // With a pack chosen the labels speak of that pack, otherwise of the stock unit, matching the
  // factor used on submit.
  const labels = pack
    ? packFieldLabels(pack)
    : {
        count: translate('Quantité ({unit})', words),
        price: translate('Prix par {unit} ({currency})', words),
      };

  return (
    <SectionForm
      title={translate('Stock de départ')}
      sub={translate(
        'Aucune réception chiffrée encore : saisissez le stock présent et son prix pour que le coût moyen démarre juste.',
      )}
      action={translate('Enregistrer le stock de départ')}
      form={form}
    >
      <FormGrid>
        <PackSelect
          className="col-span-full"
          packs={packs}
          unit={unit}
          packId={pack?.packId ?? ''}
          onChange={(packId) => draft.change({ packId })}
        />
        <AmountField label={labels.count} scale={QUANTITY_SCALE} {...draft.typed('count')} />
        <AmountField label={labels.price} scale={2} {...draft.typed('price')} />
      </FormGrid>
    </SectionForm>
  );
}
