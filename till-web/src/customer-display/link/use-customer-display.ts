import { useEffect, useMemo, useRef, useState } from 'react';
import type { Product } from '../../api/records/catalogue.ts';
import type { Sale } from '../../api/records/sales.ts';
import type { BasketLine } from '../../selling/ticket/basket.ts';
import type { TicketQuote } from '../../selling/ticket/use-quote.ts';
import { useSession } from '../../shell/session.ts';
import { onAnnounced } from '../../shell/window-events.ts';
import { loadCustomerDisplaySettings } from '../display-settings.ts';
import type { DisplayMethod } from '../display-state.ts';
import { createCustomerDisplayLink, type DisplayPublisher } from './display-channel.ts';
import { basketDisplayState, featuredProducts, paidDisplayState, shopContext } from './selling-states.ts';
import { createDisplayStatePublisher } from './state-publisher.ts';

interface AtTheCounter {
  basket: readonly BasketLine[];
  quote: TicketQuote;
  paying: boolean;
  /** The sale that has just been paid, while it is on screen. */
  sale: Sale | undefined;
  products: readonly Product[] | undefined;
}

/** Keeps the customer's displays in step with the selling screen. The payment dialog reports to what it returns. */
export function useCustomerDisplay({ basket, quote, paying, sale, products }: AtTheCounter) {
  const { me } = useSession();
  const [method, showMethod] = useState<DisplayMethod | null>(null);
  const [settings, setSettings] = useState(loadCustomerDisplaySettings);
  const featured = useMemo(() => featuredProducts(products ?? []), [products]);
  const link = useRef<DisplayPublisher>(null);

  useEffect(
    () => onAnnounced('kavru:customer-display-settings', () => setSettings(loadCustomerDisplaySettings())),
    [],
  );
  useEffect(() => {
    const opened = createCustomerDisplayLink(createDisplayStatePublisher());
    link.current = opened;
    return () => opened.close();
  }, []);

  // As text, so that a redraw that changes nothing for the customer sends nothing.
  const shown = JSON.stringify({
    state:
      sale && basket.length === 0
        ? paidDisplayState(sale)
        : basketDisplayState(basket, quote, { paying, method }),
    context: { ...shopContext(me), ...settings, featured },
  });
  useEffect(() => {
    const { state, context } = JSON.parse(shown);
    link.current?.publish(state, context);
  }, [shown]);

  return showMethod;
}
