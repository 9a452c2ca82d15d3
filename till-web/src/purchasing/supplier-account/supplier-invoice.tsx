/*
 * Records a supplier's invoice and ties it to the receipts it covers. The form starts from a draft
 * made out of the statement, with its values kept as typed text. On sending, invoiceToSend checks
 * and converts that text, or throws an InputProblem with the message to show. The answer brings
 * the match result, and that decides the toast before the dialog closes.
 */
import {
  purchasingApi,
  type ReceiptSummary,
  type SupplierStatement,
} from '../../api/calls/purchasing-api.ts';
import { useSession } from '../../api/session.ts';
import { amountWithUnit, currencyUnit, currentLocale } from '../../format/locale.ts';
import { decimalToSend, formatDecimal, isDecimalInput } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { FormDialog } from '../../ui/dialogs/form-dialog.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { CheckList } from '../../ui/forms/check-list.tsx';
import { DateField } from '../../ui/forms/date-field.tsx';
import { Field, FormGrid, Input } from '../../ui/forms/fields.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { InputProblem } from '../../ui/sending/input-problem.ts';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { useToast } from '../../ui/toasts.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { inCoins, PurchaseMoney } from '../purchase-money.tsx';

/**
 * All uninvoiced receipts start out chosen, so the user takes away those the invoice doesn't
 * cover. The tolerance starts at 0, while the amounts start empty and not as zeros.
 */
function emptyInvoice({ uninvoicedReceipts }: SupplierStatement, today: string) {
  return {
    reference: '',
    invoiceDate: today,
    dueDate: '',
    amount: '',
    tax: '',
    tolerance: '0',
    receiptIds: uninvoicedReceipts.map(({ receiptId }) => receiptId),
  };
}

/**
 * Checks in a fixed order and stops at the first problem, so one message is given at a time. The
 * draft isn't touched: trimming and defaults apply only to what is sent.
 */
function invoiceToSend(typed: ReturnType<typeof emptyInvoice>) {
  // The decimals allowed follow the session's currency, the same scale inCoins rounds to.
  const isAmount = (text: string) => isDecimalInput(text, currentLocale().scale);
  const supplierReference = typed.reference.trim();
  // Tax may be left empty and then counts as 0, as the field's placeholder suggests. Amount and
  // tolerance get no such default.
  const tax = typed.tax || '0';
  // The reference was trimmed above, so one made of spaces is refused like an empty one.
  if (supplierReference === '')
    throw new InputProblem(translate('Saisissez la référence de la facture du fournisseur.'));
  if (!isAmount(typed.amount) || !isAmount(tax))
    throw new InputProblem(translate('Montants invalides (2 décimales).'));
  if (!isAmount(typed.tolerance)) throw new InputProblem(translate('Tolérance invalide.'));
  // An empty due date goes out as null, not as an empty string.
  return {
    supplierReference,
    invoiceDate: typed.invoiceDate,
    dueDate: typed.dueDate || null,
    totalExclTax: decimalToSend(typed.amount),
    taxTotal: decimalToSend(tax),
    receiptIds: typed.receiptIds,
    tolerance: decimalToSend(typed.tolerance),
  };
}

export function SupplierInvoiceDialog({
  statement,
  onClose,
}: {
  statement: SupplierStatement;
  onClose: () => void;
}) {
  const toast = useToast();
  // The invoice date is proposed from the session's business date, not from the clock of the
  // device.
  const today = useSession().me.businessDate;
  const draft = useDraft(() => emptyInvoice(statement, today));
  const currency = currencyUnit();
  // The hook supplies the invoice id, and request puts the body together from the draft. An
  // InputProblem thrown there leaves no body to post.
  const booking = useSubmitWithId({
    request: (invoiceId) => ({ invoiceId, supplierId: statement.supplierId, ...invoiceToSend(draft.values) }),
    post: purchasingApi.recordInvoice,
    recordedAt: (invoice) => invoice.createdAt,
    shown: ({ total }) => amountWithUnit(total),
    // A variance doesn't stop the invoice: it is already recorded when this runs. Only the toast
    // differs, with the amount and the bad tone for a variance; matched and unmatched share the
    // plain message. The dialog closes in each case.
    onRecorded({ matchStatus, variance }) {
      const values = { v: formatDecimal(inCoins(variance)), currency };
      if (matchStatus !== 'variance') toast(translate('Facture enregistrée.'));
      else
        toast(
          translate(
            'Facture enregistrée avec un écart de {v} {currency} par rapport aux réceptions.',
            values,
          ),
          'bad',
        );
      onClose();
    },
  });

  // The receipts sit outside the typed fields: ReceiptChoice reports a whole new list of ids,
  // which replaces the one in the draft.
  return (
    <FormDialog
      {...booking}
      width={520}
      title={translate('Saisir une facture fournisseur')}
      action={translate('Enregistrer la facture')}
      onClose={onClose}
    >
      <FormGrid>
        <Field label={translate('Référence de la facture')} className="col-span-full">
          <Input dir="auto" {...draft.text('reference')} />
        </Field>
        <Field label={translate('Date de facture')}>
          <DateField {...draft.typed('invoiceDate')} />
        </Field>
        <Field label={translate('Échéance')} hint={translate('Facultatif.')}>
          <DateField {...draft.typed('dueDate')} />
        </Field>
        <AmountField label={translate('Montant HT')} {...draft.typed('amount')} />
        <AmountField label={translate('TVA')} placeholder={formatDecimal('0')} {...draft.typed('tax')} />
      </FormGrid>
      <ReceiptChoice
        receipts={statement.uninvoicedReceipts}
        chosen={draft.values.receiptIds}
        onChange={(receiptIds) => draft.change({ receiptIds })}
      />
      <AmountField
        label={translate("Tolérance d'écart ({currency})", { currency })}
        hint={translate('Un écart plus grand est signalé, jamais corrigé automatiquement.')}
        {...draft.typed('tolerance')}
      />
    </FormDialog>
  );
}

/**
 * Keeps no selection itself; the chosen ids belong to the draft, so what is ticked is what will be
 * sent.
 */
function ReceiptChoice({
  receipts,
  chosen,
  onChange,
}: {
  receipts: readonly ReceiptSummary[];
  chosen: readonly string[];
  onChange: (receiptIds: string[]) => void;
}) {
  // With no receipts the draft's list is empty too, and the text says beforehand that nothing will
  // be matched.
  if (receipts.length === 0) {
    return (
      <p className="text-ink-soft text-sm">
        {translate('Aucune réception non facturée : la facture sera enregistrée sans rapprochement.')}
      </p>
    );
  }
  // The id is the value that is sent; number and total are there so that a receipt can be compared
  // with the paper invoice.
  const choices = receipts.map(({ receiptId, number, total }) => ({
    value: receiptId,
    label: (
      <>
        <LeftToRight>{number}</LeftToRight> · <PurchaseMoney value={total} />
      </>
    ),
  }));
  return (
    <CheckList
      label={translate('Réceptions concernées')}
      choices={choices}
      values={chosen}
      onChange={onChange}
    />
  );
}
