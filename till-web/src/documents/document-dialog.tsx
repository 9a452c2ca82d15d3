/*
 * Shows an issued document as a sheet of paper, with the actions that its status and the user's
 * rights allow. The hook below holds the current answer and runs converting and voiding through
 * one runner, so they share a busy state and a refusal. Voiding keeps the dialog open on the
 * changed document, while converting closes it and goes to the till. In both cases the owner
 * learns of the change through a callback. When the server refuses because the document's state
 * has moved on, the document is fetched again before the refusal is shown.
 */
import { DOCUMENT_VOID_REASON_MAX } from '@kavru/domain/input-limits';
import { type FormEvent, useLayoutEffect, useRef, useState } from 'react';
import { documentsApi } from '../api/calls/documents-api.ts';
import type { DocumentAnswer } from '../api/records/documents.ts';
import { ApiError } from '../api/request.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { navigate } from '../base/hash-route.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { WhatsAppShareButton } from '../receipts/whatsapp-button.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { PrintButton } from '../ui/buttons/print-button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { Alert } from '../ui/notices.tsx';
import type { PaperRef } from '../ui/print-area.ts';
import { useActions } from '../ui/sending/use-actions.ts';
import { useToast } from '../ui/toasts.tsx';
import { Money } from '../ui/values/money.tsx';
import { documentShareText, kindText } from './document-texts.ts';
import { SalesDocumentView } from './document-view.tsx';

/** 210 mm. */
const SHEET_WIDTH_PX = 794;

/**
 * The answer given here is a starting point. From then on the dialog keeps its own, and reports
 * changes through `onChanged`.
 */
interface DocumentDialogProps {
  answer: DocumentAnswer;
  onClose: () => void;
  /** It was voided, or converted into a sale. */
  onChanged: (answer: DocumentAnswer) => void;
}

/** An issued document, with what can still be done about it. */
export function DocumentDialog(props: DocumentDialogProps) {
  const { me } = useSession();
  // This `answer` is the hook's, not the one in the props, so the sheet and the buttons follow a
  // change at once.
  const { answer, running, refusal, convert, makeVoid } = useDocument(props);
  const [voiding, setVoiding] = useState(false);
  // Shared by the print button and the preview: what is printed is the very sheet on screen.
  const sheet = useRef<HTMLElement>(null);
  const { kind, number, status, total } = answer.document;
  // True during either action. It disables the other one and keeps the dialog open, so that a
  // refusal still has a place to appear.
  const busy = running !== null;

  return (
    <Modal
      title={`${kindText(answer.document)} ${number}`}
      width={900}
      onClose={() => !busy && props.onClose()}
    >
      <div className="space-y-3">
        <div className="flex flex-wrap items-center gap-2">
          <PrintButton paper={sheet} variant="primary">
            {translate('Imprimer (A4)')}
          </PrintButton>
          {status !== 'void' && <WhatsAppDocumentButton answer={answer} />}
          {kind === 'quote' && status === 'issued' && (
            <Button loading={running === 'convert'} disabled={busy} onClick={convert}>
              {translate('Convertir en vente')}
            </Button>
          )}
          {status !== 'void' && sessionHas(me, 'document.void') && (
            <Button
              className="text-bad"
              aria-expanded={voiding}
              disabled={busy}
              onClick={() => setVoiding(!voiding)}
            >
              {translate('Annuler le document')}
            </Button>
          )}
          <p className="ms-auto text-ink-soft text-sm">
            {translate('Total TTC')} <Money value={total} className="font-bold text-ink text-lg" />
          </p>
        </div>
        {voiding && status !== 'void' && <VoidPanel busy={busy} onConfirm={makeVoid} />}
        {refusal && <Alert>{refusal}</Alert>}
        {status === 'converted' && (
          <Alert tone="ok">
            {translate('Ce devis a été converti en vente (panier mis en attente sur la caisse).')}
          </Alert>
        )}
        <Preview ref={sheet} answer={answer} />
      </div>
    </Modal>
  );
}

/**
 * Holds the document shown and the two actions on it. The opened answer only seeds the state:
 * React ignores the argument of useState after the first render.
 */
