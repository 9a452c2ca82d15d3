/*
 * Lets a cashier enter an exchange, see its price, settle the difference and post it. The form
 * holds one draft; its lines go to the quote, and draft and quote together give the settlement
 * that decides what is still to pay. Confirming builds the request from all of these and passes it
 * to `useRefund`, directly or by way of a manager's approval. The ids of an unanswered attempt are
 * kept under a subject, so that sending again cannot book twice. Once recorded, the exchange
 * replaces the form on screen.
 */
import { type FormEvent, useId, useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { ExchangeQuote, ExchangeRequest } from '../../api/records/returns.ts';
import type { SaleDetail } from '../../api/records/sales.ts';
import { useChangedTotal } from '../../checkout/changed-total.ts';
import { ChangeBox } from '../../checkout/tenders/cash-fields.tsx';
import { useLocale } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { ApprovalDialog } from '../../staff/approval-dialog.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { ChoiceButtons } from '../../ui/forms/choice-buttons.tsx';
import { Field } from '../../ui/forms/fields.tsx';
import { Alert } from '../../ui/notices.tsx';
import { unansweredIds, useRequestWithId } from '../../ui/sending/request-with-id.ts';
import { useToast } from '../../ui/toasts.tsx';
import { useRefund } from '../use-refund.ts';
import { ExchangeAmountRows, ExchangeDone, type RecordedExchange } from './exchange-done.tsx';
import {
  EXCHANGE_IDS,
  type ExchangeDraft,
  exchangeLines,
  exchangeRequest,
  exchangeTenders,
  hasReason,
  newExchange,
  type Settlement,
  settle,
} from './exchange-request.ts';
import { NewArticles } from './new-articles.tsx';
import { ReturnedArticles } from './returned-articles.tsx';
import { useExchangeQuote } from './use-exchange-quote.ts';

/** The dialog stands still while articles are added. */
const HEIGHT = 768;

/**
 * The id and the lines are all the dialog reads of a sale, so callers need not hold the full
 * record.
 */
type SoldTicket = Pick<SaleDetail['sale'], 'saleId' | 'lines'>;

/** Takes articles of an earlier sale back and gives others, in one step: only the difference is paid. */
export function ExchangeDialog({
  sale,
  arabicNames,
  returnCount = 0,
  onClose,
  onDone,
}: {
  sale: SoldTicket;
  /** By product. */
  arabicNames: ReadonlyMap<string, string>;
  /** How many returns of the sale the cashier sees. Until one more shows, an unanswered exchange is repeated. */
  returnCount?: number;
  onClose: () => void;
  /** The exchange is recorded; the dialog stays open to show its documents. */
  onDone: () => void;
}) {
  // Once set, the form is unmounted together with its draft, and the dialog shows the result until
  // it is closed.
  const [posted, setPosted] = useState<RecordedExchange | null>(null);
  if (posted) return <ExchangeDone {...posted} onClose={onClose} />;
  // With no returns seen, the subject for sale s1 is 'exchange 1 of s1'. After one more return
  // shows it is 'exchange 2 of s1', which starts with ids of its own.
  return (
    <ExchangeForm
      subject={`exchange ${returnCount + 1} of ${sale.saleId}`}
      sale={sale}
      arabicNames={arabicNames}
      onClose={onClose}
      onPosted={(recorded) => {
        setPosted(recorded);
        onDone();
      }}
    />
  );
}

function ExchangeForm({
  subject,
  sale,
  arabicNames,
  onClose,
  onPosted,
}: {
  subject: string;
  sale: SoldTicket;
  arabicNames: ReadonlyMap<string, string>;
  onClose: () => void;
  onPosted: (recorded: RecordedExchange) => void;
}) {
  const formId = useId();
  const { scale } = useLocale();
  // The function itself is passed, so React calls it once, for the first drawing.
  const [draft, setDraft] = useState(newExchange);
  // Merges into the latest draft and not the drawn one, so two changes in a row do not undo each
  // other.
  const change = (changes: Partial<ExchangeDraft>) => setDraft((shown) => ({ ...shown, ...changes }));

  const lines = exchangeLines(draft);
  // `current` goes false as soon as the lines differ from those quoted, which blocks confirming on
  // an outdated amount until the next quote arrives.
  const { quote, error, current, retry } = useExchangeQuote(sale.saleId, lines);
  // Goods that an unheard attempt has taken back have no price any more. Only sending again tells what was booked.
  const mayBeBooked = error !== null && unansweredIds(subject) !== null;
  const settlement = settle(draft, quote, scale);
  // With nothing due, or with payment by card, no cash has to be counted. In cash, a change of
  // null means that the amount received cannot be accepted.
  const paid = settlement.due === 0n || draft.paidBy !== 'cash' || settlement.change !== null;

  // Created before the posting hook, which reports refusals and bookings to it. On a changed price
  // it can ask for a new quote through `retry`, and `explain` then words the refusal with the old
  // and the new amount.
  const changedTotal = useChangedTotal(quote?.netDue, retry);
  const refund = usePostExchange(subject, draft, onPosted, changedTotal);
  const { busy } = refund;
  const refusal = changedTotal.explain(refund.refusal);

  // The submit button sits in the footer outside the form and reaches it through `formId`. Default
  // handling is stopped because it would reload the page.
  function confirm(event: FormEvent): void {
    event.preventDefault();
    // The button can also be open for an unanswered attempt, so the lines are checked here once
    // more.
    if (!lines) return;
    const tenders = exchangeTenders(draft, settlement, scale);
    // The ids are part of the request before any approval is asked for, so the manager approves
    // the very body that is posted afterwards, with just the approval id added.
    refund.request({ ...refund.ids(), ...exchangeRequest(sale, draft, lines, tenders) });
  }

  // While a request is under way the modal has no `onClose` and the cancel button is off, so the
  // form stays until the answer is in. The error of the quote is hidden when an earlier attempt
  // may be booked, since sending again is then the way forward.
  return (
    <Modal
      title={translate('Échange')}
      width={960}
      height={HEIGHT}
      onClose={busy ? undefined : onClose}
      footer={
        <>
          {quote && !hasReason(draft) && (
            <p className="w-full text-balance text-sm sm:w-0 sm:grow">
              {translate('Choisissez la raison du retour (et précisez-la pour « Autre »).')}
            </p>
          )}
          {refusal && <Alert className="w-full">{refusal}</Alert>}
          <Button size="touch" variant="ghost" disabled={busy} onClick={onClose}>
            {translate('Annuler')}
          </Button>
          <Button
            type="submit"
            form={formId}
            size="touch"
            variant="primary"
            loading={busy}
            disabled={!(current || mayBeBooked) || !hasReason(draft) || !paid}
          >
            {refund.mayRefund ? translate("Valider l'échange") : translate('Demander la validation')}
          </Button>
        </>
      }
    >
      {/* Side by side where there is room: what is left to pay stays in sight over long lists of articles. */}
      <div className="grid grid-cols-1 items-start gap-6 lg:grid-cols-[minmax(0,1fr)_20rem]">
        <div className="space-y-6">
          <section>
            <h3 className="mb-2 font-bold text-lg">{translate('1. Articles rendus')}</h3>
            <ReturnedArticles lines={sale.lines} arabicNames={arabicNames} draft={draft} change={change} />
          </section>
          <section data-unsaved={draft.articles.length > 0 || undefined}>
            <h3 className="mb-2 font-bold text-lg">{translate('2. Nouveaux articles')}</h3>
            <NewArticles
              articles={draft.articles}
              quote={quote}
              onChange={(articles) => change({ articles })}
            />
          </section>
        </div>
        <form id={formId} onSubmit={confirm} className="lg:sticky lg:top-0">
          <h3 className="mb-2 font-bold text-lg">{translate('3. Règlement')}</h3>
          {error && !mayBeBooked && <Alert>{error}</Alert>}
          {!quote && !error && (
            <p className="text-ink-soft">
              {translate('Indiquez les articles rendus et les nouveaux articles pour voir le montant.')}
            </p>
          )}
          {quote && <SettlementFields quote={quote} draft={draft} settlement={settlement} change={change} />}
        </form>
      </div>
      {refund.asked && (
        <ApprovalDialog
          kind="exchange"
          request={refund.asked}
          onClose={refund.cancelApproval}
          onApproved={refund.approve}
        />
      )}
    </Modal>
  );
}

/**
 * Joins two layers: `useRefund` decides whether an approval is needed and holds the refusal, and
 * inside it `useRequestWithId` sends the request under ids that last beyond a lost answer.
 */
function usePostExchange(
  subject: string,
  draft: ExchangeDraft,
  onPosted: (recorded: RecordedExchange) => void,
  changedTotal: ReturnType<typeof useChangedTotal>,
) {
  const toast = useToast();
  const repeated = useRequestWithId(EXCHANGE_IDS, subject);
  const refund = useRefund(
    (request: ExchangeRequest) =>
      repeated.send({
        request,
        post: tillApi.exchange,
        // Takes the time of booking from the sale in the answer.
        recordedAt: ({ sale }) => sale.postedAt,
        onRecorded(exchange, beforeChanges) {
          // With `beforeChanges`, the till had booked an earlier entry and not what the form shows
          // now. The usual success message would then be misleading, and the amount is not
          // reported as the booked one.
          if (!beforeChanges) {
            toast(translate('Échange enregistré'));
            changedTotal.onBooked(exchange.netDue);
          }
          // Called in both cases, as an exchange is recorded either way; the flag goes along so
          // that the result can say which entry it was.
          onPosted({ exchange, beforeChanges });
        },
      }),
    { typed: draft, onRefused: (error) => void changedTotal.onRefused(error) },
  );
  // The ids are handed out too, because `confirm` has to put them into the request.
  return { ...refund, ids: repeated.ids };
}

function SettlementFields({
  quote,
  draft,
  settlement,
  change,
}: {
  quote: ExchangeQuote;
  draft: ExchangeDraft;
  settlement: Settlement;
  change: (changes: Partial<ExchangeDraft>) => void;
}) {
  const { scale } = useLocale();
  // For 76.50 due, the row reads as left to pay and the payment fields appear. At 0 the refund is
  // shown instead, and no means of payment is asked for.
  const owes = settlement.due > 0n;
  // In cash, a null change marks the field as invalid, while a null `received` tells the change
  // box that the text could not be read as an amount.
  return (
    <>
      <ExchangeAmountRows
        amounts={quote}
        offCarnet={quote.refundToCredit}
        label={owes ? translate('Reste à payer') : translate('À rendre au client')}
        result={owes ? quote.netDue : quote.netRefund}
      />
      {owes && (
        <div className="mt-3 grid items-start gap-3 sm:grid-cols-2 lg:grid-cols-1">
          <ChoiceButtons
            label={translate('Moyen de paiement')}
            choices={[
              { value: 'cash', label: translate('Espèces') },
              { value: 'external_terminal', label: translate('Carte (TPE)') },
            ]}
            value={draft.paidBy}
            onChange={(paidBy) => change({ paidBy })}
            className="sm:col-span-2 lg:col-span-1"
          />
          {draft.paidBy === 'cash' && (
            <>
              <Field label={translate('Montant reçu')}>
                <AmountInput
                  placeholder={formatDecimal(quote.netDue)}
                  aria-invalid={settlement.change === null || undefined}
                  className="h-14 text-xl"
                  value={draft.received}
                  onChange={(received) => change({ received })}
                />
              </Field>
              <ChangeBox change={settlement.change} unreadable={settlement.received === null} scale={scale} />
            </>
          )}
        </div>
      )}
    </>
  );
}
