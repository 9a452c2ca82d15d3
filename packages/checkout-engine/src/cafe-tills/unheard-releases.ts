import { type OrderInWords, orderInWords } from '../order-book/orders-in-words.ts';
import type { Db } from '../store/db.ts';

// A till and its hub hear of a release one after the other. If their link ends in between, only the hub's last word
// tells whose the order is. These are the orders that would be nobody's without it.

// Let go here, and the hub may not know. A copy that was received after the release came from the hub, which knew then.
const LET_GO = `SELECT o.order_id FROM cafe_link l
  CROSS JOIN cafe_order o ON o.tenant_id = l.tenant_id AND o.status = 'open' AND +o.repl_seq > l.cursor_out
  WHERE l.tenant_id = @tenantId AND EXISTS (SELECT 1 FROM audit_event a
    WHERE a.action = 'cafe_order.released' AND a.subject_id = o.order_id AND a.occurred_at >= o.replica_received_at
      AND a.detail ->> 'to' = o.replica_of AND a.detail ->> 'revision' = o.current_revision)`;
// Asked for here, and the hub may have given it: it has not been heard since. On a secondary only its own requests wait.
const ASKED_FOR = `SELECT h.order_id FROM cafe_link l
  CROSS JOIN cafe_handover h ON h.tenant_id = l.tenant_id AND h.status = 'pending' AND h.expires_at > l.last_ok_at
  WHERE l.tenant_id = @tenantId`;
const UNHEARD = `SELECT order_id AS orderId FROM cafe_order
  WHERE order_id IN (${LET_GO} UNION ${ASKED_FOR}) AND status = 'open' AND replica_of IS NOT NULL ORDER BY created_at`;

export function ordersReleasedUnheard(db: Db, tenantId: string): OrderInWords[] {
  return db
    .all<{ orderId: string }>(UNHEARD, { tenantId })
    .map(({ orderId }) => orderInWords(db, tenantId, orderId));
}
