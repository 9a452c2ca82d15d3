import type { EngineContext, TillRequest } from '../context-types.ts';
import { deviceAtEpoch } from '../devices/identity.ts';
import { nextChangeSeq } from '../order-book/change-sequence.ts';
import { CafeOrderNotOpenError } from '../order-book/order-errors.ts';
import { type CafeOrder, loadOrder } from '../order-book/order-records.ts';
import { assertHeldHere } from '../order-book/order-rules.ts';
import type { Db } from '../store/db.ts';
import { assertOwnCheck } from '../tables/own-tables.ts';
import { assertRestaurantEnabled } from '../tables/restaurant-settings.ts';
import { RestaurantNotACheckError } from './errors.ts';

// How every action on a check starts, and what each leaves behind.

export interface CheckRequest extends TillRequest {
  orderId: string;
  /** The instant of the action in milliseconds; now unless given. */
  at?: number | undefined;
}

/** Who acts on a check, at which till, and when. */
export interface Acting {
  tenantId: string;
  deviceId: string;
  registerId: string;
  staffId: string;
  /** The instant, as it is stored. */
  at: string;
}

/** An order that has a table. */
export interface Check extends CafeOrder {
  tableId: string;
  covers: number | null;
  serverStaffId: string | null;
}

/** `right` is asked for before the pack is looked at. */
export function begin(ctx: EngineContext, request: CheckRequest, right?: (staffId: string) => void): Acting {
  const { tenantId, deviceId } = request;
  const { registerId } = deviceAtEpoch(ctx.db, deviceId, tenantId, request.deviceEpoch);
  const { staffId } = ctx.auth(request.sessionId, tenantId, deviceId);
  right?.(staffId);
  assertRestaurantEnabled(ctx.db, tenantId);
  return { tenantId, deviceId, registerId, staffId, at: new Date(request.at ?? Date.now()).toISOString() };
}

export function isCheck(order: CafeOrder): order is Check {
  return order.tableId !== undefined;
}

/** A check that this person may change here and now. */
export function openCheck(
  db: Db,
  { tenantId, staffId }: Acting,
  orderId: string,
  { orPaid = false } = {},
): Check {
  const order = loadOrder(db, tenantId, orderId);
  if (!isCheck(order)) throw new RestaurantNotACheckError(orderId);
  assertHeldHere(db, tenantId, order);
  const isLive = order.status === 'open' || (orPaid && order.status === 'paid');
  if (!isLive) throw new CafeOrderNotOpenError(orderId, order.status);
  assertOwnCheck(db, tenantId, order, staffId);
  return order;
}

const STAMP_CHECK = 'UPDATE cafe_order SET repl_seq = ? WHERE order_id = ?';

/** Lets the other tills and the kitchen's screens learn of a change to the check's own row. */
export function stampCheckInTx(db: Db, { tenantId, orderId }: CafeOrder): void {
  db.run(STAMP_CHECK, nextChangeSeq(db, tenantId), orderId);
}

export function auditCheck(
  ctx: EngineContext,
  acting: Acting,
  action: string,
  check: CafeOrder,
  detail: object,
): void {
  const { tenantId, deviceId, staffId, at: occurredAt } = acting;
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action,
    subjectType: 'cafe_order',
    subjectId: check.orderId,
    detail,
    occurredAt,
  });
}

/** What names a check in the audit trail. */
export function checkName({ orderNumber, label }: CafeOrder) {
  return { orderNumber, tableLabel: label };
}
