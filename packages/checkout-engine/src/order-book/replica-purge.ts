import { HOUR_MS } from '@kavru/domain/time/spans';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';

// Copies of other tills' orders go when nobody needs them. What this till holds is never touched.

/** For so long after its last change, the tills tell each other of a closed order. */
export const REPLICA_HORIZON_MS = 48 * HOUR_MS;
const OPEN_REPLICA_KEEP_MS = 7 * 24 * HOUR_MS;
const HANDOVER_KEEP_MS = 24 * HOUR_MS;

export interface ReplicaPurge {
  tenantId: string;
  now?: number | undefined;
  /** Every copy, and not just those that have not been heard of for long. */
  all?: boolean | undefined;
  /** Every copy of what this device holds, and no other. */
  ofDevice?: string | undefined;
  /** Orders to leave alone. */
  except?: readonly string[] | undefined;
}

const ALL_REPLICAS = "SELECT order_id AS orderId FROM cafe_order WHERE tenant_id = ? AND replica_of > ''";
const REPLICAS_OF_DEVICE =
  'SELECT order_id AS orderId FROM cafe_order WHERE tenant_id = ? AND replica_of = ?';
// What the hub has not heard of yet may be an order that was let go of here, and that nobody else has.
const STALE_REPLICAS = `${ALL_REPLICAS}
  AND coalesce(replica_received_at, updated_at) < CASE status WHEN 'open' THEN ? ELSE ? END
  AND NOT EXISTS (SELECT 1 FROM cafe_link l WHERE l.tenant_id = cafe_order.tenant_id AND l.cursor_out < repl_seq)`;
// Fired courses stay: whoever reads them joins their order.
const DELETE_ORDER = [
  'DELETE FROM kitchen_ticket WHERE order_id = ?',
  'DELETE FROM cafe_order_revision WHERE order_id = ?',
  'DELETE FROM cafe_order WHERE order_id = ?',
];
// The hub keeps the requests to its other tills: one of them may yet come back with an order that it released.
const DELETE_HANDOVERS = `DELETE FROM cafe_handover
  WHERE tenant_id = ? AND requested_at < ? AND from_device_id = coalesce(?, from_device_id)`;

/** Gives how many orders went. */
export function purgeCafeReplicas(db: Db, purge: ReplicaPurge): number {
  return withTransaction(db, () => purgeCafeReplicasInTx(db, purge));
}

export function purgeCafeReplicasInTx(db: Db, purge: ReplicaPurge): number {
  const { tenantId, all, ofDevice, except = [], now = Date.now() } = purge;
  const ago = (ms: number) => new Date(now - ms).toISOString();
  const chosen = (): { orderId: string }[] => {
    if (all) return db.all(ALL_REPLICAS, tenantId);
    if (ofDevice !== undefined) return db.all(REPLICAS_OF_DEVICE, tenantId, ofDevice);
    return db.all(STALE_REPLICAS, tenantId, ago(OPEN_REPLICA_KEEP_MS), ago(REPLICA_HORIZON_MS));
  };
  const orders = chosen().filter(({ orderId }) => !except.includes(orderId));
  for (const { orderId } of orders) {
    for (const statement of DELETE_ORDER) db.run(statement, orderId);
  }
  db.run(DELETE_HANDOVERS, tenantId, ago(HANDOVER_KEEP_MS), ofDevice ?? null);
  return orders.length;
}

const DEVICE_OF_LAST_ENTRY = `SELECT till_device_id AS deviceId FROM kds_screen ended
  WHERE tenant_id = ? AND screen_id = ? AND kind = 'till' AND till_device_id IS NOT NULL AND NOT EXISTS (
    SELECT 1 FROM kds_screen other WHERE other.tenant_id = ended.tenant_id AND other.kind = 'till'
      AND other.till_device_id = ended.till_device_id AND other.revoked_at IS NULL)`;

/**
 * After a paired device was revoked, for whatever reason. A till that left unheard and joined again has two entries,
 * and its orders stay on the hub for as long as one of them does.
 */
export function purgeUnpairedTillInTx(db: Db, tenantId: string, screenId: string): void {
  const till = db.get<{ deviceId: string }>(DEVICE_OF_LAST_ENTRY, tenantId, screenId);
  if (till) purgeCafeReplicasInTx(db, { tenantId, ofDevice: till.deviceId });
}
