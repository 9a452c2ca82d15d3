/*
 * Holds the dialogs that ask for a weighed quantity, a discount or a new price. They work alike:
 * the typed text is state, a reader turns it into a value or null on each render, and submitting
 * hands the value to onDone. The forms are ready only while that value is not null, which the
 * non-null assertions in submit rely on. Initial values are read when a dialog mounts, so it must
 * be mounted anew for another line. Closing after onDone is up to the caller.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { useState } from 'react';
import { useApiData } from '../../../api/api-data.ts';
import { tillApi } from '../../../api/calls/till-api.ts';
import type { Product } from '../../../api/records/catalogue.ts';
import type { Discount } from '../../../api/records/sales.ts';
import type { PriceOverride } from '../../../basket/basket.ts';
import { amountWithUnit, currencyUnit, useLocale } from '../../../format/locale.ts';
import {
  decimalForField,
  formatDecimal,
  formatQuantity,
  fromMinorUnits,
  toMinorUnits,
} from '../../../format/money.ts';
import {
  PERCENT_SCALE,
  quantityScale,
  readDiscountValue,
  readPrice,
  readQuantity,
} from '../../../format/typed-values.ts';
import { unitAbbreviation } from '../../../format/units.ts';
import { localizedName, translate } from '../../../language/translate.ts';
import { isPricedBeforeTax } from '../../../products/before-tax.ts';
import { Button } from '../../../ui/buttons/button.tsx';
import { Modal } from '../../../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../../../ui/forms/action-form.tsx';
import { AmountField } from '../../../ui/forms/amount-input.tsx';
import { ChoiceButtons } from '../../../ui/forms/choice-buttons.tsx';
import { Field, Input } from '../../../ui/forms/fields.tsx';

/**
 * Written with a decimal point, as quantities are passed around. A touch puts one into the field
 * through decimalForField, where it can still be edited before it is added.
 */
const USUAL_QUANTITIES = ['0.250', '0.500', '1', '2'];

/** Asks how much of an article that is sold by weight or volume. */
export function WeighedQuantityDialog({
  product,
  onClose,
  onDone,
}: {
  product: Product;
  onClose: () => void;
  onDone: (quantity: string) => void;
}) {
  const { scale } = useLocale();
  const [typed, setTyped] = useState('');
  const unit = unitAbbreviation(product);
  // The one reading serves the button, the estimate and the result, so what is shown as a price
  // belongs to the quantity that would be added.
  const quantity = readQuantity(typed, product.unit);
  const price = amountWithUnit(product.unitPrice);

  return (
    <Modal title={localizedName(product)} onClose={onClose}>
      <ActionForm action={translate('Ajouter')} ready={quantity !== null} submit={() => onDone(quantity!)}>
        <AmountField
          label={translate('Quantité ({unit})', { unit })}
          hint={`${price} / ${unit}`}
          scale={quantityScale(product.unit)}
          autoFocus
          placeholder="0,000"
          className="h-14 text-2xl"
          value={typed}
          onChange={setTyped}
        />
        <div className="grid grid-cols-4 gap-2">
          {USUAL_QUANTITIES.map((usual) => (
            <Button
              key={usual}
              size="touch"
              className="px-1 text-sm sm:text-base"
              onClick={() => setTyped(decimalForField(usual))}
            >
              <span className="numeric">
                {formatQuantity(usual)} {unit}
              </span>
            </Button>
          ))}
        </div>
        <p className="numeric min-h-7 text-end text-lg" aria-live="polite">
          {quantity && `≈ ${amountWithUnit(estimate(product.unitPrice, quantity, scale))}`}
        </p>
      </ActionForm>
    </Modal>
  );
}

/** Roughly what it will cost, before the engine prices the line. */
function estimate(unitPrice: string, quantity: string, scale: number): string {
  // The price in minor units times the quantity in thousandths. At 12.50 with two decimals and
  // 0.250 this is 1250 × 250 = 312500. The division by 1000 below presumes that QUANTITY_SCALE is
  // 3.
  const thousandths = toMinorUnits(unitPrice, scale) * toMinorUnits(quantity, QUANTITY_SCALE);
  // BigInt division drops the remainder, so half a unit is added first to round to the nearest:
  // 312500 + 500 gives 313, shown as 3.13, where plain division would give 312.
  return fromMinorUnits((thousandths + 500n) / 1000n, scale);
}

