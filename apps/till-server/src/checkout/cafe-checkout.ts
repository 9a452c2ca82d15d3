import { type CafeOrder, findOrder } from '@kavru/checkout-engine/order-book/order-records';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import type { Till } from '../http/route-context.ts';
import type { Dispatched } from '../kitchen/dispatch.ts';

/** What the answer to a payment says beyond the sale when it was for a café order. */
export interface CafeCheckout {
  order?: CafeOrder | null;
  kitchen?: Dispatched['kitchen'];
}

/**
 * Tells the kitchen what a sale has ordered. The sale says what that is, not the request: a repeated one is answered
 * with the first sale whatever it says, and then finds its print jobs again.
 */
export function tellKitchenOfSale(
  { engine, config, kitchen }: Till,
  sale: Sale,
  staffId: string,
): CafeCheckout {
  if (!sale.cafeOrderId) return {};
  const detail = engine.getCafeOrder(config.tenantId, sale.cafeOrderId);
  if (!detail) return { order: null, kitchen: [] };
  const { order, revisions, tickets } = detail;
  if (order.payment === 'now' && order.saleId === sale.saleId) {
    return { order, kitchen: kitchen.afterPayNow(order.orderId, staffId).kitchen };
  }
  // None when an open order was paid: the kitchen has it already.
  const addition = revisions.find((revision) => revision.saleId === sale.saleId);
  const written = tickets.filter((ticket) => ticket.revision === addition?.revision);
  return { order, kitchen: kitchen.afterOrderWrite(order.orderId, written, staffId).kitchen };
}

/** The part of that answer which is still known later. */
export function orderOfSale({ engine, config }: Till, { cafeOrderId }: Sale): Pick<CafeCheckout, 'order'> {
  return cafeOrderId ? { order: findOrder(engine.db, config.tenantId, cafeOrderId) } : {};
}
