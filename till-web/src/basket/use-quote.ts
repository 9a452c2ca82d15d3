import { useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { Discount, PricedLine, Quote, SaleLineRequest } from '../api/records/sales.ts';
import { useQuietQuestion } from '../ui/sending/quiet-question.ts';
import { type BasketLine, basketToRequestLines } from './basket.ts';

const QUIET_MS = 120;

export interface QuoteSubject {
  basket: readonly BasketLine[];
  basketDiscount: Discount | null;
  /** Whose group prices apply; `null` for list prices. */
  priceCustomerId: string | null;
  /** The café order that the ticket changes: what the kitchen already has is priced even if it has run out since. */
  order?: { orderId: string; baseRevision: number } | null;
  /** Whether the ticket is still that order as it was sent, which is paid at the prices of then. */
  asSent?: boolean;
}

export interface TicketQuote {
  /** The last good answer. It stays while a newer one is on its way, and when that one fails. */
  quote: Quote | null;
  /** Why the ticket as it stands could not be priced. While set, nothing may be sold on the old prices. */
  error: string | null;
  /** Whether the answer is about the ticket as it stands now. */
  current: boolean;
  /** What the engine said about this very line; `undefined` while it has said nothing that still holds. */
  priced: (line: BasketLine) => PricedLine | undefined;
  /** Asks again for the same ticket, after a failure or when a price may have changed. */
  retry: () => void;
}

interface PricedTicket {
  quote: Quote;
  /** By the key of the basket line, since the ticket may have changed its order meanwhile. */
  lines: ReadonlyMap<string, { asked: string; priced: PricedLine }>;
}

/** Prices come from the engine alone: this asks for them whenever something that has a price changes. */
export function useQuote(subject: QuoteSubject): TicketQuote {
  const { basket, basketDiscount, priceCustomerId, order, asSent } = subject;
  const [attempt, setAttempt] = useState(1);
  const lines = linesToPrice(basket);
  const keys = basket.map((line) => line.key);
  const cafeOrder = order
    ? { cafeOrderId: order.orderId, ...(asSent && { cafeOrderRevision: order.baseRevision }) }
    : undefined;
  const { answer, error, current } = useQuietQuestion<PricedTicket>(
    basket.length === 0 ? null : JSON.stringify([lines, basketDiscount, priceCustomerId, cafeOrder, keys]),
    async () => {
      const quote = await tillApi.quote(lines, basketDiscount, priceCustomerId, cafeOrder);
      return { quote, lines: pricesByKey(basket, lines, quote) };
    },
    { quietMs: QUIET_MS, attempt },
  );

  return {
    quote: answer?.quote ?? null,
    error,
    current,
    priced(line) {
      const entry = answer?.lines.get(line.key);
      // While the next answer is on its way the line keeps its last total; once that failed, the total may be wrong.
      const outdated = error !== null && entry?.asked !== JSON.stringify(linesToPrice([line])[0]);
      return outdated ? undefined : entry?.priced;
    },
    retry: () => setAttempt((count) => count + 1),
  };
}

/** What is given free at a table is priced as a discount of everything; payment and parking send it as it is. */
function linesToPrice(basket: readonly BasketLine[]): SaleLineRequest[] {
  return basketToRequestLines(basket).map((request, place) => {
    const comp = basket[place]?.comp;
    if (!comp) return request;
    return { ...request, discount: { kind: 'percent', value: '100', reason: `Offert : ${comp.reason}` } };
  });
}

function pricesByKey(
  basket: readonly BasketLine[],
  lines: readonly SaleLineRequest[],
  quote: Quote,
): PricedTicket['lines'] {
  return new Map(
    basket.flatMap((line, place) => {
      const priced = quote.lines[place];
      return priced ? [[line.key, { asked: JSON.stringify(lines[place]), priced }] as const] : [];
    }),
  );
}
