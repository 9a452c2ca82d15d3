import { useEffect, useState } from 'react';
import type { TicketQuote } from '../basket/use-quote.ts';
import { translate } from '../language/translate.ts';
import { isDialogOpen } from '../ui/dialogs/dialog-stack.ts';
import { useToast } from '../ui/toasts.tsx';
import type { PickupPayment } from './cafe/cafe-controller.ts';
import type { ArticleEntry } from './use-article-entry.ts';

/** Shorter than the pause between two typed letters, longer than that between two scanned digits. */
export const TYPING_PAUSE_MS = 80;

/** What a ticket can come to. An order that the kitchen has already is paid at its own total. */
type TicketEnd = 'pay' | 'park' | 'quote' | 'send' | { order: PickupPayment };

export interface TicketEndInputs {
  /** Another one means another ticket, or another order on it. */
  subject: string;
  entry: ArticleEntry;
  quote: TicketQuote;
  /** Paid or sent now, a ticket that is parked already would stay in the list and could be paid again. */
  unsettled: boolean;
  /** Whether there is a ticket to end. */
  possible: boolean;
  /** Whether a payment is open. Its order may be given a new total. */
  paying: boolean;
  pay: () => void;
  send: () => void;
  show: (dialog: 'park' | 'quote') => void;
  payOrder: (order: PickupPayment) => void;
}

/**
 * A ticket ends whole. What the engine is still looking up would be cleared away with it, and leave the shop unpaid.
 * Whoever asks right after the last article need not ask again: it happens as soon as that article is on the ticket,
 * and the payment opens with the new total.
 */
export function useTicketEnd(till: TicketEndInputs) {
  const { subject, entry, quote, unsettled, possible, paying } = till;
  const { running, missed } = entry.lookups;
  const toast = useToast();
  const [wish, setWish] = useState<{ end: TicketEnd; subject: string; missed: number } | null>(null);

  useEffect(() => {
    if (!wish) return;
    const { end } = wish;
    const order = typeof end === 'object' ? end.order : null;
    // Nothing that is still on its way belongs to the total of such an order: waiting would not help.
    if (!order) {
      // What was asked for one ticket happens to no other.
      if (wish.subject !== subject) return setWish(null);
      if (running > 0) return;
    }
    const fulfil = () => {
      if (running > 0 || missed > wish.missed || entry.question || (isDialogOpen() && !paying)) {
        toast(translate("Un article n'est pas encore sur le ticket : vérifiez-le d'abord."), 'bad');
      } else if (order) {
        till.payOrder(order);
      } else if (possible && (end === 'park' || end === 'quote')) {
        till.show(end);
      } else if (possible && quote.error === null) {
        if (unsettled || (end === 'pay' && !quote.current)) return;
        if (end === 'pay') till.pay();
        else till.send();
      }
      setWish(null);
    };
    if (entry.search === '') return fulfil();
    // The text may be a code that is being scanned: the rest of it would go into the dialog.
    const timer = setTimeout(fulfil, TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  });

  return {
    endTicket: (end: TicketEnd) => setWish({ end, subject, missed }),
    wished: wish?.end,
  };
}
