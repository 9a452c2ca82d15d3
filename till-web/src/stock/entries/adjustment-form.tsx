/*
 * Corrects the stock of one product after a count, a loss or a breakage. The parent owns the
 * draft; the form settles which lot is meant, shows the fields that fit the product and the
 * reason, and lets `useStockBooking` build and post the request. The lot on display and the lot
 * that is posted come from the same `lotId`, so they cannot differ. A refusal that asks for an
 * ingredient count adds a button leading to the count sheet, for those who have the right to it.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Product } from '../../api/records/catalogue.ts';
import type { Lot } from '../../api/records/stock.ts';
import { ApiError } from '../../api/request.ts';
import { sessionHas, useSession } from '../../api/session.ts';
import { formatQuantity, positiveMinorUnits, toMinorUnits } from '../../format/money.ts';
import { unitAbbreviation } from '../../format/units.ts';
import { translate } from '../../language/translate.ts';
import { SerialListField } from '../../serials/serial-list-field.tsx';
import { InStockSerialPicker } from '../../serials/units-picker.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { Field, FormGrid, Input, Select } from '../../ui/forms/fields.tsx';
import type { Draft } from '../../ui/forms/use-draft.ts';
import { openRecipesTab } from '../recipes-tab.ts';
import {
  type AdjustmentDraft,
  addsStock,
  adjustmentOf,
  EMPTY_ADJUSTMENT,
  presumedLot,
  stockAfter,
} from './stock-entries.ts';
import { useStockBooking } from './use-stock-booking.ts';

interface AdjustmentProps {
  product: Product;
  /**
   * The product's whole stock as a decimal string, from which the hint below the quantity is
   * worked out. The stock of a single lot is in `lots`.
   */
  onHand: string;
  draft: Draft<AdjustmentDraft>;
  /** Absent while they are read: what is booked before would belong to none. */
  lots: readonly Lot[] | undefined;
  /** The lot for whose sake the product was opened, if any. */
  openedFor: string | null;
  /** Grows with every change of the stock: the units are then read again. */
  revision: number;
}

/**
 * `lots` falls back to an empty list so that the fields can be drawn during loading, while `ready`
 * looks at the original prop. An empty list therefore means a product without lots and can be
 * saved; undefined means that they are still being read.
 */
export function AdjustmentForm({ onChanged, ...fields }: AdjustmentProps & { onChanged: () => void }) {
  const { product, draft, lots = [], openedFor } = fields;
  const { me } = useSession();
  // The lot picked by hand comes first, then the presumed one, then none. The operator has to be
  // `??`: picking "Sans lot" stores an empty string, which must count as a choice and not bring
  // the presumed lot back.
  const lotId = draft.values.lotId ?? presumedLot(lots, draft.values, openedFor)?.lotId ?? '';
  const [needsCountSheet, setNeedsCountSheet] = useState(false);
  const { form, dialog } = useStockBooking({
    subject: `adjustment ${product.productId}`,
    // Each attempt first takes away the count sheet button left by an earlier refusal. The lot is
    // then put in explicitly, because a presumed lot is shown in the field without ever being
    // written to the draft.
    build() {
      setNeedsCountSheet(false);
      return adjustmentOf(product, { ...draft.values, lotId });
    },
    post: tillApi.adjustStock,
    success: translate('Ajustement enregistré.'),
    // The draft lives in the parent and would outlast the booking, so it is emptied here to keep
    // the same adjustment from standing ready for a second one.
    onDone: () => draft.change(EMPTY_ADJUSTMENT),
    onRefused: (error) =>
      void setNeedsCountSheet(error instanceof ApiError && error.code === 'ingredient_count_required'),
    onChanged,
  });
  return (
    <>
      <ActionForm action={translate("Enregistrer l'ajustement")} ready={fields.lots !== undefined} {...form}>
        <AdjustmentFields {...fields} lots={lots} lotId={lotId} />
      </ActionForm>
      {needsCountSheet && sessionHas(me, 'stock.recall') && (
        <Button size="touch" className="mt-2 w-full" onClick={() => openRecipesTab('inventaire')}>
          {translate("Ouvrir la feuille d'inventaire")}
        </Button>
      )}
      {dialog}
    </>
  );
}

