import { flushSync } from 'react-dom';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { OrderRevision } from '../../api/records/cafe.ts';
import { sessionHas } from '../../api/session.ts';
import type { CafePayment } from '../../checkout/payment-props.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import type { CafeOrderInputs, PickupPayment } from '../../selling/cafe/cafe-controller.ts';
import { isChanged } from '../../selling/cafe/order-session.ts';
import { assertMayServe, type ServedOrder } from './check-rules.ts';
import { touchedSince } from './order-to-basket.ts';
import type { OrderRequests } from './use-order-requests.ts';
import type { OrderTicket } from './use-order-ticket.ts';

type OrderToPay = Pick<PickupPayment['payment'], 'orderId' | 'orderNumber'> & ServedOrder;

/** The three ways to be paid: now, when a sent order is collected, and for what is added to a paid one. */
export function orderPayment(
  { me, basket, setBasket, basketDiscount, openPickupPayment, toast }: CafeOrderInputs,
  ticket: OrderTicket,
  requests: OrderRequests,
) {
  const { editing, adding, table, changed } = ticket;

  async function openPayment({ orderId, orderNumber }: OrderToPay): Promise<void> {
    const { total, revision, needsDiscountRight } = await cafeApi.quote(orderId, basketDiscount);
    if (needsDiscountRight && !sessionHas(me, 'sale.discount')) {
      toast(translate('Un article a été offert sur une autre caisse : un gérant doit encaisser.'), 'bad');
      return;
    }
    openPickupPayment({ total, payment: { kind: 'pickup', orderId, revision, orderNumber } });
    // A colleague has changed it: closed again, the payment would uncover another total than it asked.
    const session = ticket.state.latest();
    const isOutdated = session.editing?.orderId === orderId && session.editing.baseRevision !== revision;
    if (isOutdated && !isChanged(session, ticket.latestBasket.current)) await ticket.loadOrder(orderId, true);
  }

  async function payOrder(order: OrderToPay): Promise<void> {
    // Refused only when it is confirmed, the payment would have gone through the card terminal already.
    if (me.shift === null) {
      toast(translate('Aucune caisse ouverte. Ouvrez la caisse avant de vendre.'), 'bad');
      return;
    }
    const refusal = await requests.run('pay', async () => {
      assertMayServe(order, me);
      if (editing?.orderId === order.orderId && changed) {
        const revised = await requests.revise(editing);
        const late = touchedSince(basket, ticket.latestBasket.current);
        // The payment may be closed again: without their new ids, the added lines would be cancelled and made anew.
        // Drawn at once, since `openPayment` looks at the ticket.
        flushSync(() => {
          setBasket(() => late);
          ticket.putOnTicket(revised, table?.serverName, { loadedQty: {} });
        });
        if (revised.priceChanged) toast(priceChangedText(revised.revision));
      }
      await openPayment(order);
    });
    if (!refusal) return;
    toast(refusal, 'bad');
    // It is not about the ticket, and would turn up under the next customer's.
    if (editing?.orderId !== order.orderId) requests.setError(null);
  }

  function interceptPay(): boolean {
    // The ticket is on its way to the kitchen: paid now, it would go there twice.
    if (requests.busy || ticket.unansweredSend) return true;
    if (table && (!editing || changed)) {
      toast(translate("Envoyez d'abord la commande en cuisine, puis encaissez."), 'bad');
      return true;
    }
    if (adding && adding.businessDate !== me.businessDate) {
      // Refused only when it is confirmed, the payment would have gone through the card terminal already.
      ticket.state.change({ adding: null });
      toast(
        translate('La commande a été payée un autre jour : ces articles font une nouvelle commande.'),
        'bad',
      );
      return true;
    }
    if (editing?.status === 'open') void payOrder({ ...editing, ...table });
    return editing !== null;
  }

  return {
    payNow: payNowOf(ticket),
    payOrder,
    interceptPay,
    // The payment goes on showing its refusal when no new total can be had.
    quoteAgain: (order: OrderToPay) => void openPayment(order).catch(() => {}),
  };
}

function payNowOf({ editing, adding, table, mode, label }: OrderTicket): CafePayment | null {
  if (editing || table) return null;
  if (!adding) return { kind: 'now', mode, label: label.trim() || null };
  const { orderId, baseRevision, orderNumber } = adding;
  return { kind: 'addition', orderId, baseRevision, orderNumber };
}

export function amountToPay({ payable, total }: { payable?: string | null; total: string }): string {
  return payable ?? total;
}

export function priceChangedText(revision: OrderRevision): string {
  return translate("Le total a changé depuis l'envoi : nouveau total {amount} {currency}", {
    amount: formatDecimal(amountToPay(revision)),
    currency: currencyUnit(),
  });
}
