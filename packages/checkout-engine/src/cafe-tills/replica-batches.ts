import { isWholeNumber } from '@kavru/domain/json-values';
import { DAY_MS } from '@kavru/domain/time/spans';
import { instantAt } from '../kitchen/till-action.ts';
import { lastChangeSeq } from '../order-book/change-sequence.ts';
import { REPLICA_HORIZON_MS } from '../order-book/replica-purge.ts';
import type { Db } from '../store/db.ts';
import type { Replica } from './replica-format.ts';
import { orderPayload, storedOrder } from './replica-rows.ts';

const BATCH_ORDERS_MAX = 40;
const BATCH_BYTES_MAX = 600 * 1024;
/** A larger order travels with its last revisions only. */
const ORDER_BYTES_MAX = 300 * 1024;
const REVISIONS_WHEN_CUT = 2;
/** Further behind than this, it is less work to look at every recent order than at every change. */
const CHANGES_TO_WALK_MAX = 5000;
/** What was closed longer ago is not looked for by a till that comes back so far behind. */
const AWAY_MAX_MS = 30 * DAY_MS;

export interface ReplicaBatch {
  /** By their latest change. */
  orders: Replica[];
  /** Every change up to this value of the change sequence is covered. */
  cursor: number;
  more: boolean;
  lastSeq: number;
}

export interface BatchRequest {
  tenantId: string;
  myDeviceId: string;
  since: number;
  now?: number | undefined;
  limit?: number | undefined;
  maxBytes?: number | undefined;
}

// A closed order counts from its last change: a check that stayed open for days must still be closed on every till. One
// that the other knows from before travels however old the change is: that till, or this one, has been away.
const candidatesAmong = (orderIds: string) => `SELECT orderId, seq FROM (
    SELECT o.order_id AS orderId, max(o.repl_seq,
      (SELECT coalesce(max(change_seq), 0) FROM kitchen_ticket WHERE order_id = o.order_id),
      (SELECT coalesce(max(change_seq), 0) FROM cafe_order_revision WHERE order_id = o.order_id),
      (SELECT coalesce(max(change_seq), 0) FROM restaurant_course_fire WHERE order_id = o.order_id)) AS seq
    FROM (${orderIds}) AS found CROSS JOIN cafe_order o ON o.order_id = found.order_id
    WHERE o.tenant_id = @tenantId AND (o.status = 'open' OR max(o.created_at, o.updated_at) > @horizon
      OR EXISTS (SELECT 1 FROM cafe_order_revision r WHERE r.order_id = o.order_id AND r.change_seq <= @since)))
  WHERE seq > @since ORDER BY seq, orderId LIMIT @count`;

const AMONG_CHANGED = candidatesAmong(`
  SELECT order_id FROM kitchen_ticket WHERE tenant_id = @tenantId AND change_seq > @since
  UNION SELECT order_id FROM cafe_order_revision WHERE tenant_id = @tenantId AND change_seq > @since
  UNION SELECT order_id FROM restaurant_course_fire WHERE tenant_id = @tenantId AND change_seq > @since
  UNION SELECT order_id FROM cafe_order WHERE tenant_id = @tenantId AND repl_seq > @since`);

const AMONG_RECENT = candidatesAmong(`
  SELECT order_id FROM cafe_order WHERE tenant_id = @tenantId AND status = 'open'
  UNION SELECT order_id FROM cafe_order WHERE tenant_id = @tenantId AND created_at > @horizon
  UNION SELECT order_id FROM cafe_order
    WHERE tenant_id = @tenantId AND status IN ('paid', 'cancelled') AND updated_at > @awayFrom`);

/** One page of the orders that changed after `since`. A cursor of another history starts from the beginning. */
export function buildReplicaBatch(db: Db, p: BatchRequest): ReplicaBatch {
  const { tenantId, now = Date.now(), maxBytes = BATCH_BYTES_MAX } = p;
  const top = lastChangeSeq(db, tenantId);
  const since = isWholeNumber(p.since, 0, top) ? p.since : 0;
  const limit = Math.min(p.limit ?? BATCH_ORDERS_MAX, BATCH_ORDERS_MAX);
  const candidates = db.all<{ orderId: string; seq: number }>(
    top - since > CHANGES_TO_WALK_MAX ? AMONG_RECENT : AMONG_CHANGED,
    {
      tenantId,
      since,
      horizon: instantAt(now - REPLICA_HORIZON_MS),
      awayFrom: instantAt(now - (since === 0 ? REPLICA_HORIZON_MS : AWAY_MAX_MS)),
      count: limit + 1,
    },
  );

  const orders: Replica[] = [];
  let bytes = 0;
  let passed = 0;
  let cursor = since;
  for (const { orderId, seq } of candidates.slice(0, limit)) {
    const replica = fitToTravel(orderPayload(db, storedOrder(db, orderId)!, p.myDeviceId));
    if (replica) {
      bytes += bytesOf(replica);
      if (orders.length > 0 && bytes > maxBytes) break;
      orders.push(replica);
    }
    passed += 1;
    cursor = seq;
  }
  const more = passed < candidates.length;
  return { orders, cursor: more ? cursor : top, more, lastSeq: top };
}

/**
 * Every ticket of a long tab repeats all that its station has, so one order can outgrow what another till reads. Its
 * oldest tickets stay behind then: the others have had them when they were new. Null for an order of thousands of lines:
 * no till takes it, and every round would fail until it was forgotten.
 */
function fitToTravel(whole: Replica): Replica | null {
  if (bytesOf(whole) <= ORDER_BYTES_MAX) return whole;
  const cut = { ...whole, revisions: whole.revisions.slice(-REVISIONS_WHEN_CUT) };
  let bytes = bytesOf(cut);
  let dropped = 0;
  for (const ticket of cut.tickets) {
    if (bytes <= BATCH_BYTES_MAX) break;
    bytes -= bytesOf(ticket) + ','.length;
    dropped += 1;
  }
  return bytes <= BATCH_BYTES_MAX ? { ...cut, tickets: cut.tickets.slice(dropped) } : null;
}

function bytesOf(value: object): number {
  return Buffer.byteLength(JSON.stringify(value));
}
