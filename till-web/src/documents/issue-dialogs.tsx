import { DOCUMENT_NOTE_MAX } from '@kavru/domain/input-limits';
import { type ReactNode, useState } from 'react';
import { documentsApi } from '../api/calls/documents-api.ts';
import type { DocumentAnswer } from '../api/records/documents.ts';
import type { Discount, SaleLineRequest } from '../api/records/sales.ts';
import { useSession } from '../api/session.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { leftToRight, translate } from '../language/translate.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { CheckField, Field, TextArea } from '../ui/forms/fields.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { recordedEarlier } from '../ui/sending/recorded-earlier.ts';
import { useRequestWithId } from '../ui/sending/request-with-id.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';
import { type Buyer, BuyerFields, EMPTY_BUYER, isBuyerComplete } from './buyer-fields.tsx';

interface IssueProps {
  onClose: () => void;
  /** `beforeChanges`: the document was made by an earlier attempt, which said something else. */
  onIssued: (answer: DocumentAnswer, beforeChanges: boolean) => void;
}

export function IssueInvoiceDialog({
  saleIds,
  ...dialog
}: IssueProps & { saleIds: readonly string[]; customerId: string | null }) {
  return (
    <IssueDialog
      {...dialog}
      title={translate('Établir une facture')}
      intro={translate(
        'La facture reprend les articles de la vente (moins ce qui a été retourné), la TVA par taux et le mode de paiement. Elle reçoit le numéro suivant et ne se modifie plus.',
      )}
      noteLabel={translate('Note sur la facture')}
      noteHint={translate('Facultatif — ex. bon de commande du client.')}
      action={translate('Établir la facture')}
      compose={(common, customerId) => ({ ...common, customerId, saleIds })}
      post={documentsApi.issueInvoice}
    />
  );
}

/** The chosen customer only fills the fields: the note belongs to the sale's. */
export function IssueDeliveryNoteDialog({
  saleId,
  ...dialog
}: IssueProps & { saleId: string; customerId: string | null }) {
  const [showPrices, setShowPrices] = useState(false);
  return (
    <IssueDialog
      {...dialog}
      subject={`delivery-note ${saleId}`}
      nameRequired={false}
      title={translate('Bon de livraison')}
      noteLabel={translate('Note')}
      noteHint={translate('Facultatif — ex. adresse de livraison, transporteur.')}
      action={translate('Établir le bon de livraison')}
      compose={(common) => ({ ...common, saleId, showPrices })}
      post={documentsApi.issueDeliveryNote}
    >
      <CheckField checked={showPrices} onChange={(event) => setShowPrices(event.target.checked)}>
        {translate('Afficher les prix sur le bon')}
      </CheckField>
    </IssueDialog>
  );
}

interface IssueQuoteProps extends IssueProps {
  ticketId: string;
  /** Asked before the ticket becomes a quote. */
  turnsOutPaid: () => Promise<boolean>;
  lines: readonly SaleLineRequest[];
  basketDiscount: Discount | null;
  total: string;
  customer: { customerId: string; displayName: string } | null;
}

export function IssueQuoteDialog({
  ticketId,
  lines,
  basketDiscount,
  total,
  customer,
  ...dialog
}: IssueQuoteProps) {
  const { me } = useSession();
  const [validUntil, setValidUntil] = useState('');
  return (
    <IssueDialog
      {...dialog}
      subject={`quote ${ticketId}`}
      customerId={customer?.customerId ?? null}
      buyerName={customer?.displayName ?? ''}
      title={translate('Établir un devis')}
      intro={translate(
        "Le panier ({n} article(s), {total} {currency}) devient un devis : rien n'est vendu ni sorti du stock. Le devis se convertit en vente plus tard.",
        { n: lines.length, total: leftToRight(formatDecimal(total)), currency: currencyUnit() },
      )}
      noteLabel={translate('Note sur le devis')}
      noteHint={translate('Facultatif — délai, conditions.')}
      action={translate('Établir le devis')}
      compose={(common, customerId) => ({
        ...common,
        customerId,
        lines,
        basketDiscount,
        ...(validUntil && { validUntil }),
      })}
      post={documentsApi.issueQuote}
    >
      <p className="text-ink-soft text-sm">
        {translate('Le devis est chiffré au tarif du client choisi (groupe de clients), comme le ticket.')}
      </p>
      <Field label={translate("Valable jusqu'au")} hint={translate('Vide = durée par défaut.')}>
        <DateField className="w-44" min={me.businessDate} value={validUntil} onChange={setValidUntil} />
      </Field>
    </IssueDialog>
  );
}

interface IssueDialogProps<Request> extends IssueProps {
  /** After a lost answer, the next form about this asks for the same document. A sale has one invoice in any case. */
  subject?: string;
  title: string;
  intro?: string;
  noteLabel: string;
  noteHint: string;
  action: string;
  turnsOutPaid?: () => Promise<boolean>;
  /** What the form begins with. */
  customerId: string | null;
  buyerName?: string;
  nameRequired?: boolean;
  compose: (
    common: { documentId: string; buyer: Buyer; note?: string },
    customerId: string | null,
  ) => Request;
  post: (request: Request) => Promise<DocumentAnswer>;
  /** The fields that only this kind has. */
  children?: ReactNode;
}

/** Every attempt carries the same id, so a document takes one number however often it is asked for. */
function IssueDialog<Request>({
  subject,
  nameRequired = true,
  buyerName = '',
  onClose,
  ...kind
}: IssueDialogProps<Request>) {
  const toast = useToast();
  const repeated = useRequestWithId(['documentId'], subject);
  const buyer = useDraft({ ...EMPTY_BUYER, name: buyerName });
  const [customerId, setCustomerId] = useState(kind.customerId);
  const [note, setNote] = useState('');

  const sending = useSubmit(async () => {
    if (await kind.turnsOutPaid?.()) return false;
    await repeated.send({
      request: kind.compose(
        { ...repeated.ids(), buyer: buyer.values, ...(note.trim() && { note: note.trim() }) },
        customerId,
      ),
      post: kind.post,
      recordedAt: ({ document }) => document.issuedAt,
      onRecorded(answer, beforeChanges) {
        kind.onIssued(answer, beforeChanges);
        if (beforeChanges) toast(recordedEarlier(answer.document.number), 'bad');
      },
    });
  });

  return (
    <FormDialog
      {...sending}
      title={kind.title}
      width={620}
      action={kind.action}
      ready={isBuyerComplete(buyer.values, nameRequired)}
      onClose={onClose}
    >
      {kind.intro && <p className="text-ink-soft text-sm">{kind.intro}</p>}
      <BuyerFields
        buyer={buyer}
        customerId={customerId}
        onCustomer={setCustomerId}
        nameRequired={nameRequired}
      />
      {kind.children}
      <Field label={kind.noteLabel} hint={kind.noteHint}>
        <TextArea
          dir="auto"
          rows={2}
          className="block min-h-0!"
          maxLength={DOCUMENT_NOTE_MAX}
          value={note}
          onChange={(event) => setNote(event.target.value)}
        />
      </Field>
    </FormDialog>
  );
}
