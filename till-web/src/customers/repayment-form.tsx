import { TENDER_REFERENCE_MAX } from '@kavru/domain/input-limits';
import { tillApi } from '../api/calls/till-api.ts';
import type { RepaymentMethod } from '../api/records/customers.ts';
import { useSession } from '../api/session.ts';
import {
  EMPTY_MOBILE_MONEY_ENTRY,
  hasMobileMoney,
  isMobileMoneyEntryComplete,
  type MobileMoneyEntry,
  mobileMoneyProviders,
  normalizeMobileMoneyEntry,
} from '../checkout/tenders/mobile-money.ts';
import { MobileMoneyFields } from '../checkout/tenders/tender-fields.tsx';
import { useLocale } from '../format/locale.ts';
import { decimalToSend, formatDecimal, positiveMinorUnits } from '../format/money.ts';
import { markTranslatable, translate, translatedTable } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { DrawerSection } from '../ui/dialogs/drawer-section.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { type Draft, useDraft } from '../ui/forms/use-draft.ts';
import { Alert } from '../ui/notices.tsx';
import { assertNoFault } from '../ui/sending/input-problem.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useLedgerBooking } from './use-ledger-booking.ts';

/** In the order in which they are offered. */
export const REPAYMENT_METHOD_LABELS = translatedTable<RepaymentMethod>(
  markTranslatable({
    cash: 'Espèces',
    cheque: 'Chèque',
    bank_transfer: 'Virement',
    mobile_money: 'Mobile money',
    other: 'Autre',
  }),
);

interface Repayment {
  method: RepaymentMethod;
  amount: string;
  reference: string;
  mobileMoney: MobileMoneyEntry;
  note: string;
}

const NOTHING_TYPED = { amount: '', reference: '', mobileMoney: EMPTY_MOBILE_MONEY_ENTRY, note: '' };

export function RepaymentForm({
  customerId,
  isExpected,
  onBooked,
}: {
  customerId: string;
  isExpected: boolean;
  onBooked: () => void;
}) {
  const { me } = useSession();
  const { scale, unit } = useLocale();
  const draft = useDraft<Repayment>({ method: 'cash', ...NOTHING_TYPED });
  const book = useLedgerBooking(customerId, 'repayment');
  const { busy, refusal, submit } = useSubmit(
    async () => {
      assertNoFault(repaymentFault(draft.values, scale));
      return book({
        post: (id) => tillApi.repay(customerId, repaymentOf(draft.values), id),
        success: translate('Remboursement encaissé.'),
      }).finally(onBooked);
    },
    { onDone: () => draft.change(NOTHING_TYPED) },
  );
  const methods = (Object.keys(REPAYMENT_METHOD_LABELS) as RepaymentMethod[]).filter(
    (method) => method !== 'mobile_money' || hasMobileMoney(me),
  );

  return (
    <DrawerSection title={translate('Encaisser un remboursement')}>
      <form className="grid gap-3" onSubmit={submit}>
        <AmountField
          label={translate('Montant ({currency})', { currency: unit })}
          placeholder={formatDecimal('0')}
          autoFocus={isExpected}
          {...draft.typed('amount')}
        />
        <ChoiceButtons
          label={translate('Mode de paiement')}
          className="flex-wrap *:px-2"
          choices={methods.map((value) => ({ value, label: REPAYMENT_METHOD_LABELS[value] }))}
          value={draft.values.method}
          onChange={(method) => draft.change({ method })}
        />
        <MethodFields draft={draft} />
        <Field label={translate('Note')}>
          <Input dir="auto" autoComplete="off" {...draft.text('note')} />
        </Field>
        {refusal && <Alert>{refusal}</Alert>}
        <Button type="submit" variant="primary" size="touch" loading={busy}>
          {translate('credit::Encaisser')}
        </Button>
      </form>
    </DrawerSection>
  );
}

function MethodFields({ draft }: { draft: Draft<Repayment> }) {
  const { me } = useSession();
  const reference = (
    <Input mono autoComplete="off" maxLength={TENDER_REFERENCE_MAX} {...draft.text('reference')} />
  );
  switch (draft.values.method) {
    case 'cash':
      return (
        <p className="text-ink-soft text-sm">
          {translate('Compté dans la caisse ouverte (nécessite une session de caisse ouverte).')}
        </p>
      );
    case 'cheque':
      return (
        <Field label={translate('Numéro du chèque')} hint={translate('Obligatoire.')}>
          {reference}
        </Field>
      );
    case 'bank_transfer':
      return (
        <Field label={translate('Référence du virement')} hint={translate('Facultatif.')}>
          {reference}
        </Field>
      );
    case 'mobile_money':
      return (
        <MobileMoneyFields
          compact
          providers={mobileMoneyProviders(me)}
          value={draft.values.mobileMoney}
          onChange={(mobileMoney) => draft.change({ mobileMoney })}
        />
      );
    default:
      return null;
  }
}

function repaymentFault({ method, amount, reference, mobileMoney }: Repayment, scale: number): string | null {
  if (positiveMinorUnits(amount, scale) === null) return translate('Montant invalide.');
  if (method === 'cheque' && reference.trim() === '') return translate('Indiquez le numéro du chèque.');
  return method === 'mobile_money' && !isMobileMoneyEntryComplete(mobileMoney)
    ? translate("Choisissez l'opérateur et indiquez la référence de la transaction.")
    : null;
}

/** A reference that was typed for another way to pay stays behind. */
function repaymentOf({ method, amount, note, reference, mobileMoney }: Repayment) {
  const repayment = { method, amount: decimalToSend(amount), note: note.trim() || undefined };
  if (method === 'mobile_money') return { ...repayment, ...normalizeMobileMoneyEntry(mobileMoney) };
  const isReferred = method === 'cheque' || method === 'bank_transfer';
  return { ...repayment, reference: (isReferred && reference.trim()) || undefined };
}
