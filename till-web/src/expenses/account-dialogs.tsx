import { useState } from 'react';
import { expensesApi, type MoneyAccount } from '../api/expenses-api.ts';
import { isRefusal } from '../api/request.ts';
import { currencyUnit, currentLocale } from '../format/locale.ts';
import { decimalToSend, formatDecimal, isDecimalInput } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { AmountField } from '../ui/amount-input.tsx';
import { Field, Input } from '../ui/fields.tsx';
import { FormDialog } from '../ui/form-dialog.tsx';
import { SelectField } from '../ui/select-field.tsx';
import { useDraft } from '../ui/use-draft.ts';
import { useSubmit } from '../ui/use-submit.ts';
import { isPositiveAmount } from './expense-figures.ts';
import { MONEY_ACCOUNT_KIND_LABELS } from './expense-texts.ts';

const NOTE_MAX = 120;
const NAME_MAX = 40;

/** These requests carry no id, so the till would book a repeat again: after a lost answer the form sends no more. */
function useAccountForm(ready: boolean, send: () => Promise<unknown>, onClose: () => void) {
  const [unanswered, setUnanswered] = useState(false);
  const state = useSubmit(send, {
    onDone: onClose,
    onRefused(error) {
      if (isRefusal(error)) return undefined;
      setUnanswered(true);
      return translate(
        "La caisse n'a pas répondu : l'opération est peut-être enregistrée. Fermez et vérifiez le solde avant de recommencer.",
      );
    },
  });
  return {
    ...state,
    onClose,
    ready: ready && !unanswered,
    cancel: unanswered ? translate('Fermer') : undefined,
  };
}

const amountLabel = () => translate('Montant ({currency})', { currency: currencyUnit() });

export function MovementDialog({
  kind,
  account,
  onClose,
}: {
  kind: 'deposit' | 'withdrawal';
  account: MoneyAccount;
  onClose: () => void;
}) {
  const draft = useDraft({ amount: '', note: '' });
  const { amount, note } = draft.values;
  const form = useAccountForm(
    isPositiveAmount(amount) && note.trim() !== '',
    () => expensesApi.move(account.accountId, { kind, amount: decimalToSend(amount), note: note.trim() }),
    onClose,
  );
  const [title, example] =
    kind === 'deposit'
      ? [translate('Dépôt'), translate('Apport du propriétaire…')]
      : [translate('Retrait'), translate('Retrait du propriétaire…')];
  return (
    <FormDialog
      {...form}
      width={400}
      title={
        <>
          {title} — <bdi>{account.name}</bdi>
        </>
      }
    >
      <AmountField label={amountLabel()} {...draft.typed('amount')} />
      <Field label={translate('Motif')}>
        <Input maxLength={NOTE_MAX} placeholder={example} {...draft.text('note')} />
      </Field>
    </FormDialog>
  );
}

export function AccountTransferDialog({
  accounts,
  onClose,
}: {
  accounts: readonly MoneyAccount[];
  onClose: () => void;
}) {
  const firstOf = (kind: MoneyAccount['kind'], otherwise: number) =>
    (accounts.find((account) => account.kind === kind) ?? accounts[otherwise])?.accountId ?? '';
  const draft = useDraft({
    fromAccountId: firstOf('safe', 0),
    toAccountId: firstOf('bank', 1),
    amount: '',
    note: '',
  });
  const { fromAccountId, toAccountId, amount, note } = draft.values;
  const form = useAccountForm(
    isPositiveAmount(amount) && fromAccountId !== toAccountId,
    () =>
      expensesApi.transfer({
        fromAccountId,
        toAccountId,
        amount: decimalToSend(amount),
        note: note.trim() || undefined,
      }),
    onClose,
  );
  return (
    <FormDialog {...form} title={translate('Virement entre comptes')} action={translate('Transférer')}>
      <SelectField
        label={translate('De')}
        options={accounts.map(
          ({ accountId, name, balance }) => [accountId, `${name} — ${formatDecimal(balance)}`] as const,
        )}
        {...draft.typed('fromAccountId')}
      />
      <SelectField
        label={translate('Vers')}
        options={accounts.map(({ accountId, name }) => [accountId, name] as const)}
        {...draft.typed('toAccountId')}
      />
      <AmountField label={amountLabel()} {...draft.typed('amount')} />
      <Field label={translate('Note')} hint={translate('Facultatif — ex. « Versement à la banque »')}>
        <Input maxLength={NOTE_MAX} {...draft.text('note')} />
      </Field>
    </FormDialog>
  );
}

export function NewAccountDialog({ onClose }: { onClose: () => void }) {
  const draft = useDraft({ kind: 'bank' as MoneyAccount['kind'], name: '', opening: '' });
  const { kind, name, opening } = draft.values;
  const form = useAccountForm(
    name.trim() !== '' && (opening === '' || isDecimalInput(opening, currentLocale().scale)),
    () =>
      expensesApi.setAccount({
        kind,
        name: name.trim(),
        openingBalance: decimalToSend(opening) || undefined,
      }),
    onClose,
  );
  return (
    <FormDialog
      {...form}
      width={420}
      title={translate('Nouveau compte')}
      action={translate('Créer le compte')}
    >
      <SelectField
        label={translate('Type')}
        options={MONEY_ACCOUNT_KIND_LABELS}
        value={kind}
        onChange={(chosen) => draft.change({ kind: chosen })}
      />
      <Field label={translate('Nom')}>
        <Input
          autoFocus
          maxLength={NAME_MAX}
          placeholder={translate('Banque du Centre, caisse du dépôt…')}
          {...draft.text('name')}
        />
      </Field>
      <AmountField
        label={translate("Solde d'ouverture ({currency})", { currency: currencyUnit() })}
        hint={translate("Ce que le compte contient aujourd'hui. Facultatif.")}
        placeholder={formatDecimal('0')}
        {...draft.typed('opening')}
      />
    </FormDialog>
  );
}
