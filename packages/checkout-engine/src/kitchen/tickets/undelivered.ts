import { kitchenUndeliveredSql } from '../../cafe/undelivered-tickets.ts';
import { TICKET_UNDELIVERED } from '../../store/speed-indexes.ts';
import { instantAt } from '../till-action.ts';

// A café whose stations have no printer, and where nobody minds the alert, piles up undelivered tickets for ever. What
// runs all day sees every one that somebody may still be waiting for: those of open orders, and of orders with such a
// ticket from the last day. Of the rest it sees the newest, and older ones come into view as these are dealt with.

const FRESH_MS = 24 * 3_600_000;
const MAX_LEFT_OVER = 200;

const ORDERS_OF_UNDELIVERED = `SELECT order_id FROM kitchen_ticket WHERE tenant_id = @tenantId AND ${TICKET_UNDELIVERED}`;

/** Follows FROM: the undelivered tickets `t` with their orders `o`, where this till holds these. */
export const UNDELIVERED_HERE = `(
    SELECT order_id FROM cafe_order WHERE tenant_id = @tenantId AND status = 'open'
    UNION ${ORDERS_OF_UNDELIVERED} AND created_at > @freshSince
    UNION SELECT order_id FROM (${ORDERS_OF_UNDELIVERED} AND created_at <= @freshSince
      ORDER BY created_at DESC LIMIT ${MAX_LEFT_OVER})
  ) in_view
  CROSS JOIN cafe_order o ON o.order_id = in_view.order_id AND o.replica_of IS NULL
  CROSS JOIN kitchen_ticket t ON t.order_id = o.order_id AND ${kitchenUndeliveredSql('t')}`;

/** The parameters of `UNDELIVERED_HERE`. */
export function undeliveredScope(tenantId: string, now = Date.now()) {
  return { tenantId, freshSince: instantAt(now - FRESH_MS) };
}
