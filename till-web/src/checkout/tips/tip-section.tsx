import { pow10 } from '@kavru/decimal/fixed';
import { useEffect } from 'react';
import { currencyUnit } from '../../format/locale.ts';
import { fromMinorUnits } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { tipFloorText } from '../../refusals/error-text.ts';
import { Button, type ButtonProps } from '../../ui/buttons/button.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, Select } from '../../ui/forms/fields.tsx';
import { Alert } from '../../ui/notices.tsx';
import { Money } from '../../ui/values/money.tsx';
import { fieldAmount } from '../payment-state.ts';
import { firstCardPart, type PaymentPart } from '../tenders/tenders.ts';
import type { Payment } from '../use-payment.ts';
import { roundUpTip } from './tips.ts';

/** What the customer leaves for the staff, beside the price of the goods. */
export function TipSection({ payment }: { payment: Payment }) {
  const { entry, state, terms, change } = payment;
  const { total, scale } = terms;
  const { tip } = state;
  // Another tip is another question to the customer.
  const setTip = (text: string) => change({ tip: text, tipConfirmed: false });
  const roundTo = (units: bigint) => setTip(fieldAmount(roundUpTip(total, units * pow10(scale)), scale));

  return (
    <section aria-label={translate('Pourboire')} className="space-y-2 border-line border-t pt-3">
      <div className="grid grid-cols-2 items-end gap-3">
        <div className="min-w-0 self-center">
          <h3 className="font-bold text-sm">{translate('Pourboire')}</h3>
          <p className="text-ink-soft text-xs">
            {translate("Hors chiffre d'affaires et hors TVA. Facultatif.")}
          </p>
        </div>
        <AmountInput
          aria-label={translate('Montant du pourboire')}
          placeholder={fieldAmount(0n, scale)}
          aria-invalid={tip.issue !== null || undefined}
          className="h-11"
          value={entry.tip}
          onChange={setTip}
        />
      </div>
      <div className={`grid gap-2 ${tip.method === 'cash' ? 'grid-cols-2 sm:grid-cols-4' : 'grid-cols-3'}`}>
        {tip.method === 'cash' && (
          <TipButton
            disabled={tip.keepChange === null}
            onClick={() => setTip(fieldAmount(tip.keepChange ?? 0n, scale))}
          >
            {translate('Garder la monnaie')}
          </TipButton>
        )}
        <TipButton onClick={() => roundTo(5n)}>{translate('Arrondir à 5')}</TipButton>
        <TipButton onClick={() => roundTo(10n)}>{translate('Arrondir à 10')}</TipButton>
        {entry.tip !== '' && (
          <TipButton variant="ghost" onClick={() => setTip('')}>
            {translate('Sans pourboire')}
          </TipButton>
        )}
      </div>
      {entry.parts && <PaidBy payment={payment} parts={entry.parts} />}
      {tip.method === 'external_terminal' && (
        <p className="text-ink-soft text-sm">
          {translate(
            'Saisissez le pourboire avant de passer la carte : le terminal est débité du total plus le pourboire.',
          )}
        </p>
      )}
    </section>
  );
}

/** What stands between the tip and the payment: beside the button to confirm, so that nobody looks for it. */
export function TipQuestion({ payment: { entry, state, terms, change } }: { payment: Payment }) {
  const { issue, needsConfirmation } = state.tip;
  const asked = issue !== null || needsConfirmation;
  useEffect(() => {
    // The question takes its place from the fields above, perhaps from the one that is being filled.
    const field = document.activeElement;
    if (asked && field instanceof HTMLInputElement) field.scrollIntoView({ block: 'nearest' });
  }, [asked]);

  if (issue === 'amount') {
    return <Alert className="w-full">{translate('Montant de pourboire invalide.')}</Alert>;
  }
  if (issue === 'too_large') {
    return (
      <Alert className="w-full">
        {translate(
          'Un pourboire ne peut pas dépasser le montant de la vente (ou {cap} {currency} sur un petit ticket).',
          { cap: tipFloorText(terms.scale), currency: currencyUnit() },
        )}
      </Alert>
    );
  }
  if (!needsConfirmation) return null;
  return (
    <CheckField
      className="w-full"
      checked={entry.tipConfirmed}
      onChange={(event) => change({ tipConfirmed: event.target.checked })}
    >
      {translate('Le client laisse bien ce pourboire (plus de la moitié du ticket).')}
    </CheckField>
  );
}

function TipButton(props: ButtonProps) {
  return <Button size="touch" wrap className="h-12 px-1 text-sm" {...props} />;
}

/** With several payments the tip may come with the cash or with the card. */
function PaidBy({
  payment: { state, terms, change },
  parts,
}: {
  payment: Payment;
  parts: readonly PaymentPart[];
}) {
  const { amounts, tip } = state;
  const card = firstCardPart(parts);
  const onCard = amounts[card] ?? null;
  return (
    <div className="flex gap-3">
      <Field label={translate('Pourboire payé en')} className="grow">
        <Select
          className="h-11"
          value={tip.method}
          onChange={(event) =>
            change({ tipPaidBy: event.target.value === 'external_terminal' ? 'external_terminal' : 'cash' })
          }
        >
          <option value="cash">{translate('Espèces')}</option>
          {card >= 0 && <option value="external_terminal">{translate('Carte (TPE)')}</option>}
        </Select>
      </Field>
      {tip.method === 'external_terminal' && onCard !== null && (
        // No other place says what to type on the terminal: the part above is without the tip.
        <p className="shrink-0" aria-live="polite">
          <span className="mb-1 block font-semibold text-sm">{translate('Carte (TPE)')}</span>
          <Money
            value={fromMinorUnits(onCard + tip.amount, terms.scale)}
            className="flex h-11 items-center gap-1 font-bold text-xl"
          />
        </p>
      )}
    </div>
  );
}
