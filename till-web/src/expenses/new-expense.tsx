/*
 * Records a new expense, paid from an account or from the cash drawer, with an optional photo of
 * the receipt. All input lives in one draft; the dialog lays the default account over it and
 * passes the merged values both to the payment fields and to the sending, so what is shown is also
 * what is sent. `expenseToSend` then strips what does not apply to the chosen source. A photo
 * takes its own path: it is shrunk first, and only a usable result enters the draft.
 */
import { BOOK_TEXT_MAX, EXPENSE_REFERENCE_MAX, PAYEE_MAX } from '@kavru/domain/input-limits';
import { IconCamera } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import {
  type Expense,
  type ExpenseCategory,
  expensesApi,
  type MoneyAccount,
} from '../api/calls/expenses-api.ts';
import { useSession } from '../api/session.ts';
import { amountWithUnit, currencyUnit } from '../format/locale.ts';
import { decimalToSend, formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { canPay, isPositiveAmount, richestOf } from '../money-accounts/account-rules.ts';
import { amountText } from '../money-accounts/account-texts.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { Field, FileButton, FormGrid, Input } from '../ui/forms/fields.tsx';
import { SelectField } from '../ui/forms/select-field.tsx';
import { type Draft, useDraft } from '../ui/forms/use-draft.ts';
import { useSubmitWithId } from '../ui/sending/use-submit-with-id.ts';
import { useToast } from '../ui/toasts.tsx';
import { downscaleReceiptPhoto } from './receipt-photo.ts';

/**
 * The values that the form opens with. An empty `accountId` means that nobody has chosen yet, and
 * the dialog puts the richest account in its place.
 */
function emptyExpense(categoryId: string, today: string) {
  // Without the cast the field would be inferred as plain `string`, and `TypedExpense`, which is
  // derived from this function, would accept any text as a source.
  const source = 'account' as Expense['source'];
  return {
    categoryId,
    amount: '',
    source,
    accountId: '',
    date: today,
    payee: '',
    reference: '',
    note: '',
    photo: '',
  };
}

type TypedExpense = ReturnType<typeof emptyExpense>;

/**
 * The draft may still hold an account and a date from before a switch to the drawer, so both are
 * cut here by source and not when the choice changes. Optional texts that are blank become
 * `undefined`: a note of two spaces is not sent as a note.
 */
function expenseToSend(typed: TypedExpense) {
  return {
    categoryId: typed.categoryId,
    amount: decimalToSend(typed.amount),
    source: typed.source,
    accountId: typed.source === 'account' ? typed.accountId : null,
    // Cash leaves the drawer today, whatever the paper says, and even when midnight has passed over the form.
    businessDate: typed.source === 'account' ? typed.date : undefined,
    payee: typed.payee.trim() || undefined,
    reference: typed.reference.trim() || undefined,
    note: typed.note.trim() || undefined,
    receipt: typed.photo || null,
  };
}

export function NewExpenseDialog({
  categories,
  onClose,
}: {
  categories: readonly ExpenseCategory[];
  onClose: () => void;
}) {
  const toast = useToast();
  const today = useSession().me.businessDate;
  // Empty until the accounts have arrived. The account then stays empty too, and only a payment
  // from the drawer can be sent.
  const accounts = useApiData(expensesApi.accounts).data?.accounts.filter(({ active }) => active) ?? [];
  // The first category is preselected. Without any category the id is empty, which keeps `ready`
  // false.
  const draft = useDraft(emptyExpense(categories[0]?.categoryId ?? '', today));
  const [shrinking, setShrinking] = useState(false);
  // The default is worked out on each draw and not stored in the draft, because the accounts
  // arrive after the form has opened. An account that the user picked wins over it.
  const typed = {
    ...draft.values,
    accountId: draft.values.accountId || (richestOf(accounts)?.accountId ?? ''),
  };
  // The id handed in by the hook travels in the body as `expenseId`, beside the values of the
  // form. The time and the amount for the hook are read from the answer, not from what was typed.
  const booking = useSubmitWithId({
    request: (expenseId) => ({ expenseId, ...expenseToSend(typed) }),
    post: expensesApi.record,
    recordedAt: ({ expense }) => expense.recordedAt,
    shown: ({ expense }) => amountWithUnit(expense.amount),
    onRecorded() {
      toast(translate('Dépense enregistrée'));
      onClose();
    },
  });
  // The drawer needs no account. Whether the balance suffices is not part of this condition;
  // `SourceFields` shows that as an error at the account.
  const isPaid = isPositiveAmount(typed.amount) && (typed.source === 'drawer' || typed.accountId !== '');

  async function choosePhoto(file: File): Promise<void> {
    // While this is set, the form is not ready and no other file can be picked, so an expense
    // cannot leave without its photo and two photos cannot overtake each other. The `finally`
    // below releases the form even when the shrinking throws.
    setShrinking(true);
    const photo = await downscaleReceiptPhoto(file).finally(() => setShrinking(false));
    // A usable photo passes `null`, which takes back an earlier refusal. An unusable one leaves
    // the draft alone, so a photo chosen before it is kept.
    booking.refuse(photo ? null : translate('Photo illisible ou trop lourde.'));
    if (photo) draft.change({ photo });
  }

  return (
    <FormDialog
      {...booking}
      width={520}
      title={translate('Nouvelle dépense')}
      action={translate('Enregistrer la dépense')}
      ready={typed.categoryId !== '' && isPaid && !shrinking}
      onClose={onClose}
    >
      <FormGrid>
        <SelectField
          label={translate('Catégorie')}
          options={categories.map(({ categoryId, nameFr }) => [categoryId, nameFr] as const)}
          {...draft.typed('categoryId')}
        />
        <AmountField
          autoFocus
          label={translate('Montant payé ({currency}, TTC)', { currency: currencyUnit() })}
          placeholder={formatDecimal('0')}
          {...draft.typed('amount')}
        />
        <SourceFields typed={typed} change={draft.change} accounts={accounts} today={today} />
        <PaperFields draft={draft} />
      </FormGrid>
      <div className="flex min-h-12 items-center gap-3">
        <FileButton accept="image/*" capture="environment" disabled={shrinking} onFile={choosePhoto}>
          <IconCamera aria-hidden size={18} />
          {typed.photo ? translate('Changer la photo') : translate('Photo du justificatif')}
        </FileButton>
        {typed.photo && (
          <img src={typed.photo} alt="" className="size-12 rounded-key border border-line object-cover" />
        )}
      </div>
    </FormDialog>
  );
}

function SourceFields({
  typed,
  change,
  accounts,
  today,
}: {
  /**
   * The merged values of the dialog, not the bare draft: with the draft, the list would show no
   * account although the default one is sent.
   */
  typed: TypedExpense;
  change: Draft<TypedExpense>['change'];
  accounts: readonly MoneyAccount[];
  today: string;
}) {
  // For the drawer the date field is locked and shows today, but the typed date stays in the draft
  // and comes back when an account is chosen again. Clearing the field also falls back to today,
  // so the date is never empty.
  const fromDrawer = typed.source === 'drawer';
  const account = accounts.find(({ accountId }) => accountId === typed.accountId);
  return (
    <>
      <div className="col-span-full">
        <p aria-hidden className="mb-1 font-semibold text-sm">
          {translate('Payé avec')}
        </p>
        <ChoiceButtons
          label={translate('Payé avec')}
          choices={[
            { value: 'account', label: translate('Un compte (coffre, banque)') },
            { value: 'drawer', label: translate('Le tiroir-caisse') },
          ]}
          value={typed.source}
          onChange={(source) => change({ source })}
        />
      </div>
      {fromDrawer ? (
        <p className="col-span-full grid min-h-17 items-center text-ink-soft text-xs">
          {translate("Sortie d'espèces de la session ouverte : le comptage de clôture en tient compte.")}
        </p>
      ) : (
        // Beside another field the balance would be cut, and an Arabic screen cuts its first digits.
        <SelectField
          className="col-span-full"
          label={translate('Compte')}
          error={
            account &&
            !canPay(account, typed.amount) &&
            translate("Le solde ne suffit pas. Enregistrez d'abord un dépôt sous « Comptes ».")
          }
          options={accounts.map(
            ({ accountId, name, balance }) => [accountId, `${name} — ${amountText(balance)}`] as const,
          )}
          value={typed.accountId}
          onChange={(accountId) => change({ accountId })}
        />
      )}
      <Field label={translate('Date')}>
        <DateField
          max={today}
          disabled={fromDrawer}
          value={fromDrawer ? today : typed.date}
          onChange={(date) => change({ date: date || today })}
        />
      </Field>
    </>
  );
}

/**
 * These fields write straight into the draft, since no default is laid over them. None of them
 * counts for `ready`.
 */
function PaperFields({ draft }: { draft: Draft<TypedExpense> }) {
  const hint = translate('Facultatif.');
  return (
    <>
      <Field label={translate('Bénéficiaire')} hint={hint}>
        <Input
          dir="auto"
          maxLength={PAYEE_MAX}
          placeholder={translate('Régie des eaux, propriétaire…')}
          {...draft.text('payee')}
        />
      </Field>
      <Field label={translate('N° de facture ou de pièce')} hint={hint}>
        <Input dir="auto" maxLength={EXPENSE_REFERENCE_MAX} {...draft.text('reference')} />
      </Field>
      <Field label={translate('Note')} hint={hint}>
        <Input dir="auto" maxLength={BOOK_TEXT_MAX} {...draft.text('note')} />
      </Field>
    </>
  );
}