function useDocument({ answer: opened, onClose, onChanged }: DocumentDialogProps) {
  const toast = useToast();
  const [answer, setAnswer] = useState(opened);
  const { running, refusal, run } = useActions<'convert' | 'void'>();
  const { documentId, number } = answer.document;

  // Updates the dialog and its owner together, so that a list behind the dialog need not show an
  // older state.
  function show(changed: DocumentAnswer): void {
    setAnswer(changed);
    onChanged(changed);
  }

  /** After a lost answer the second attempt is refused: the document must then be seen as the first one left it. */
  async function catchUp(error: unknown): Promise<never> {
    // Other errors say nothing about the document's state, so they cause no second request.
    if (error instanceof ApiError && error.code === 'sales_document_state')
      show(await documentsApi.get(documentId));
    // Thrown again so that the action stops before its success toast and the runner receives the
    // refusal. Returning never also lets the calls below keep their result types after `catch`.
    throw error;
  }

  return {
    answer,
    running,
    refusal,
    // On success it announces the basket, warns of a changed price, then tells the owner, closes
    // and goes to the till. A refusal skips all of that and leaves the dialog open.
    convert: () =>
      run('convert', async () => {
        const { document, draft } = await documentsApi.convert(documentId).catch(catchUp);
        toast(
          translate('Devis {number} mis en attente sur la caisse : reprenez-le pour encaisser.', { number }),
        );
        // The basket is priced again, while the paper promises its prices until a date.
        if (draft.totalSnapshot && draft.totalSnapshot !== document.total) {
          // Reached when the draft has a total that differs from the quote's, for instance 110.00
          // today against 100.00 on paper. It comes as a second toast, since the conversion itself
          // has succeeded.
          toast(
            translate("Les prix ont changé : {today} {currency} aujourd'hui, {quoted} sur le devis.", {
              today: formatDecimal(draft.totalSnapshot),
              quoted: formatDecimal(document.total),
              currency: currencyUnit(),
            }),
            'bad',
          );
        }
        // The owner is told directly, without updating the dialog's state, because the dialog
        // closes next. Only the document is replaced; the rest of the answer is carried over.
        onChanged({ ...answer, document });
        onClose();
        navigate('/');
      }),
    // Once the voided document is shown, its status hides the reason panel and the buttons for
    // sharing and voiding, so nothing here has to close them.
    makeVoid: (reason: string) =>
      run('void', async () => {
        show(await documentsApi.void(documentId, reason).catch(catchUp));
        toast(translate('{number} annulé.', { number }));
      }),
  };
}

/**
 * The phone from the document is only a first value, empty when the buyer has none. The message is
 * passed as a function, so the text is not built merely by drawing the button.
 */
function WhatsAppDocumentButton({ answer }: { answer: DocumentAnswer }) {
  return (
    <WhatsAppShareButton
      title={translate('Envoyer le document par WhatsApp')}
      hint={translate(
        "WhatsApp s'ouvre avec le document écrit : appuyez sur Envoyer. Le numéro n'est pas enregistré.",
      )}
      initialPhone={answer.document.buyer.phone ?? ''}
      buildMessage={() => documentShareText(answer)}
    />
  );
}

/**
 * Asks for the reason before voiding. The text lives here, so closing the panel discards it.
 */
function VoidPanel({ busy, onConfirm }: { busy: boolean; onConfirm: (reason: string) => void }) {
  const [reason, setReason] = useState('');
  // Without preventDefault the browser would submit the form itself and reload the page.
  function confirm(event: FormEvent): void {
    event.preventDefault();
    // The button is disabled while the trimmed reason is empty, which also stops the Enter key
    // from submitting, so a blank reason does not get this far.
    onConfirm(reason.trim());
  }
  return (
    <form onSubmit={confirm} className="grid justify-items-end gap-2 rounded-panel bg-bad-wash p-3">
      <Field
        className="w-full"
        label={translate("Motif de l'annulation")}
        hint={translate(
          'Le numéro reste utilisé ; le document est marqué « ANNULÉE ». Une facture annulée libère ses ventes pour une nouvelle facture.',
        )}
      >
        <Input
          autoFocus
          dir="auto"
          maxLength={DOCUMENT_VOID_REASON_MAX}
          value={reason}
          onChange={(event) => setReason(event.target.value)}
        />
      </Field>
      <Button type="submit" variant="danger" loading={busy} disabled={reason.trim() === ''}>
        {translate("Confirmer l'annulation")}
      </Button>
    </form>
  );
}

/** The sheet on a grey ground, shrunk where the screen is narrower than paper. */
function Preview({ ref, answer }: { ref: PaperRef; answer: DocumentAnswer }) {
  // The wrapper is measured, not the sheet: the sheet's size depends on the zoom, and measuring it
  // would feed the result back into itself.
  const place = useRef<HTMLDivElement>(null);
  const [zoom, setZoom] = useState(1);
  // A layout effect measures before the browser paints, so a narrow screen does not flash the
  // sheet at full size first.
  useLayoutEffect(() => {
    const element = place.current!;
    // A wrapper 397 px wide gives 397 / 794 = 0.5. The cap at 1 means that a wide screen does not
    // enlarge the paper. The 794 px are 210 mm at the 96 px per inch of CSS, rounded.
    const measure = () => setZoom(Math.min(1, element.clientWidth / SHEET_WIDTH_PX));
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    measure();
    // Stops the observer when the preview goes away; otherwise it could still call `measure` for
    // an element no longer in use.
    return () => sizes.disconnect();
  }, []);
  return (
    <div className="rounded-panel bg-counter-deep p-1 max-sm:-mx-4 sm:p-4">
      <div ref={place}>
        <SalesDocumentView ref={ref} {...answer} zoom={zoom} />
      </div>
    </div>
  );
}
