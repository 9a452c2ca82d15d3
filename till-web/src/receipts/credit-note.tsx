import { IconPrinter } from '@tabler/icons-react';
import { useEffect, useRef } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { CreditNote } from '../api/records/documents.ts';
import { bilingualLabel, localizedName, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import type { PaperRef } from '../ui/print-area.ts';
import { noteUnread } from '../ui/taps-and-scans/double-tap.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import {
  AmountRow,
  BigTotal,
  CurrencyNote,
  NumberAndDate,
  Paper,
  PaperHead,
  PaperTray,
  Rule,
  TaxRows,
} from './paper.tsx';
import { QuantityRow, SerialRow } from './receipt-lines.tsx';
import { RETURN_REASON_LABELS } from './return-reason-labels.ts';
import { useDocumentPrinter } from './use-document-printer.ts';

/** What a customer keeps as proof of a refund, as it is printed. */
export function CreditNoteView({
  ref,
  creditNote,
  paperWidth,
  className,
}: {
  ref?: PaperRef;
  creditNote: CreditNote;
  /** In millimetres. */
  paperWidth?: number | undefined;
  className?: string;
}) {
  const { refundToPoints } = creditNote;
  return (
    <Paper ref={ref} label={translate('Avoir')} paperWidth={paperWidth} className={className}>
      <PaperHead store={creditNote.store} copy={creditNote.copy}>
        <p className="font-bold text-lg">{bilingualLabel('AVOIR', 'إشعار دائن')}</p>
      </PaperHead>
      <Rule />
      <NumberAndDate number={creditNote.creditNoteNumber} posted={creditNote} />
      <Origin creditNote={creditNote} />
      <Rule />
      <ul className="space-y-1.5">
        {creditNote.lines.map((line, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a posted credit note never changes, and one article may stand twice.
          <li key={place}>
            <p>
              <bdi>{localizedName(line)}</bdi>
            </p>
            <QuantityRow line={line} />
            {line.serials?.map((serial) => (
              <SerialRow key={serial} serial={serial} kind={line.serialKind} />
            ))}
          </li>
        ))}
      </ul>
      <Rule />
      <TaxRows subtotal={creditNote.refundSubtotal} vatByRate={creditNote.vatByRate} />
      <BigTotal amount={creditNote.refundTotal}>{translate('REMBOURSÉ')}</BigTotal>
      {refundToPoints && (
        <>
          <AmountRow amount={refundToPoints.amount}>{translate('Rendu en points fidélité')}</AmountRow>
          <p className="ps-3">{translate('{n} points recrédités', { n: refundToPoints.points })}</p>
        </>
      )}
      <CurrencyNote />
    </Paper>
  );
}

/** Which sale it reverses, why, and who answers for it. */
function Origin({ creditNote }: { creditNote: CreditNote }) {
  const { originalSaleNumber, exchangeId, reasonCode, approvedByName, requestedByName } = creditNote;
  const label = reasonCode && translate(RETURN_REASON_LABELS[reasonCode]);
  const reason = [label, creditNote.reason].filter(Boolean).join(' — ');
  return (
    <>
      <p>
        {translate("Ticket d'origine :")} <LeftToRight>{originalSaleNumber}</LeftToRight>
      </p>
      {exchangeId && <p>{translate('Échange (retour + nouvel achat)')}</p>}
      {reason && (
        <p>
          {translate('Motif :')} <bdi>{reason}</bdi>
        </p>
      )}
      {approvedByName && (
        <p>
          {translate('Validé par :')} <bdi>{approvedByName}</bdi>
        </p>
      )}
      {requestedByName && (
        <p>
          {translate('Demandé par :')} <bdi>{requestedByName}</bdi>
        </p>
      )}
    </>
  );
}

/** Shows the credit note of one return and prints it. While it is open, the browser prints the credit note alone. */
export function CreditNoteDialog({
  returnId,
  note,
  notice,
  warning,
  onClose,
}: {
  returnId: string;
  /** The answer of a return that was just posted; without it the credit note is loaded. */
  note?: CreditNote | null;
  /** What the cashier has to do now: the total of the credit note may not be what is handed out. */
  notice?: string | undefined;
  /** Why this is not the credit note that the cashier expects. */
  warning?: string | undefined;
  onClose: () => void;
}) {
  const { data, error } = useApiData(
    () => (note ? Promise.resolve(note) : tillApi.creditNote(returnId)),
    [returnId, note],
  );
  const creditNote = note ?? data;
  const paper = useRef<HTMLElement>(null);
  // The Enter that took the goods back, pressed again, would close this before the money is handed out.
  useEffect(() => noteUnread('key'), []);
  const { paperWidth, busy, print } = useDocumentPrinter({
    paper,
    send: () => tillApi.printCreditNote(returnId, creditNote?.copy),
    printed: translate('Avoir imprimé'),
    waiting: translate("Imprimante injoignable : l'avoir est en attente et sortira dès qu'elle répond."),
  });

  return (
    <Modal
      title={creditNote ? translate('Avoir {n}', { n: creditNote.creditNoteNumber }) : translate('Avoir')}
      width={420}
      onClose={onClose}
      footer={
        <>
          <Button size="touch" loading={busy} disabled={!creditNote} onClick={print}>
            {!busy && <IconPrinter aria-hidden size={20} />}
            {translate("Imprimer l'avoir")}
          </Button>
          <Button size="touch" variant="primary" autoFocus onClick={onClose}>
            {translate('Terminé')}
          </Button>
        </>
      }
    >
      {warning && <Alert className="mb-3 text-base">{warning}</Alert>}
      {notice && (
        <Alert tone="ok" className="mb-3 text-base">
          {notice}
        </Alert>
      )}
      <LoadState data={creditNote} error={error} />
      {creditNote && (
        <PaperTray>
          <CreditNoteView ref={paper} creditNote={creditNote} paperWidth={paperWidth} />
        </PaperTray>
      )}
    </Modal>
  );
}
