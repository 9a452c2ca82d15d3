import { sessionHas } from '../../api/session.ts';
import type { Ticket } from './use-ticket.ts';

/**
 * Whether this person may sell or quote at the prices and discounts that stand on the ticket. A manager may have set them and
 * then handed the till back.
 */
export function maySellAtPricesOf(
  { basket, basketDiscount }: Pick<Ticket, 'basket' | 'basketDiscount'>,
  me: Parameters<typeof sessionHas>[0],
): boolean {
  const discounted = basketDiscount !== null || basket.some((line) => line.discount);
  const priced = basket.some((line) => line.override);
  return (
    (!discounted || sessionHas(me, 'sale.discount')) && (!priced || sessionHas(me, 'sale.price_override'))
  );
}