/** A reduction of a line or of the whole ticket. It always has a reason, which the audit log keeps. */
export function DiscountDialog({
  title,
  initial,
  onClose,
  onDone,
}: {
  title: string;
  /**
   * Null when there is no discount yet. The form then starts as a percentage with no reason.
   */
  initial: Discount | null;
  onClose: () => void;
  onDone: (discount: Discount) => void;
}) {
  const { scale } = useLocale();
  const [kind, setKind] = useState<Discount['kind']>(initial?.kind ?? 'percent');
  // Kept as text when the kind is switched, so nothing has to be typed again.
  const [typed, setTyped] = useState(decimalForField(initial?.value));
  const [reason, setReason] = useState(initial?.reason ?? '');
  // The same text is read anew under the chosen kind: 10 typed as a percentage becomes an amount
  // of 10 after a switch. The form is ready again only if the text is valid for that kind.
  const value = readDiscountValue(typed, kind, scale);
  const currency = currencyUnit();

  return (
    <Modal title={title} onClose={onClose}>
      <ActionForm
        action={translate('Appliquer')}
        ready={value !== null && reason.trim() !== ''}
        submit={() => onDone({ kind, value: value!, reason: reason.trim() })}
      >
        <ChoiceButtons
          label={translate('Remise')}
          choices={[
            { value: 'percent', label: translate('Pourcentage') },
            { value: 'amount', label: translate('Montant ({currency})', { currency }) },
          ]}
          value={kind}
          onChange={setKind}
        />
        <AmountField
          label={
            kind === 'percent' ? translate('Remise (%)') : translate('Remise ({currency})', { currency })
          }
          scale={kind === 'percent' ? PERCENT_SCALE : undefined}
          autoFocus
          value={typed}
          onChange={setTyped}
        />
        <ReasonField
          value={reason}
          onChange={setReason}
          placeholder={translate('Client fidèle, produit abîmé…')}
        />
      </ActionForm>
    </Modal>
  );
}

export function PriceOverrideDialog({
  product,
  initial,
  onClose,
  onDone,
}: {
  product: Product;
  initial: PriceOverride | null;
  onClose: () => void;
  onDone: (override: PriceOverride) => void;
}) {
  const { scale } = useLocale();
  // Starts from the override that is on the line. The catalogue price is not filled in but stands
  // in the hint for comparison.
  const [typed, setTyped] = useState(decimalForField(initial?.price));
  const [reason, setReason] = useState(initial?.reason ?? '');
  // Null while the text is no valid price, and the form then cannot be applied.
  const price = readPrice(typed, scale);
  // Needed only for the wording of the label, so the dialog does not wait for it. Until the tax
  // categories have arrived the label says TTC. The typed price goes to onDone as it was read,
  // without any tax worked in or out.
  const catalogue = useApiData(() => tillApi.catalogue()).data;
  const currency = currencyUnit();
  const perUnit = { currency, unit: unitAbbreviation(product) };

  return (
    <Modal title={translate('Prix — {name}', { name: localizedName(product) })} onClose={onClose}>
      <ActionForm
        action={translate('Appliquer')}
        ready={price !== null && reason.trim() !== ''}
        submit={() => onDone({ price: price!, reason: reason.trim() })}
      >
        <AmountField
          label={
            catalogue && isPricedBeforeTax(product, catalogue.taxCategories)
              ? translate('Nouveau prix HT ({currency} / {unit})', perUnit)
              : translate('Nouveau prix TTC ({currency} / {unit})', perUnit)
          }
          hint={translate('Prix catalogue : {price} {currency}', {
            price: formatDecimal(product.unitPrice),
            currency,
          })}
          autoFocus
          value={typed}
          onChange={setTyped}
        />
        <ReasonField value={reason} onChange={setReason} />
      </ActionForm>
    </Modal>
  );
}

/**
 * Passes the text on exactly as typed, spaces included, so that a space between two words is not
 * lost while typing. The dialogs trim it on submitting, and a reason of spaces alone leaves their
 * form unready.
 */
function ReasonField({
  value,
  onChange,
  placeholder,
}: {
  value: string;
  onChange: (reason: string) => void;
  placeholder?: string;
}) {
  return (
    <Field label={translate('Motif')} hint={translate("Obligatoire — visible dans le journal d'audit.")}>
      <Input
        dir="auto"
        autoComplete="off"
        placeholder={placeholder}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </Field>
  );
}
