import { useEffect, useMemo, useRef, useState } from 'react';
import type { Catalogue } from '../../api/records/catalogue.ts';
import { type DisplayMethod, type DisplayState, IDLE } from '../../api/records/customer-display.ts';
import type { Sale } from '../../api/records/sales.ts';
import { useSession } from '../../api/session.ts';
import { onAnnounced } from '../../base/window-events.ts';
import type { BasketLine } from '../../basket/basket.ts';
import type { TicketQuote } from '../../basket/use-quote.ts';
import { loadCustomerDisplaySettings } from '../display-settings.ts';
import { createCustomerDisplayLink, type DisplayPublisher } from './display-channel.ts';
import {
  basketDisplayState,
  featuredProducts,
  orderDisplayState,
  paidDisplayState,
  shopContext,
} from './selling-states.ts';
import { createDisplayStatePublisher } from './state-publisher.ts';

interface AtTheCounter {
  basket: readonly BasketLine[];
  quote: TicketQuote;
  paying: boolean;
  /** While an order is paid that the kitchen already has. */
  orderTotal: string | undefined;
  /** The sale that has just been paid, while it is on screen. */
  sale: Sale | undefined;
  catalogue: Catalogue | undefined;
}

/** Keeps the customer's displays in step with the selling screen. */
export function useCustomerDisplay({ basket, quote, paying, orderTotal, sale, catalogue }: AtTheCounter) {
  const { me } = useSession();
  const [method, showMethod] = useState<DisplayMethod | null>(null);
  const [settings, setSettings] = useState(loadCustomerDisplaySettings);
  const featured = useMemo(() => featuredProducts(catalogue?.products ?? []), [catalogue?.products]);
  const link = useRef<DisplayPublisher>(null);

  useEffect(
    () => onAnnounced('kavru:customer-display-settings', () => setSettings(loadCustomerDisplaySettings())),
    [],
  );
  useEffect(() => {
    const opened = createCustomerDisplayLink(createDisplayStatePublisher());
    link.current = opened;
    return () => {
      link.current = null;
      opened.close();
    };
  }, []);

  function stateNow(): DisplayState {
    if (basket.length === 0 && sale) return paidDisplayState(sale);
    if (basket.length === 0 && orderTotal !== undefined) return orderDisplayState(orderTotal, method);
    return basketDisplayState(basket, quote, { paying, method, taxCategories: catalogue?.taxCategories });
  }

  const context = { ...shopContext(me), ...settings, featured };
  // As text, so that a redraw that changes nothing for the customer sends nothing.
  const shown = JSON.stringify({ state: stateNow(), context });
  useEffect(() => {
    const { state, context } = JSON.parse(shown);
    link.current?.publish(state, context);
  }, [shown]);

  return {
    /** For the payment dialog. */
    showMethod,
    /** For a ticket that is over when the selling screen closes: a second window keeps what it was last told. */
    showIdle: () => link.current?.publish(IDLE, context),
  };
}
