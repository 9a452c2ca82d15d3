/*
 * Records what happens to a café order at the counter: that the customer has it, and the number to
 * text once it is ready. Both writers settle the author and check that the café is enabled, then
 * in one transaction load the order, update its row, bring the waiting message in line through
 * notices.ts and write an audit entry. Both also ask the same counter query whether the order was
 * handed over before, since that closes it. Callers get the number back only in masked form.
 */
import { moroccanMobile } from '@kavru/domain/mobile-numbers';
import { assertCafeEnabled } from '../../cafe/pack-switch.ts';
import { cafeTillRole } from '../../cafe/till-role.ts';
import type { EngineContext, TillRequest } from '../../context-types.ts';
import { nextChangeSeq } from '../../order-book/change-sequence.ts';
import { loadOrder } from '../../order-book/order-records.ts';
import { assertHeldHere } from '../../order-book/order-rules.ts';
import { NotifyConsentRequiredError } from '../../order-book/ready-notices.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { CafeOrderClosedError, InvalidPhoneError } from '../errors.ts';
import { authorOf, instantAt } from '../till-action.ts';
import { dropNotify, readdressNotice } from './notices.ts';

export interface CounterAction extends TillRequest {
  orderId: string;
  now?: number | undefined;
}

export interface SetNotifyPhone extends CounterAction {
  /** Without one, the number is withdrawn. */
  phone?: string | null | undefined;
  /**
   * Must be exactly `true` when a number is given; a withdrawal does not look at it.
   */
  consent?: boolean | undefined;
}

/** What the counter knows of an order. The number itself never leaves the store for a screen. */
export interface OrderCounter {
  handedOverAt: string | null;
  notifyPhoneMasked: string | null;
}

/**
 * The ids travel as one JSON array, so a single statement serves a list of any length. The unary
 * plus keeps SQLite from choosing an index on `tenant_id`, which leaves the lookup to `order_id`.
 */
const SELECT_COUNTER = `SELECT order_id, handed_over_at, notify_phone FROM cafe_order
  WHERE order_id IN (SELECT value FROM json_each(?)) AND +tenant_id = ?`;
/**
 * A null sequence leaves `repl_seq` as it was, thanks to the coalesce.
 */
const HAND_OVER = `UPDATE cafe_order SET handed_over_at = ?, handed_over_by_staff_id = ?, repl_seq = coalesce(?, repl_seq)
  WHERE order_id = ?`;
const SET_PHONE = `UPDATE cafe_order SET notify_phone = ?, notify_consent_at = ?, notify_consent_by_staff_id = ?
  WHERE order_id = ?`;

/**
 * Ids without a row for this tenant are absent from the map, so callers must allow for a missing
 * entry. An empty list gives an empty map.
 */
export function orderCounterFor(
  db: Db,
  tenantId: string,
  orderIds: readonly string[],
): Map<string, OrderCounter> {
  const rows = db.all<{ order_id: string; handed_over_at: string | null; notify_phone: string | null }>(
    SELECT_COUNTER,
    JSON.stringify(orderIds.filter((id) => typeof id === 'string')),
    tenantId,
  );
  return new Map(
    rows.map((row) => [
      row.order_id,
      { handedOverAt: row.handed_over_at, notifyPhoneMasked: maskPhone(row.notify_phone) },
    ]),
  );
}

/** « Remis »: the customer has the order. Any till of the café may say so, and the first word counts. */
export function handOverCafeOrder(
  ctx: EngineContext,
  params: CounterAction,
): { orderId: string; orderNumber: number; handedOverAt: string } {
  const { db } = ctx;
  const author = authorOf(ctx, params);
  const { tenantId, orderId } = params;
  assertCafeEnabled(db, tenantId);
  const now = instantAt(params.now);

  return withTransaction(db, () => {
    const { status, orderNumber } = loadOrder(db, tenantId, orderId);
    if (status === 'cancelled') throw new CafeOrderClosedError();
    // A repeated press returns the stored time and stops here: no second update, audit entry or
    // sequence number.
    const earlier = handedOverAt(db, params);
    if (earlier) return { orderId, orderNumber, handedOverAt: earlier };

    // Only a till whose role is not `single` draws a change number for the row.
    const forOtherTills = cafeTillRole(db, tenantId) === 'single' ? null : nextChangeSeq(db, tenantId);
    db.run(HAND_OVER, now, author.staffId, forOtherTills, orderId);
    // A customer who holds the order needs no message: one still pending is skipped, and the
    // number is forgotten in the same transaction.
    dropNotify(db, orderId, 'handed_over', now);
    const subject = { subjectType: 'cafe_order', subjectId: orderId };
    ctx.audit({ ...author, ...subject, action: 'cafe.order_handed_over', detail: { orderNumber } });
    return { orderId, orderNumber, handedOverAt: now };
  });
}

/** Keeps the number at which the customer wants to hear that the order is ready, or forgets it. */
export function setCafeOrderNotifyPhone(
  ctx: EngineContext,
  params: SetNotifyPhone,
): { orderId: string; notifyPhoneMasked: string | null } {
  const { db } = ctx;
  const author = authorOf(ctx, params);
  // The default covers `undefined` and an explicit null passes through, so both mean withdrawal.
  // An unusable string throws instead of clearing the stored number.
  const { tenantId, orderId, phone: given = null } = params;
  assertCafeEnabled(db, tenantId);
  const phone = given === null ? null : normaliseMoroccanMobile(given);
  if (phone && params.consent !== true) throw new NotifyConsentRequiredError();
  const now = instantAt(params.now);

  return withTransaction(db, () => {
    const order = loadOrder(db, tenantId, orderId);
    assertHeldHere(db, tenantId, order);
    if (order.status === 'cancelled' || handedOverAt(db, params)) throw new CafeOrderClosedError();

    // With a null phone both `&&` expressions are null too, so number, consent time and consenting
    // staff member are cleared together.
    db.run(SET_PHONE, phone, phone && now, phone && author.staffId, orderId);
    // Touches a pending message only. If none waits yet, a later ready mark reads the new number
    // from the order.
    if (phone) readdressNotice(db, orderId, phone);
    else dropNotify(db, orderId, 'withdrawn', now);
    const subject = { subjectType: 'cafe_order', subjectId: orderId };
    // The audit entry says whether a number was set, not which one.
    ctx.audit({
      ...author,
      ...subject,
      action: 'cafe.order_notify_phone_set',
      detail: { set: phone !== null },
    });
    return { orderId, notifyPhoneMasked: maskPhone(phone) };
  });
}

function handedOverAt(db: Db, { tenantId, orderId }: CounterAction): string | null {
  return orderCounterFor(db, tenantId, [orderId]).get(orderId)?.handedOverAt ?? null;
}

/**
 * Takes `unknown` because the declared type does not bind a caller at run time; a non-string ends
 * in the same error as a bad number.
 */
function normaliseMoroccanMobile(phone: unknown): string {
  const mobile = typeof phone === 'string' && moroccanMobile(phone);
  if (!mobile) throw new InvalidPhoneError();
  return mobile;
}

/**
 * A number ending in 5678 becomes `…78`; null stays null.
 */
export function maskPhone(phone: string | null): string | null {
  return phone ? `…${phone.slice(-2)}` : null;
}
