import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';

// A customer may leave a mobile number to be told that the order is ready. It is kept no longer than that takes.

/** A customer's number is kept only with the customer's word. */
export class NotifyConsentRequiredError extends Error {
  constructor() {
    super("the customer's consent is required to keep a phone number");
  }
}

/** A notice that could not be sent for so long would only confuse. */
const NOTIFY_STALE_MS = 30 * 60_000;
/** An order loses its phone number after this time in any case. */
const PHONE_MAX_AGE_MS = 24 * 60 * 60_000;

const EXPIRE_NOTICES = `UPDATE notification_outbox
  SET status = 'skipped', last_error = 'expired', recipient = NULL, finished_at = @now
  WHERE tenant_id = @tenantId AND status = 'pending' AND created_at < @staleBefore`;
const FORGET_RECIPIENTS = `UPDATE notification_outbox SET recipient = NULL
  WHERE tenant_id = ? AND status <> 'pending' AND recipient IS NOT NULL`;
// The plus leaves SQLite only the index of the orders that have a number.
const FORGET_PHONES = `UPDATE cafe_order SET notify_phone = NULL
  WHERE +tenant_id = @tenantId AND notify_phone IS NOT NULL
    AND (handed_over_at IS NOT NULL OR status = 'cancelled' OR created_at < @orderedBefore OR EXISTS (
      SELECT 1 FROM notification_outbox n WHERE n.order_id = cafe_order.order_id AND n.status <> 'pending'))`;

/** Gives up the notices that have waited too long, and tells how many. */
export function expireNotices(db: Db, tenantId: string, now: number): number {
  const staleBefore = new Date(now - NOTIFY_STALE_MS).toISOString();
  return db.run(EXPIRE_NOTICES, { tenantId, now: new Date(now).toISOString(), staleBefore }).changes;
}

/** Removes the phone numbers that no notice needs any more, and gives how many notices and orders had one. */
export function purgeNotifyData(
  db: Db,
  { tenantId, now = Date.now() }: { tenantId: string; now?: number },
): { notifications: number; orders: number } {
  const ago = (ms: number) => new Date(now - ms).toISOString();
  return withTransaction(db, () => {
    const expired = expireNotices(db, tenantId, now);
    const forgotten = db.run(FORGET_RECIPIENTS, tenantId);
    const orders = db.run(FORGET_PHONES, { tenantId, orderedBefore: ago(PHONE_MAX_AGE_MS) });
    return { notifications: expired + forgotten.changes, orders: orders.changes };
  });
}
