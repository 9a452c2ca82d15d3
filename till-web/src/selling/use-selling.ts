import { MINUTE_MS } from '@kavru/domain/time/spans';
import { useMemo, useRef, useState } from 'react';
import type { Catalogue } from '../api/records/catalogue.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { priceCustomerIdOf } from '../basket/price-groups.ts';
import { useQuote } from '../basket/use-quote.ts';
import { wasPaidUnheard } from '../checkout/booked-ticket.tsx';
import { useCustomerDisplay } from '../customer-display/link/use-customer-display.ts';
import { translate } from '../language/translate.ts';
import { useToast } from '../ui/toasts.tsx';
import { usePoll } from '../ui/use-poll.ts';
import { useAfterPayment } from './after-payment.ts';
import type { CafeController, PickupPayment, UseCafe } from './cafe/cafe-controller.ts';
import { type CatalogueIndex, indexCatalogue, NO_FILTERS } from './grid/catalogue-filters.ts';
import { useSellingKeys } from './selling-keys.ts';
import { maySellAtPricesOf } from './ticket/price-rights.ts';
import { useParkedBaskets } from './ticket/use-parked-baskets.ts';
import { type Ticket, useTicket } from './ticket/use-ticket.ts';
import { useTicketEnd } from './ticket-end.ts';
import { useArticleEntry } from './use-article-entry.ts';
import { type SellingData, useSellingData } from './use-selling-data.ts';

const NOT_LOADED: Catalogue = { taxCategories: [], categories: [], products: [] };

/** What is being paid: the ticket, or an order of the café that the kitchen already has. */
type OpenPayment = { of: 'ticket' } | ({ of: 'order' } & PickupPayment);

type OpenDialog = 'park' | 'parked' | 'customer' | 'quote';

export type Selling = ReturnType<typeof useSelling>;

/** Everything that happens on the selling screen; the components beside this file only draw it. */
export function useSelling(useCafe: UseCafe) {
  const { me, refresh } = useSession();
  const toast = useToast();
  const ticket = useTicket();
  const data = useSellingData();
  const searchField = useRef<HTMLInputElement>(null);
  const [filters, setFilters] = useState(NO_FILTERS);
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const [payment, setPayment] = useState<OpenPayment | null>(null);
  const paying = payment !== null;
  const paidOrder = payment?.of === 'order' ? payment : undefined;
  const turnsOutPaid = () => wasPaidUnheard(ticket.id, sale.onPaid);

  // Some of what the café may call stands further down: it calls nothing before the screen is drawn.
  const cafe = useCafe({
    me,
    basket: ticket.basket,
    setBasket: ticket.setBasket,
    products: data.catalogue?.products,
    categories: data.catalogue?.categories,
    basketDiscount: ticket.basketDiscount,
    draftId: ticket.draftId,
    resetTicket,
    turnsOutPaid,
    openPickupPayment: (order) => endTicket({ order }),
    toast,
    paying,
    onCheckSent() {
      display.showIdle();
      sale.leaveTable();
    },
  });
  const index = useCatalogueIndex(data.catalogue, cafe.menu?.ingredientIds);
  const prices = useTicketPrices(ticket, cafe, data.groups, paying);
  const { quote } = prices;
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
  const { endTicket, wished } = useTicketEnd({
    subject: (cafe.editing ?? cafe.adding)?.orderId ?? ticket.draftId ?? ticket.id,
    entry,
    quote,
    unsettled: parked.unsettled,
    possible: me.shift !== null && ticket.basket.length > 0 && !paying,
    paying,
    pay() {
      if (cafe.interceptPay()) return;
      // Refused only when it is confirmed, the payment would have been taken already.
      if (maySellAtPricesOf(ticket, me)) setPayment({ of: 'ticket' });
      else toast(translate("Ce ticket a un prix modifié ou une remise : un gérant doit l'encaisser."), 'bad');
    },
    payOrder(order) {
      // What else is on the ticket is not in that total, and would be cleared away with it.
      const isFree = ticket.basket.length === 0 || (cafe.editing && !cafe.changed);
      if (isFree) setPayment({ of: 'order', ...order });
    },
    send: () => cafe.sendable && cafe.send(),
    show: setDialog,
  });
  const focusSearch = useSellingKeys(searchField, {
    pay: () => endTicket('pay'),
    capture: entry.addToSearch,
    scan: (code) => void entry.lookupSearchCode(code),
  });
  const sale = useAfterPayment({ cafe, data, entry, order: paidOrder?.payment, closeTicket, focusSearch });
  const display = useCustomerDisplay({
    basket: ticket.basket,
    quote,
    paying,
    orderTotal: paidOrder?.total,
    sale: sale.result?.sale,
    catalogue: data.catalogue,
  });

  function resetTicket(): void {
    ticket.clear();
    cafe.reset();
  }

  function closeTicket(): void {
    setPayment(null);
    // What was asked about this ticket would open by itself over the next one.
    setDialog(null);
    entry.setQuestion(null);
    cafe.closeDialogs();
    resetTicket();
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
    ...prices,
    searchField,
    focusSearch,
    entry,
    parked,
    dialog,
    setDialog,
    turnsOutPaid,
    endTicket,
    wished,
    payment,
    showMethod: display.showMethod,
    closePayment: () => setPayment(null),
    ...sale,
  };
}

/** A new menu may make an ingredient of what was sold. */
function useCatalogueIndex(catalogue = NOT_LOADED, ingredientIds?: readonly string[]): CatalogueIndex {
  return useMemo(() => indexCatalogue(catalogue, ingredientIds), [catalogue, ingredientIds]);
}

/** What the ticket costs whoever buys it now. */
function useTicketPrices(
  { basket, basketDiscount, customer }: Ticket,
  cafe: CafeController,
  groups: SellingData['groups'],
  paying: boolean,
) {
  const { me } = useSession();
  const groupPrices = groups.length > 0 && !cafe.enabled;
  const priceCustomerId = priceCustomerIdOf(customer, {
    cafe: !groupPrices || !sessionHas(me, 'customer.group_pricing'),
  });
  const quote = useQuote({
    basket,
    basketDiscount,
    priceCustomerId,
    order: cafe.editing,
    asSent: !cafe.changed,
  });
  // A promotion may begin or end while the ticket waits for its customer. What is being paid stays as it was said.
  usePoll(() => {
    if (!paying && basket.length > 0) quote.retry();
  }, MINUTE_MS);
  return { groupPrices, priceCustomerId, quote };
}
