import { useState } from 'react';
import type { DocumentAnswer } from '../api/records/documents.ts';
import { basketToRequestLines } from '../basket/basket.ts';
import { serialsOnTicket } from '../basket/serials.ts';
import { BookedTicketNotice } from '../checkout/booked-ticket.tsx';
import { PaymentDialog } from '../checkout/payment-dialog.tsx';
import { translate } from '../language/translate.ts';
import { lazyPart } from '../ui/lazy-page.tsx';
import { lastUnanswered } from '../ui/sending/request-with-id.ts';
import { useToast } from '../ui/toasts.tsx';
import { WeighedQuantityDialog } from './ticket/lines/line-dialogs.tsx';
import { ParkBasketDialog, ParkedBasketsDialog } from './ticket/parked-baskets.tsx';
import type { Selling } from './use-selling.ts';

const CustomerPickerDialog = lazyPart(
  async () => (await import('./ticket/customer-picker.tsx')).CustomerPickerDialog,
);
const SerialPickerDialog = lazyPart(
  async () => (await import('./ticket/lines/serial-picker.tsx')).SerialPickerDialog,
);
const IssueQuoteDialog = lazyPart(
  async () => (await import('../documents/issue-dialogs.tsx')).IssueQuoteDialog,
);
const DocumentDialog = lazyPart(
  async () => (await import('../documents/document-dialog.tsx')).DocumentDialog,
);

/** Whatever lies over the selling screen. */
export function SellingDialogs({ selling }: { selling: Selling }) {
  const { parked, ticket, data, groupPrices, focusSearch, payment, cafe, dialog } = selling;
  const onClose = () => selling.setDialog(null);
  const toPay = ticketToPay(selling);
  return (
    <>
      <ArticleQuestion selling={selling} />
      {payment ? (
        <Payment selling={selling} />
      ) : (
        <BookedTicketNotice key={toPay} ticketKey={toPay} onPaid={selling.onPaid} />
      )}
      {dialog === 'park' && (
        <ParkBasketDialog
          name={cafe.label || parked.label}
          onClose={onClose}
          onPark={async (label) => {
            await parked.parkCurrentBasket(label);
            onClose();
            focusSearch();
          }}
        />
      )}
      {dialog === 'parked' && (
        <ParkedBasketsDialog
          drafts={parked.drafts}
          ticketBusy={ticket.basket.length > 0}
          onClose={onClose}
          onResume={async (draft) => {
            await parked.resumeParkedBasket(draft);
            onClose();
          }}
          onCancel={parked.cancelParkedBasket}
        />
      )}
      {dialog === 'customer' && (
        <CustomerPickerDialog
          title={data.loyalty ? translate('Client fidélité') : translate('Client')}
          groups={groupPrices ? data.groups : []}
          onClose={onClose}
          onPick={(customer) => {
            ticket.setCustomer(customer);
            onClose();
          }}
        />
      )}
      <QuoteDocument selling={selling} onClose={onClose} />
    </>
  );
}

/** What a payment without an answer would have been for. */
function ticketToPay({ ticket, cafe }: Selling): string {
  if (cafe.editing?.status === 'open') return cafe.editing.orderId;
  const isFree = ticket.basket.length === 0 && !cafe.editing && !cafe.adding && !cafe.table;
  // An order that is paid from the list of orders comes onto no ticket. Its receipt may take the place of an empty one.
  return (isFree && lastUnanswered('checkoutId')) || ticket.id;
}

/** How much, or which unit, of the article that was just touched. */
function ArticleQuestion({ selling }: { selling: Selling }) {
  const { entry, ticket } = selling;
  if (!entry.question) return null;
  const { ask, product } = entry.question;
  const close = () => entry.setQuestion(null);
  if (ask === 'quantity') {
    return (
      <WeighedQuantityDialog
        product={product}
        onClose={close}
        onDone={(quantity) => {
          close();
          entry.addProduct(product, quantity);
        }}
      />
    );
  }
  return (
    <SerialPickerDialog
      product={product}
      taken={serialsOnTicket(ticket.basket, product.productId)}
      onClose={close}
      onPick={(serial) => {
        close();
        entry.addSerialUnit(product, serial);
      }}
    />
  );
}

function Payment({ selling }: { selling: Selling }) {
  const { payment, quote, ticket, cafe, data, priceCustomerId, closePayment, onPaid } = selling;
  const shared = {
    basketDiscount: ticket.basketDiscount,
    loyaltyCustomerId: data.loyalty ? (ticket.customer?.customerId ?? null) : null,
    ticketCustomerId: ticket.customer?.customerId,
    onClose: closePayment,
    onPaid,
    onMethodChange: selling.showMethod,
  };
  if (payment?.of === 'order') {
    const order = {
      ...shared,
      ticketKey: payment.payment.orderId,
      total: payment.total,
      lines: [],
      draftId: null,
      priceCustomerId: null,
      cafe: payment.payment,
      onTotalOutdated: () => cafe.quoteAgain(payment.payment),
      ...(cafe.table && { divide: { covers: cafe.table.covers } }),
    };
    const isOnTicket = cafe.editing?.orderId === payment.payment.orderId;
    return isOnTicket || !data.loyalty ? (
      <PaymentDialog {...order} />
    ) : (
      cafe.slots.listedOrderPayment?.(order)
    );
  }
  if (!payment || !quote.quote) return null;
  return (
    <PaymentDialog
      {...shared}
      ticketKey={ticket.id}
      total={quote.quote.total}
      lines={basketToRequestLines(ticket.basket)}
      draftId={ticket.draftId}
      priceCustomerId={priceCustomerId}
      cafe={cafe.payNow}
      onTotalOutdated={() => {
        quote.retry();
        void data.reloadCatalogue();
      }}
    />
  );
}

/** Makes a quote document of the ticket, then shows it. */
function QuoteDocument({ selling, onClose }: { selling: Selling; onClose: () => void }) {
  const { ticket, quote, parked, dialog } = selling;
  const toast = useToast();
  const [issued, setIssued] = useState<DocumentAnswer | null>(null);
  return (
    <>
      {dialog === 'quote' && quote.quote && (
        <IssueQuoteDialog
          ticketId={ticket.id}
          lines={basketToRequestLines(ticket.basket)}
          basketDiscount={ticket.basketDiscount}
          total={quote.quote.total}
          customer={ticket.customer}
          turnsOutPaid={selling.turnsOutPaid}
          onClose={onClose}
          onIssued={(answer, beforeChanges) => {
            onClose();
            setIssued(answer);
            // The ticket has what is not on that quote.
            if (beforeChanges) return;
            toast(
              translate(
                'Devis {number} établi. Le panier est vidé : convertissez le devis en vente quand le client accepte.',
                { number: answer.document.number },
              ),
            );
            void parked.clearTicket();
          }}
        />
      )}
      {issued && (
        <DocumentDialog
          answer={issued}
          onClose={() => setIssued(null)}
          // A quote that became a sale waits among the parked baskets.
          onChanged={() => void parked.reloadDrafts()}
        />
      )}
    </>
  );
}
