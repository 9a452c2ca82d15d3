/*
 * Builds the two read views of orders: one order in full, with revisions, tickets and sales, and a
 * list with a short state for each. Both take kitchen, counter and holder details from
 * whereaboutsOf, so these fields agree between them.
 */
import { holderPrefix } from '../cafe/order-numbers.ts';
import { orderCounterFor } from '../kitchen/counter/hand-over.ts';
import { orderKitchenFor } from '../kitchen/counter/kitchen-status.ts';
import { ticketsOfOrder } from '../kitchen/tickets/ticket-record.ts';
import { listOrders, type OrderListOptions } from '../order-book/order-list.ts';
import { type CafeOrder, findOrder, revisionsOfOrder } from '../order-book/order-records.ts';
import { cafeOrderSales } from '../order-book/order-sales.ts';
import type { Db } from '../store/db.ts';
import { checkCourses } from '../tables/course-fires.ts';
import { payableOf, withPayable } from './payable.ts';
import { type KitchenReach, refundPreparedDefaults } from './prepared-quantities.ts';

/**
 * Derived from what the function returns, so a field added there shows up here; null is taken out.
 */
export type CafeOrderDetail = NonNullable<ReturnType<typeof getCafeOrder>>;
export type CafeOrderInList = ReturnType<typeof listCafeOrders>[number];

/** All that this till knows of an order; null when that is nothing. */
export function getCafeOrder(ctx: KitchenReach, tenantId: string, orderId: string) {
  const { db } = ctx;
  const order = findOrder(db, tenantId, orderId);
  if (!order) return null;
  // Every revision goes through withPayable, not just the latest.
  const revisions = revisionsOfOrder(db, orderId).map(
    (revision) => withPayable(db, { order, revision }).revision,
  );
  const preparedDefault = refundPreparedDefaults(ctx, order);
  // preparedDefault and restaurant are left out altogether when they do not apply, rather than set
  // to null.
  return {
    order,
    revisions,
    tickets: ticketsOfOrder(db, orderId),
    ...whereaboutsOf(db, tenantId, [order])(order),
    ...(preparedDefault && { preparedDefault }),
    sales: cafeOrderSales(db, tenantId, orderId),
    ...(order.tableId !== undefined && { restaurant: checkCourses(db, { order, revisions }) }),
  };
}

export function listCafeOrders(db: Db, tenantId: string, options: OrderListOptions) {
  const orders = listOrders(db, tenantId, options);
  const whereabouts = whereaboutsOf(db, tenantId, orders);
  // Later spreads win, so a payable or whereabouts field replaces one of the same name on the
  // order.
  return orders.map((order) => ({ ...order, ...payableOf(db, order), ...whereabouts(order) }));
}

/** How far the kitchen and the counter are with each of some orders, and which till holds it. Read for all at once. */
function whereaboutsOf(db: Db, tenantId: string, orders: readonly CafeOrder[]) {
  // Kitchen and counter are read once for the whole list, and the returned function only looks
  // orders up in those results. An order found in neither gets an empty status, not ready, and
  // nulls. The holder's prefix is fetched per order, and only where replicaOf is set.
  const orderIds = orders.map((order) => order.orderId);
  const kitchen = orderKitchenFor(db, tenantId, orderIds);
  const counter = orderCounterFor(db, tenantId, orderIds);
  return ({ orderId, replicaOf }: CafeOrder) => ({
    kitchenStatus: kitchen.get(orderId)?.status ?? [],
    kitchenReady: kitchen.get(orderId)?.ready ?? false,
    handedOverAt: counter.get(orderId)?.handedOverAt ?? null,
    notifyPhoneMasked: counter.get(orderId)?.notifyPhoneMasked ?? null,
    ...(replicaOf !== undefined && { holderPrefix: holderPrefix(db, tenantId, replicaOf) }),
  });
}
