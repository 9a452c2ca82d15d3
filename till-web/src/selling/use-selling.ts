import { MINUTE_MS } from '@kavru/domain/time/spans';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { Catalogue } from '../api/records/catalogue.ts';
import type { CheckoutAnswer } from '../api/records/sales.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { navigate } from '../base/hash-route.ts';
import { forgetStoredTicket } from '../base/storage.ts';
import { announce } from '../base/window-events.ts';
import { priceCustomerIdOf } from '../basket/price-groups.ts';
import { type TicketQuote, useQuote } from '../basket/use-quote.ts';
import { wasPaidUnheard } from '../checkout/booked-ticket.tsx';
import type { PaidTicket } from '../checkout/payment-props.ts';
import { useCustomerDisplay } from '../customer-display/link/use-customer-display.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { isDialogOpen } from '../ui/dialogs/dialog-stack.ts';
import { useToast } from '../ui/toasts.tsx';
import { useIsShown } from '../ui/use-is-shown.ts';
import { usePoll } from '../ui/use-poll.ts';
import type { PickupPayment, UseCafe } from './cafe/cafe-controller.ts';
import { forgetOrderSession } from './cafe/stored-order.ts';
import { indexCatalogue, NO_FILTERS } from './grid/catalogue-filters.ts';
import { useSellingKeys } from './selling-keys.ts';
import { maySellAtPricesOf } from './ticket/price-rights.ts';
import { useParkedBaskets } from './ticket/use-parked-baskets.ts';
import { useTicket } from './ticket/use-ticket.ts';
import { type ArticleEntry, useArticleEntry } from './use-article-entry.ts';
import { useSellingData } from './use-selling-data.ts';

const NOT_LOADED: Catalogue = { taxCategories: [], categories: [], products: [] };

/** Shorter than the pause between two typed letters, longer than that between two scanned digits. */
export const TYPING_PAUSE_MS = 80;

/** What is being paid: the ticket, or an order of the café that the kitchen already has. */
type OpenPayment = { of: 'ticket' } | ({ of: 'order' } & PickupPayment);

type OpenDialog = 'park' | 'parked' | 'customer' | 'quote';

/** What a ticket can come to: its payment, a parked basket or a quote document. */
type TicketEnd = 'pay' | 'park' | 'quote';

export type Selling = ReturnType<typeof useSelling>;

/** Everything that happens on the selling screen; the components beside this file only draw it. */
export function useSelling(useCafe: UseCafe) {
  const { me, refresh } = useSession();
  const toast = useToast();
  const ticket = useTicket();
  const data = useSellingData();
  const [filters, setFilters] = useState(NO_FILTERS);
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const [payment, setPayment] = useState<OpenPayment | null>(null);
  const [result, setResult] = useState<PaidTicket | null>(null);
  const { basketDiscount, customer } = ticket;
  const floor = useWayToFloor();
  const turnsOutPaid = () => wasPaidUnheard(ticket.id, onPaid);

  // Some of what the café may call stands further down: it calls nothing before the screen is drawn.
  const cafe = useCafe({
    me,
    basket: ticket.basket,
    setBasket: ticket.setBasket,
    products: data.catalogue?.products,
    categories: data.catalogue?.categories,
    basketDiscount,
    draftId: ticket.draftId,
    resetTicket,
    scan: (code) => void entry.lookupSearchCode(code),
    turnsOutPaid,
    openPickupPayment(pickup) {
      // It would be cleared away with the order that is paid.
      if (entry.lookups.running > 0) toast(articleAwaited(), 'bad');
      else setPayment({ of: 'order', ...pickup });
    },
    toast,
    paying: payment !== null,
    onCheckSent() {
      display.showIdle();
      floor.leave();
    },
  });

  const ingredientIds = cafe.menu?.ingredientIds;
  const index = useMemo(
    () => indexCatalogue(data.catalogue ?? NOT_LOADED, ingredientIds),
    [data.catalogue, ingredientIds],
  );
  const groupPrices = data.groups.length > 0 && !cafe.enabled;
  const priceCustomerId = priceCustomerIdOf(customer, {
    cafe: !groupPrices || !sessionHas(me, 'customer.group_pricing'),
  });
  const quote = useQuote({
    basket: ticket.basket,
    basketDiscount,
    priceCustomerId,
    order: cafe.editing,
    asSent: !cafe.changed,
  });
  // A promotion may begin or end while the ticket waits for its customer. What is being paid stays as it was said.
  usePoll(() => {
    if (payment === null && ticket.basket.length > 0) quote.retry();
  }, MINUTE_MS);

  const display = useCustomerDisplay({
    basket: ticket.basket,
    quote,
    paying: payment !== null,
    orderTotal: payment?.of === 'order' ? payment.total : undefined,
    sale: result?.sale,
    catalogue: data.catalogue,
  });

  const searchField = useRef<HTMLInputElement>(null);
  const entry = useArticleEntry({ ticket, cafe, catalogue: data.catalogue, index, filters, searchField });
  const parked = useParkedBaskets({
    ticket,
    cafe,
    catalogue: data.catalogue,
    isSellable: (product) => index.isSellable(product.productId),
    resetTicket() {
      entry.forgetLookups();
      resetTicket();
    },
    turnsOutPaid,
  });
  const { endTicket, payWished } = useTicketEnd({
    entry,
    quote,
    unsettled: parked.unsettled,
    possible: me.shift !== null && ticket.basket.length > 0 && payment === null,
    pay() {
      if (!cafe.interceptPay() && !isForManager()) setPayment({ of: 'ticket' });
    },
    show: setDialog,
  });
  const focusSearch = useSellingKeys(searchField, {
    pay: () => endTicket('pay'),
    capture: entry.addToSearch,
  });

  /** Refused only when it is confirmed, the payment would have been taken already. */
  function isForManager(): boolean {
    if (maySellAtPricesOf(ticket, me)) return false;
    toast(translate("Ce ticket a un prix modifié ou une remise : un gérant doit l'encaisser."), 'bad');
    return true;
  }

  function resetTicket(): void {
    ticket.clear();
    cafe.reset();
  }

  function onPaid(answer: PaidTicket): void {
    const order = payment?.of === 'order' ? payment.payment : null;
    setPayment(null);
    // What was asked about this ticket would open by itself over the next one.
    setDialog(null);
    entry.setQuestion(null);
    cafe.closeDialogs();
    if (order && cafe.table) floor.returnLater();
    resetTicket();
    setResult(answer);
    // Stock went down, and dishes may have run out.
    void data.reloadCatalogue();
    cafe.reloadMenu();
    cafe.reloadOrders();
    if (order || answer.order) announce('kavru:print-jobs');
    toast(paidText(answer, order?.orderNumber));
  }

  /** What was scanned over the last sale is the first article of the next one. */
  function nextSale(scanned = ''): void {
    setResult(null);
    if (floor.returnNow()) return;
    focusSearch();
    // Also without a scan: what was looked for in vain would hide the goods from the next customer.
    entry.setSearch(scanned);
    void entry.lookupSearchCode(scanned);
  }

  return {
    me,
    refreshSession: refresh,
    ticket,
    data,
    index,
    filters,
    setFilters,
    cafe,
    groupPrices,
    priceCustomerId,
    quote,
    searchField,
    focusSearch,
    entry,
    parked,
    dialog,
    setDialog,
    turnsOutPaid,
    endTicket,
    payWished,
    payment,
    showMethod: display.showMethod,
    closePayment: () => setPayment(null),
    onPaid,
    result,
    nextSale,
  };
}

