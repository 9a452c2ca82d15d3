import { useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { CustomerWithBalance } from '../api/records/customers.ts';
import { useLocale } from '../format/locale.ts';
import {
  decimalForField,
  decimalToSend,
  formatDecimal,
  isDecimalInput,
  positiveMinorUnits,
} from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { DrawerSection } from '../ui/dialogs/drawer-section.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Alert } from '../ui/notices.tsx';
import { assertNoFault, InputProblem } from '../ui/sending/input-problem.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useLedgerBooking } from './use-ledger-booking.ts';

/** A ceiling is never taken away again: one of zero forbids credit. */
export function CeilingForm({
  customer,
  onChanged,
}: {
  customer: CustomerWithBalance;
  onChanged: () => void;
}) {
  const { scale, unit } = useLocale();
  const [ceiling, setCeiling] = useState(decimalForField(customer.creditCeiling));
  const { busy, refusal, submit } = useSubmit(
    async () => {
      if (!isDecimalInput(ceiling, scale))
        throw new InputProblem(translate('Plafond invalide (0 pour interdire le crédit).'));
      await tillApi.setCeiling(customer.customerId, decimalToSend(ceiling));
    },
    { success: translate('Plafond de crédit enregistré.'), onDone: onChanged },
  );

  return (
    <DrawerSection title={translate('Plafond de crédit')}>
      <form className="grid gap-3" onSubmit={submit}>
        <AmountField
          label={translate('Montant maximum dû ({currency})', { currency: unit })}
          placeholder={formatDecimal('0')}
          value={ceiling}
          onChange={setCeiling}
        />
        {refusal && <Alert>{refusal}</Alert>}
        <Button type="submit" size="touch" loading={busy}>
          {translate('Enregistrer')}
        </Button>
      </form>
    </DrawerSection>
  );
}

interface Correction {
  direction: 'decrease' | 'increase';
  amount: string;
  reason: string;
}

export function CorrectionForm({ customerId, onBooked }: { customerId: string; onBooked: () => void }) {
  const { scale, unit } = useLocale();
  const draft = useDraft<Correction>({ direction: 'decrease', amount: '', reason: '' });
  const { direction, amount, reason } = draft.values;
  const book = useLedgerBooking(customerId, 'correction');
  const { busy, refusal, submit } = useSubmit(
    async () => {
      assertNoFault(correctionFault(draft.values, scale));
      return book({
        post: (id) => {
          const correction = { direction, amount: decimalToSend(amount), reason: reason.trim() };
          return tillApi.adjustBalance(customerId, correction, id);
        },
        success: translate('Correction enregistrée.'),
      }).finally(onBooked);
    },
    { onDone: () => draft.change({ amount: '', reason: '' }) },
  );

  return (
    <DrawerSection title={translate('Corriger le solde')}>
      <form className="grid gap-3" onSubmit={submit}>
        <p className="text-ink-soft text-sm">
          {translate(
            "Ajoute une ligne au carnet (rien n'est modifié ni effacé). Le motif est obligatoire et visible sur le relevé.",
          )}
        </p>
        <ChoiceButtons
          label={translate('Sens de la correction')}
          choices={[
            { value: 'decrease', label: translate('Diminuer') },
            { value: 'increase', label: translate('Augmenter') },
          ]}
          value={direction}
          onChange={(chosen) => draft.change({ direction: chosen })}
        />
        <AmountField
          label={translate('Montant de la correction ({currency})', { currency: unit })}
          placeholder={formatDecimal('0')}
          {...draft.typed('amount')}
        />
        <Field label={translate('Motif de la correction')}>
          <Input
            autoComplete="off"
            placeholder={translate('Ex. reprise du carnet papier, erreur de saisie…')}
            {...draft.text('reason')}
          />
        </Field>
        {refusal && <Alert>{refusal}</Alert>}
        <Button type="submit" size="touch" loading={busy}>
          {translate('Enregistrer la correction')}
        </Button>
      </form>
    </DrawerSection>
  );
}

function correctionFault({ amount, reason }: Correction, scale: number): string | null {
  if (positiveMinorUnits(amount, scale) === null) return translate('Montant invalide.');
  return reason.trim() === '' ? translate('Indiquez le motif de la correction.') : null;
}
