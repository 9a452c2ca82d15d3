/*
 * Three dialogs that write to the shop's money accounts: a deposit or withdrawal, a transfer
 * between two accounts, and a new account. Each keeps its fields as text in a draft and trims and
 * converts them for sending. Submitting goes through `request.book`, which takes one function that
 * sends the entry under a given id and one that draws a short text from the answer. A finished
 * submission closes the dialog through `onClose`.
 */
import { BOOK_NAME_MAX, BOOK_TEXT_MAX } from '@kavru/domain/input-limits';
import { expensesApi, type MoneyAccount } from '../api/calls/expenses-api.ts';
import { amountWithUnit, currencyUnit, currentLocale } from '../format/locale.ts';
import { decimalToSend, formatDecimal, isDecimalInput } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { SelectField } from '../ui/forms/select-field.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { isPositiveAmount } from './account-rules.ts';
import { MONEY_ACCOUNT_KIND_LABELS } from './account-texts.ts';

/**
 * A function and not a constant: the language and the currency are read at each drawing, whereas a
 * constant would keep those of the moment the module was loaded.
 */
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
  // Kind and account are both part of this text, so a deposit and a withdrawal, or the same
  // movement on two accounts, never share one.
  const request = useRepeatableRequest(`${kind} ${account.accountId}`);
  const form = useSubmit(
    () =>
      request.book(
        (id) => {
          // The direction travels in `kind`, not in a sign. The amount that comes back may carry a
          // minus, which is taken off for the message: "-50.00" is told as "50.00".
          const movement = { kind, amount: decimalToSend(amount), note: note.trim() };
          return expensesApi.move(account.accountId, movement, id);
        },
        ({ movement }) => amountWithUnit(movement.amount.replace('-', '')),
      ),
    { onDone: onClose },
  );
  const [title, example] =
    kind === 'deposit'
      ? [translate('Dépôt'), translate('Apport du propriétaire…')]
      : [translate('Retrait'), translate('Retrait du propriétaire…')];
  // The reason is compulsory, and blanks alone do not count because the note is trimmed before it
  // is sent. `bdi` keeps a name in the other script from disturbing the order of the title.
  return (
    <FormDialog
      {...form}
      ready={isPositiveAmount(amount) && note.trim() !== ''}
      onClose={onClose}
      width={400}
      title={
        <>
          {title} — <bdi>{account.name}</bdi>
        </>
      }
    >
      <AmountField label={amountLabel()} {...draft.typed('amount')} />
      <Field label={translate('Motif')}>
        <Input maxLength={BOOK_TEXT_MAX} placeholder={example} {...draft.text('note')} />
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
  // Takes the first account of the kind, else the one at the given position, else an empty id. If
  // the list starts with a bank account and has no safe, both fields begin on that same account,
  // and the dialog is not ready until one of them is changed.
  const firstOf = (kind: MoneyAccount['kind'], otherwise: number) =>
    (accounts.find((account) => account.kind === kind) ?? accounts[otherwise])?.accountId ?? '';
  const draft = useDraft({
    fromAccountId: firstOf('safe', 0),
    toAccountId: firstOf('bank', 1),
    amount: '',
    note: '',
  });
  const { fromAccountId, toAccountId, amount, note } = draft.values;
  // Built anew at each drawing, so it matches the fields on screen. A blank note becomes
  // undefined, since it is optional here, unlike the reason for a movement.
  const transfer = {
    fromAccountId,
    toAccountId,
    amount: decimalToSend(amount),
    note: note.trim() || undefined,
  };
  const request = useRepeatableRequest('account transfer');
  const form = useSubmit(
    () =>
      request.book(
        (id) => expensesApi.transfer(transfer, id),
        (made) => amountWithUnit(made.amount),
      ),
    { onDone: onClose },
  );
  return (
    <FormDialog
      {...form}
      title={translate('Virement entre comptes')}
      action={translate('Transférer')}
      ready={isPositiveAmount(amount) && fromAccountId !== toAccountId}
      onClose={onClose}
    >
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
        <Input maxLength={BOOK_TEXT_MAX} {...draft.text('note')} />
      </Field>
    </FormDialog>
  );
}

export function NewAccountDialog({ onClose }: { onClose: () => void }) {
  // The cast leaves `kind` open to the other kinds of account, which the select below may put in
  // place of "bank".
  const draft = useDraft({ kind: 'bank' as MoneyAccount['kind'], name: '', opening: '' });
  const { kind, name, opening } = draft.values;
  // An opening balance left empty is sent as undefined, not as an empty text that is no amount.
  const account = { kind, name: name.trim(), openingBalance: decimalToSend(opening) || undefined };
  const request = useRepeatableRequest();
  const form = useSubmit(
    () =>
      request.book(
        (id) => expensesApi.setAccount(account, id),
        (made) => made.account.name,
      ),
    { onDone: onClose },
  );
  // An empty opening balance is accepted as it stands; anything typed must be a decimal within the
  // scale of the current locale. A name of blanks only is refused, because the trimmed one is
  // tested.
  return (
    <FormDialog
      {...form}
      ready={account.name !== '' && (opening === '' || isDecimalInput(opening, currentLocale().scale))}
      onClose={onClose}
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
          maxLength={BOOK_NAME_MAX}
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
