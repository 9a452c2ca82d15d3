/*
 * Tells the story of one transfer in three separate blocks: its facts, the notices about its
 * state, and the list of its receipts. All three read from the same transfer object and change
 * nothing in it. The notices are independent conditions, so several can stand together. The
 * receipts block holds the only state here, the receipt whose printable note is open.
 */
import { useState } from 'react';
import type { Destinations, Transfer, TransferReceipt } from '../api/calls/transfers-api.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { amountWithUnit, currencyUnit } from '../format/locale.ts';
import { formatDecimal, formatQuantity, isZeroDecimal } from '../format/money.ts';
import { leftToRight, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { Fact, Facts } from '../ui/values/facts.tsx';
import { endsOf } from './places.ts';
import { damageText, TransferReceiptNote } from './transfer-notes.tsx';

// Where a transfer goes, and what has happened to it so far.

interface StoryProps {
  /**
   * Destinations are needed only where outlets are named, so the notices take the transfer alone.
   */
  transfer: Transfer;
  destinations: Destinations;
}

export function TransferFacts({ transfer, destinations }: StoryProps) {
  // The request number is renamed to match the placeholder in the translated sentence. A transfer
  // can carry a request id without a number; it then gets the general sentence, so the link to a
  // request is still mentioned.
  const { sentAt, receivedAt, note, requestId, requestNumber: n } = transfer;
  const { from, to } = endsOf(destinations, transfer);
  return (
    <Facts>
      <Fact label={translate('place::Depuis')}>{from}</Fact>
      <Fact label={translate('Vers')}>{to}</Fact>
      <Fact label={translate('Envoyé le')}>{sentAt ? formatShortDateTime(sentAt) : '—'}</Fact>
      <Fact label={translate('Reçu le')}>{receivedAt ? formatShortDateTime(receivedAt) : '—'}</Fact>
      {note && (
        <Fact wide label={translate('Note')}>
          <bdi>{note}</bdi>
        </Fact>
      )}
      {requestId && (
        <Fact wide label={translate('Répond à une demande')}>
          {n
            ? translate('Ce transfert répond à la demande {n}.', { n })
            : translate('Ce transfert répond à une demande de transfert du magasin destinataire.')}
        </Fact>
      )}
    </Facts>
  );
}

/**
 * Each notice tests its own field, and their order here is their order on screen. A partly
 * received inbound transfer with damaged goods shows at least two: what is still in transit, and
 * the loss.
 */
export function TransferNotices({ transfer }: { transfer: Transfer }) {
  const { valueRemaining, damagedValue, discrepancyValue, cancelReason, closeNote } = transfer;
  // Builds the two placeholders that the translated sentences expect. The figure is wrapped as
  // left-to-right text, so it keeps its order inside a right-to-left sentence.
  const amount = (value: string) => ({ v: leftToRight(formatDecimal(value)), currency: currencyUnit() });
  // Decides whose loss the damage notice describes: this shop's for an arriving transfer, the
  // receiving shop's for one that was sent. The notices about who may receive make sense only for
  // arrivals.
  const isInbound = transfer.direction === 'in';
  // Computed even when the value is zero; the check before the alert keeps a zero from being
  // shown.
  const damage = amount(damagedValue);
  return (
    <>
      {isInbound && <ClaimNotices transfer={transfer} />}
      {transfer.status === 'partially_received' && (
        <Alert tone="brand">
          {inOneLine([
            translate('Réception partielle : {q} encore en transit', {
              q: formatQuantity(transfer.quantityRemaining),
            }),
            !isZeroDecimal(valueRemaining) && amountWithUnit(valueRemaining),
          ])}
        </Alert>
      )}
      {!isZeroDecimal(damagedValue) && (
        <Alert tone="warn">
          {isInbound
            ? translate(
                'Marchandise abîmée : perte de {v} {currency} pour ce magasin, au coût du transfert (dans le rapport du jour).',
                damage,
              )
            : translate(
                "Marchandise abîmée à l'arrivée : perte de {v} {currency} pour le magasin qui l'a reçue.",
                damage,
              )}
        </Alert>
      )}
      {cancelReason && <Alert tone="warn">{translate('Motif : {r}', { r: cancelReason })}</Alert>}
      {transfer.hasDiscrepancy && (
        <Alert tone="warn">
          {inOneLine([
            translate('Écarts constatés à la réception : {r}', { r: transfer.receiveReason ?? '—' }),
            !isZeroDecimal(discrepancyValue) &&
              translate('valeur manquante ou abîmée : {v} {currency}', amount(discrepancyValue)),
          ])}
        </Alert>
      )}
      {closeNote && (
        <Alert tone="ok">{translate('Clôturé par le propriétaire : {n}', { n: closeNote })}</Alert>
      )}
    </>
  );
}

/** What is addressed to a whole outlet is received by one of its tills, and the cloud says which. */
function ClaimNotices({ transfer }: { transfer: Transfer }) {
  // True when the transfer can be received here, but not offline. Such a transfer gets exactly one
  // of two notices: the warning if an earlier claim was released, otherwise the plain hint that a
  // connection is needed. One that can be received offline gets neither. The last notice stands
  // apart, for a transfer that has been received, but not here.
  const needsCloud = transfer.receivable && !transfer.receivableOffline;
  return (
    <>
      {needsCloud && transfer.claimReleasedAt && (
        <Alert tone="warn">
          {translate(
            "Le propriétaire a libéré la réception de ce transfert par cette caisse : la réceptionner demande à nouveau l'accord du cloud (internet). Une autre caisse du magasin peut le prendre.",
          )}
        </Alert>
      )}
      {needsCloud && !transfer.claimReleasedAt && (
        <Alert tone="brand">
          {translate(
            'Envoyé à tout le magasin : la réception demande une connexion internet (une seule caisse peut le réceptionner).',
          )}
        </Alert>
      )}
      {transfer.receivedAt && !transfer.receivedHere && (
        <Alert tone="warn">{translate('Déjà réceptionné par une autre caisse du magasin.')}</Alert>
      )}
    </>
  );
}

export function TransferReceipts({ transfer, destinations }: StoryProps) {
  // Keeps the receipt together with its position, because the printed note shows both and a
  // receipt doesn't carry its own place. The index counts from 0 and the position from 1, so the
  // first of two receipts is printed as 1 of 2. Undefined means that no note is open, and closing
  // the note sets it back to that.
  const [printed, setPrinted] = useState<{ receipt: TransferReceipt; position: number }>();
  // Without receipts the title is dropped too. This return has to stay below the state hook, since
  // React needs the same hooks on every render.
  if (transfer.receipts.length === 0) return null;
  return (
    <section>
      <SubsectionTitle>{translate('Réceptions')}</SubsectionTitle>
      <ol className="divide-y divide-line text-sm">
        {transfer.receipts.map((receipt, place) => (
          <li key={receipt.receiptId} className="flex items-center justify-between gap-3 py-2">
            <div className="min-w-0 break-words">
              <p>
                {inOneLine([
                  translate('Réception {n}', { n: place + 1 }),
                  formatShortDateTime(receipt.receivedAt),
                  receipt.final && translate('dernière'),
                ])}
              </p>
              <p className="text-ink-soft">{inOneLine([receipt.reason, damageText(receipt)])}</p>
            </div>
            <Button
              size="sm"
              aria-label={translate('Imprimer la réception {n}', { n: place + 1 })}
              onClick={() => setPrinted({ receipt, position: place + 1 })}
            >
              {translate('Imprimer')}
            </Button>
          </li>
        ))}
      </ol>
      {printed && (
        <TransferReceiptNote
          {...{ transfer, destinations, ...printed }}
          onClose={() => setPrinted(undefined)}
        />
      )}
    </section>
  );
}
