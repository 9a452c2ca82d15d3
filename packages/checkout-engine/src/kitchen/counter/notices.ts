import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import { newId } from '@kavru/domain/ids-and-hashes';
import { isWholeNumber } from '@kavru/domain/json-values';
import { cutText } from '../../input-rules.ts';
import { expireNotices } from '../../order-book/ready-notices.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { instantAt } from '../till-action.ts';
import { orderKitchenFor } from './kitchen-status.ts';

// The outbox of the messages that tell customers that their order is ready. An order gets one at most, ever, and a
// message that is done with keeps no phone number.

const NOTIFY_MAX_ATTEMPTS = 5;
/** Before the second attempt; it doubles with each further one. */
const NOTIFY_BACKOFF_MS = 30_000;
const USUAL_BATCH = 10;
const MAX_BATCH = 100;
const MAX_TRANSPORT_NAME = 40;
const MAX_ERROR_TEXT = 200;

export interface DueNotification {
  notificationId: string;
  orderId: string;
  channel: 'sms';
  kind: 'order_ready';
  to: string;
  body: string;
  attempts: number;
}

export interface NotificationResult {
  notificationId: string;
  ok: boolean;
  transport: string;
  error?: string | undefined;
  now?: number | undefined;
}

const SELECT_WAITING_CUSTOMER = `SELECT notify_phone AS phone, order_number AS orderNumber, order_prefix AS prefix
  FROM cafe_order WHERE order_id = ? AND tenant_id = ?
    AND notify_phone IS NOT NULL AND handed_over_at IS NULL AND status <> 'cancelled'`;
const INSERT_NOTICE = `INSERT INTO notification_outbox
    (notification_id, tenant_id, order_id, channel, kind, recipient, body, status, created_at, next_attempt_at)
  VALUES (@id, @tenantId, @orderId, 'sms', 'order_ready', @phone, @body, 'pending', @now, @now)
  ON CONFLICT DO NOTHING`;
const FORGET_PHONE = 'UPDATE cafe_order SET notify_phone = NULL WHERE order_id = ?';
const SKIP_NOTICE = `UPDATE notification_outbox SET status = 'skipped', last_error = ?, recipient = NULL, finished_at = ?
  WHERE order_id = ? AND status = 'pending'`;
const READDRESS = "UPDATE notification_outbox SET recipient = ? WHERE order_id = ? AND status = 'pending'";
const COLUMNS = `notification_id AS notificationId, order_id AS orderId, channel, kind, recipient AS "to", body,
  attempts`;
const SELECT_DUE = `SELECT ${COLUMNS} FROM notification_outbox
  WHERE tenant_id = ? AND status = 'pending' AND next_attempt_at <= ? AND +recipient IS NOT NULL
  ORDER BY next_attempt_at, rowid LIMIT ?`;
const SELECT_PENDING = `SELECT ${COLUMNS} FROM notification_outbox WHERE notification_id = ? AND status = 'pending'`;
const RECORD_ATTEMPT = `UPDATE notification_outbox SET attempts = ?, transport = ?, last_error = ?
  WHERE notification_id = ?`;
const POSTPONE = 'UPDATE notification_outbox SET next_attempt_at = ? WHERE notification_id = ?';
const FINISH =
  'UPDATE notification_outbox SET status = ?, recipient = NULL, finished_at = ? WHERE notification_id = ?';

/** To be called with every ready mark. Tells whether that one made the order ready for a customer who waits to hear. */
export function enqueueReadyNotificationInTx(
  db: Db,
  tenantId: string,
  orderId: string,
  now: string,
): boolean {
  const order = db.get<{ phone: string; orderNumber: number; prefix: string | null }>(
    SELECT_WAITING_CUSTOMER,
    orderId,
    tenantId,
  );
  if (!order || !orderKitchenFor(db, tenantId, [orderId]).get(orderId)?.ready) return false;
  const body = `Votre commande N° ${formatOrderNumber(order.orderNumber, order.prefix)} est prête.`;
  return db.run(INSERT_NOTICE, { id: newId(), tenantId, orderId, phone: order.phone, body, now }).changes > 0;
}

/** Forgets the order's number, and gives up the message that may wait. Inside the caller's transaction. */
export function dropNotify(
  db: Db,
  orderId: string,
  reason: 'cancelled' | 'handed_over' | 'withdrawn' | 'released',
  now: string,
): void {
  db.run(FORGET_PHONE, orderId);
  db.run(SKIP_NOTICE, reason, now, orderId);
}

/** A message that still waits goes to the customer's corrected number. */
export function readdressNotice(db: Db, orderId: string, phone: string): void {
  db.run(READDRESS, phone, orderId);
}

export function dueNotifications(
  db: Db,
  {
    tenantId,
    now = Date.now(),
    limit,
  }: { tenantId: string; now?: number | undefined; limit?: number | undefined },
): DueNotification[] {
  expireNotices(db, tenantId, now);
  const batch = isWholeNumber(limit, 1, Number.MAX_SAFE_INTEGER) ? Math.min(limit, MAX_BATCH) : USUAL_BATCH;
  return db.all<DueNotification>(SELECT_DUE, tenantId, instantAt(now), batch);
}

/** Read right before the send: the number may have been withdrawn since the message was listed. */
export function notificationToSend(db: Db, notificationId: string): { to: string; body: string } | null {
  const notice = db.get<DueNotification>(SELECT_PENDING, notificationId);
  return notice?.to ? { to: notice.to, body: notice.body } : null;
}

export function recordNotificationResult(db: Db, result: NotificationResult): void {
  const { notificationId, ok, now = Date.now() } = result;
  withTransaction(db, () => {
    const notice = db.get<DueNotification>(SELECT_PENDING, notificationId);
    if (!notice) return;
    const attempts = notice.attempts + 1;
    const error = ok ? null : cutText(result.error || 'error', MAX_ERROR_TEXT);
    db.run(RECORD_ATTEMPT, attempts, cutText(result.transport, MAX_TRANSPORT_NAME), error, notificationId);
    if (ok || attempts >= NOTIFY_MAX_ATTEMPTS) {
      db.run(FINISH, ok ? 'sent' : 'failed', instantAt(now), notificationId);
      db.run(FORGET_PHONE, notice.orderId);
    } else {
      db.run(POSTPONE, instantAt(now + NOTIFY_BACKOFF_MS * 2 ** (attempts - 1)), notificationId);
    }
  });
}
