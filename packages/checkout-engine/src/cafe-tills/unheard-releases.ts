import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import { currentRevisionOf, loadOrder } from '../order-book/order-records.ts';
import type { Db } from '../store/db.ts';

// Between letting go of an order and the next round, only this secondary knows who is to hold it. If its link ends
// then, the order is nobody's. It cannot be taken back: the hub may have heard, and only its answer got lost.

/** Enough to enter the order again. */
export interface UnheardRelease {
  orderRef: string;
  label: string | null;
  total: string;
  lines: string[];
}

// A copy that was received after the release came from the hub, which knew of it then.
const RELEASED_UNHEARD = `SELECT o.order_id AS orderId FROM cafe_link l
  CROSS JOIN cafe_order o ON o.tenant_id = l.tenant_id AND o.status = 'open' AND +o.repl_seq > l.cursor_out
  WHERE l.tenant_id = ? AND EXISTS (SELECT 1 FROM audit_event a
    WHERE a.action = 'cafe_order.released' AND a.subject_id = o.order_id AND a.occurred_at >= o.replica_received_at
      AND a.detail ->> 'to' = o.replica_of AND a.detail ->> 'revision' = o.current_revision)
  ORDER BY o.created_at`;

export function ordersReleasedUnheard(db: Db, tenantId: string): UnheardRelease[] {
  return db.all<{ orderId: string }>(RELEASED_UNHEARD, tenantId).map(({ orderId }) => {
    const order = loadOrder(db, tenantId, orderId);
    const { total, lines } = currentRevisionOf(db, order);
    return {
      orderRef: formatOrderNumber(order.orderNumber, order.orderPrefix),
      label: order.label,
      total,
      lines: lines.map(({ input, nameFr }) => `${input.quantity} × ${nameFr}`),
    };
  });
}
