/*
 * Shows one expense with its details and receipt photo and, as long as it is not void, a form that
 * voids it. The expense is a prop that is never changed here: after an attempt to void it,
 * `onChanged` has the caller read the data again. The fresh record then comes back through the
 * same prop, with `voidedAt` set, which removes the form, and with the reason among the details.
 */
import { useState } from 'react';
import { type Expense, expensesApi } from '../api/calls/expenses-api.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { amountText } from '../money-accounts/account-texts.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { Figure } from '../ui/values/figures.tsx';

export function ExpenseDrawer({
  expense,
  onClose,
  onChanged,
}: {
  expense: Expense;
  onClose: () => void;
  /**
   * Has to return a promise, because `VoidForm` hands it to `finally`: the submission settles only
   * once this has settled, and a rejection here would replace the outcome of the voiding itself.
   */
  onChanged: () => Promise<void>;
}) {
  // Serves as both the image and the link to its full size. It is built for each expense but used
  // only where `hasReceipt` is true, so no missing photo is asked for.
  const photo = expensesApi.receiptUrl(expense.expenseId);
  // Label and text in the order of display. Entries without text are skipped when drawn, so a
  // missing payee leaves no blank row.
  const details = [
    [
      translate('Payé avec'),
      expense.source === 'drawer' ? translate('Le tiroir-caisse') : expense.accountName,
    ],
    [translate('Bénéficiaire'), expense.payee],
    [translate('N° de facture ou de pièce'), expense.reference],
    [translate('Note'), expense.note],
    [translate('Annulée'), expense.voidReason],
  ];
  return (
    <Drawer
      title={
        <>
          <bdi>{expense.categoryName}</bdi> — {amountText(expense.amount)}
        </>
      }
      sub={formatReceiptDate(expense.businessDate)}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-5">
        <dl className="grid grid-cols-1 gap-3">
          {details.map(
            ([label, text]) =>
              text && (
                <Figure key={label} label={label}>
                  <bdi>{text}</bdi>
                </Figure>
              ),
          )}
        </dl>
        {expense.hasReceipt && (
          <a href={photo} target="_blank" rel="noreferrer">
            <img
              src={photo}
              alt={translate('Photo du justificatif')}
              className="h-64 w-full rounded-panel border border-line bg-paper-dim object-contain"
            />
          </a>
        )}
        {expense.voidedAt === null && <VoidForm expense={expense} onChanged={onChanged} />}
      </div>
    </Drawer>
  );
}

function VoidForm({ expense, onChanged }: { expense: Expense; onChanged: () => Promise<void> }) {
  const [typed, setTyped] = useState('');
  // The same trimmed text is sent and decides whether the button is enabled: two typed spaces give
  // an empty reason, and the button stays disabled.
  const reason = typed.trim();
  // Read again after a failure too: the expense may be void although the answer got lost.
  const { busy, refusal, submit } = useSubmit(
    () => expensesApi.void(expense.expenseId, reason).finally(onChanged),
    {
      success: translate('Dépense annulée'),
    },
  );
  return (
    <form className="grid grid-cols-1 gap-3 border-line border-t pt-4" onSubmit={submit}>
      <Field
        label={translate('Annuler cette dépense')}
        hint={
          expense.source === 'drawer'
            ? translate(
                "Possible tant que la session de caisse est ouverte : l'argent revient dans le tiroir.",
              )
            : translate('Le montant revient sur le compte.')
        }
      >
        <Input
          placeholder={translate('Motif (obligatoire)')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          // The field has the focus when the drawer opens: the Enter that ends a stray scan must void nothing.
          onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
        />
      </Field>
      {refusal && <Alert>{refusal}</Alert>}
      <Button type="submit" variant="danger" size="touch" loading={busy} disabled={reason === ''}>
        {translate('Annuler la dépense')}
      </Button>
    </form>
  );
}