function paidText(
  { sale }: CheckoutAnswer,
  orderNumber: PickupPayment['payment']['orderNumber'] | undefined,
): string {
  const paid = { amount: formatDecimal(sale.total), currency: currencyUnit() };
  return orderNumber === undefined
    ? translate('Vente enregistrée — {amount} {currency}', paid)
    : translate('Commande N° {n} encaissée — {amount} {currency}', { n: orderNumber, ...paid });
}

const articleAwaited = () => translate("Un article n'est pas encore sur le ticket : vérifiez-le d'abord.");

/**
 * A ticket ends whole. What the engine is still looking up would be cleared away with it, and leave the shop unpaid.
 * Whoever asks right after the last article need not ask again: it happens as soon as that article is on the ticket,
 * and the payment opens with the new total.
 */
function useTicketEnd(till: {
  entry: ArticleEntry;
  quote: TicketQuote;
  /** Paid now, a ticket that is parked already would stay in the list and could be paid again. */
  unsettled: boolean;
  possible: boolean;
  pay: () => void;
  show: (dialog: OpenDialog) => void;
}) {
  const { entry, quote, unsettled, possible, pay, show } = till;
  const { running, missed } = entry.lookups;
  const toast = useToast();
  const [wish, setWish] = useState<{ end: TicketEnd; missed: number } | null>(null);

  useEffect(() => {
    if (!wish || running > 0) return;
    const fulfil = () => {
      if (missed > wish.missed || entry.question || isDialogOpen()) {
        toast(articleAwaited(), 'bad');
      } else if (possible && wish.end !== 'pay') {
        show(wish.end);
      } else if (possible && quote.error === null) {
        if (!quote.current || unsettled) return;
        pay();
      }
      setWish(null);
    };
    if (entry.search === '') return fulfil();
    // The text may be a code that is being scanned: the rest of it would go into the dialog.
    const timer = setTimeout(fulfil, TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  });

  return {
    endTicket: (end: TicketEnd) => setWish({ end, missed }),
    payWished: wish?.end === 'pay',
  };
}

/** At a table, the floor is the place to go back to after a sale. */
function useWayToFloor() {
  const { me, logout } = useSession();
  const isShown = useIsShown();
  const [returning, setReturning] = useState(false);

  function leave(): void {
    forgetStoredTicket();
    forgetOrderSession();
    // Whoever went to another page before the kitchen had answered stays there.
    if (isShown()) navigate('/salle');
    if (me.restaurant?.logoutAfterSend) void logout();
  }

  return {
    leave,
    returnLater: () => setReturning(true),
    /** Whether there was a table to return to. */
    returnNow(): boolean {
      setReturning(false);
      if (returning) leave();
      return returning;
    },
  };
}