/**
 * Three ways to say how much: a quantity for ordinary products, a typed list of numbers when
 * numbered units are added, and a choice among those in stock when they are removed. The direction
 * is asked for a count only. `revision` is the picker's key, so a change of the stock mounts it
 * anew. Inside the list of lots, `lotId` and `onHand` are those of the lot, which is why the
 * selected one is called `shownLotId`.
 */
function AdjustmentFields({
  product,
  onHand,
  draft,
  lots,
  lotId: shownLotId,
  revision,
}: AdjustmentProps & { lots: readonly Lot[]; lotId: string }) {
  const { values, change, text, typed } = draft;
  return (
    <FormGrid>
      <Field label={translate('Motif')} className="col-span-full">
        <Select
          value={values.reason}
          onChange={({ target }) => change({ reason: target.value as AdjustmentDraft['reason'] })}
        >
          <option value="count">{translate('Inventaire (correction après comptage)')}</option>
          <option value="waste">{translate('Perte (périmé, invendable)')}</option>
          <option value="damage">{translate('Casse')}</option>
        </Select>
      </Field>
      {values.reason === 'count' && (
        <Field label={translate('Sens')}>
          <Select
            value={values.direction}
            onChange={({ target }) => change({ direction: target.value === 'plus' ? 'plus' : 'minus' })}
          >
            <option value="minus">{translate('Retirer du stock')}</option>
            <option value="plus">{translate('Ajouter au stock')}</option>
          </Select>
        </Field>
      )}
      {!product.serialTracking ? (
        <AmountField
          label={translate('Quantité ({unit})', { unit: unitAbbreviation(product) })}
          hint={quantityHint(product, onHand, values)}
          scale={QUANTITY_SCALE}
          {...typed('quantity')}
        />
      ) : addsStock(values) ? (
        <SerialListField
          kind={product.serialTracking}
          label={translate('Numéros retrouvés (un par ligne)')}
          {...typed('serialText')}
        />
      ) : (
        <div className="col-span-full">
          <InStockSerialPicker
            key={revision}
            productId={product.productId}
            chosen={values.chosenSerials}
            onChange={(chosenSerials) => change({ chosenSerials })}
          />
        </div>
      )}
      {product.trackLots && (
        <Field
          label={translate('Lot')}
          hint={translate('Le lot compté ou retiré (par exemple un lot périmé).')}
          error={lotShortage(
            lots.find(({ lotId }) => lotId === shownLotId),
            values,
          )}
        >
          <Select value={shownLotId} onChange={({ target }) => change({ lotId: target.value })}>
            <option value="">{translate('Sans lot')}</option>
            {lots.map(({ lotId, lotNumber, onHand }) => (
              <option key={lotId} value={lotId}>
                {lotNumber} — {formatQuantity(onHand)}
              </option>
            ))}
          </Select>
        </Field>
      )}
      <Field label={translate('Note')}>
        <Input dir="auto" {...text('note')} />
      </Field>
    </FormGrid>
  );
}

/** Said, not refused: the goods are there, and perhaps the books of the lot are wrong. */
function lotShortage(lot: Lot | undefined, draft: AdjustmentDraft): string | undefined {
  // Null when the draft adds stock or holds no positive quantity, and then there is nothing to
  // compare. Both sides are whole numbers at the same scale, so no fraction is lost: with 2 in the
  // lot, removing 2 passes and removing 3 brings the message.
  const removed = addsStock(draft) ? null : positiveMinorUnits(draft.quantity, QUANTITY_SCALE);
  if (!lot || removed === null || removed <= toMinorUnits(lot.onHand, QUANTITY_SCALE)) return undefined;
  return translate("Ce lot n'a que {quantity} en stock : retirez le reste d'un autre lot.", {
    quantity: formatQuantity(lot.onHand),
  });
}

/** Whoever has counted a shelf is about to type all that stands there. */
function quantityHint(product: Product, onHand: string, draft: AdjustmentDraft): string | undefined {
  // Without a usable result, a count still gets advice on what to type. If the books say 10 and
  // the shelf holds 12, the entry is 2 with "Ajouter au stock", not 12. Once the result is known,
  // it is shown instead, so that a total typed by mistake stands out.
  const after = stockAfter(onHand, draft);
  if (after === null) {
    return draft.reason === 'count' ? translate("L'écart constaté, pas le total compté.") : undefined;
  }
  return translate('Stock ensuite : {quantity} {unit}', {
    quantity: formatQuantity(after),
    unit: unitAbbreviation(product),
  });
}
