import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import type { Db } from '../store/db.ts';
import { currentRevisionOf, loadOrder } from './order-records.ts';
import { isRevisionLine } from './revision-form.ts';

/** Enough to enter an order again by hand. */
export interface OrderInWords {
  orderId: string;
  orderRef: string;
  label: string | null;
  total: string;
  lines: string[];
}

export function orderInWords(db: Db, tenantId: string, orderId: string): OrderInWords {
  const order = loadOrder(db, tenantId, orderId);
  const { total, lines } = currentRevisionOf(db, order);
  return {
    orderId,
    orderRef: formatOrderNumber(order.orderNumber, order.orderPrefix),
    label: order.label,
    total,
    lines: lines.filter(isRevisionLine).map(({ input, nameFr }) => `${input.quantity} × ${nameFr}`),
  };
}

// A copy may have come without its current revision, and is of no use then. The plus keeps SQLite from walking through
// every order there ever was, only because those come in their order.
const OPEN_ORDERS_OF_TILL = `SELECT o.order_id AS orderId FROM cafe_order o
  JOIN cafe_order_revision r ON r.order_id = o.order_id AND r.revision = o.current_revision
  WHERE o.tenant_id = ? AND o.replica_of = ? AND o.status = 'open' ORDER BY +o.created_at`;

/** The open orders that another till holds, as far as this one knows. */
export function openOrdersOfTill(db: Db, tenantId: string, deviceId: string): OrderInWords[] {
  return db
    .all<{ orderId: string }>(OPEN_ORDERS_OF_TILL, tenantId, deviceId)
    .map(({ orderId }) => orderInWords(db, tenantId, orderId));
}
