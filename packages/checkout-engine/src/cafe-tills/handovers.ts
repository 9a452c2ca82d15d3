import { newId } from '@kavru/domain/ids-and-hashes';
import { type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import { cafeTillRole } from '../cafe/till-role.ts';
import type { EngineContext, TillRequest } from '../context-types.ts';
import { cutText } from '../input-rules.ts';
import { authorOf, instantAt } from '../kitchen/till-action.ts';
import { findOrder } from '../order-book/order-records.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { CafeHandoverRefusedError } from './errors.ts';
import { isId } from './replica-format.ts';

// A till asks the holder of an order for it. The request only makes the holder let go: the order is this till's when
// it arrives with this till as its holder, however late, and never before.

const HANDOVER_TTL_MS = 10_000;
/** Of every list of requests or answers between two tills. */
export const HANDOVER_LIST_MAX = 50;
const REASON_MAX = 40;

/** One request id names one handover on every till that it passes; each keeps a row of its own. */
export interface Handover {
  requestId: string;
  orderId: string;
  /** The holder. */
  fromDeviceId: string;
  toDeviceId: string;
  /** As the requester saw it. */
  revision: number;
  requestedAt: string;
  expiresAt: string;
  status: 'pending' | 'done' | 'refused' | 'expired';
  reason: string | null;
}

export const SELECT_HANDOVERS = `SELECT request_id AS requestId, order_id AS orderId, from_device_id AS fromDeviceId,
    to_device_id AS toDeviceId, revision, requested_at AS requestedAt, expires_at AS expiresAt, status, reason
  FROM cafe_handover`;
const SELECT_HANDOVER = `${SELECT_HANDOVERS} WHERE tenant_id = ? AND request_id = ?`;

export function handoverState(db: Db, tenantId: string, requestId: string): Handover | null {
  return db.get<Handover>(SELECT_HANDOVER, tenantId, requestId) ?? null;
}

type Asked = Pick<Handover, 'requestId' | 'orderId' | 'fromDeviceId' | 'toDeviceId' | 'revision'>;

const INSERT_HANDOVER = `INSERT INTO cafe_handover
    (request_id, tenant_id, order_id, from_device_id, to_device_id, revision, requested_at, expires_at, status)
  VALUES (@requestId, @tenantId, @orderId, @fromDeviceId, @toDeviceId, @revision, @requestedAt, @expiresAt, 'pending')
  ON CONFLICT DO NOTHING`;

/** As a pending one. A request that is known already stays as it is. */
export function insertHandover(
  db: Db,
  tenantId: string,
  asked: Asked,
  now: number,
  expiresAt = instantAt(now + HANDOVER_TTL_MS),
): void {
  db.run(INSERT_HANDOVER, { ...asked, tenantId, requestedAt: instantAt(now), expiresAt });
}

export interface RequestHandover extends TillRequest {
  orderId: string;
  revision: number;
  /** Whether the holder can be reached now. */
  fresh: boolean;
  now?: number | undefined;
}

/** Anybody at the till may ask. Null when the order is held here already; a second tap finds the first one's request. */
export function requestCafeHandover(ctx: EngineContext, p: RequestHandover): Handover | null {
  const { db } = ctx;
  const author = authorOf(ctx, p);
  assertCafeEnabled(db, p.tenantId);
  if (cafeTillRole(db, p.tenantId) === 'single') throw new CafeHandoverRefusedError(p.orderId, 'no_link');

  return withTransaction(db, () => {
    const request = requestHandoverInTx(db, p);
    if (!request) return null;
    ctx.audit({
      ...author,
      action: 'cafe_order.take_over_requested',
      subjectType: 'cafe_order',
      subjectId: p.orderId,
      detail: { requestId: request.requestId, from: request.fromDeviceId, revision: request.revision },
    });
    return request;
  });
}

function requestHandoverInTx(db: Db, p: RequestHandover): Handover | null {
  const { tenantId, deviceId, orderId, revision, now = Date.now() } = p;
  const order = findOrder(db, tenantId, orderId);
  if (!order) throw new CafeHandoverRefusedError(orderId, 'unknown_order');
  if (!order.replicaOf) return null;
  if (order.status !== 'open') throw new CafeHandoverRefusedError(orderId, 'not_open');
  if (order.currentRevision !== revision) throw new CafeHandoverRefusedError(orderId, 'revision_changed');
  if (!p.fresh) throw new CafeHandoverRefusedError(orderId, 'stale');

  const waiting = pendingHandoverRequests(db, tenantId, deviceId, now).findLast(
    (own) => own.orderId === orderId,
  );
  if (waiting) return waiting;
  const asked = {
    requestId: newId(),
    orderId,
    fromDeviceId: order.replicaOf,
    toDeviceId: deviceId,
    revision,
  };
  insertHandover(db, tenantId, asked, now);
  return handoverState(db, tenantId, asked.requestId);
}

const WAITING = `${SELECT_HANDOVERS} WHERE tenant_id = ? AND status = 'pending' AND expires_at > ?
  ORDER BY +requested_at, rowid`;

/** The requests that still wait for an answer, whoever made them, oldest first. */
export function waitingHandovers(db: Db, tenantId: string, now: number): Handover[] {
  return db.all<Handover>(WAITING, tenantId, instantAt(now));
}

export function pendingHandoverRequests(db: Db, tenantId: string, deviceId: string, now: number): Handover[] {
  return waitingHandovers(db, tenantId, now).filter(({ toDeviceId }) => toDeviceId === deviceId);
}

/** What is read of a list from another till. */
export function entriesOf(list: unknown): JsonRecord[] {
  return recordsIn(Array.isArray(list) && list.slice(0, HANDOVER_LIST_MAX));
}

export function reasonOf({ reason }: JsonRecord): string | null {
  return typeof reason === 'string' ? cutText(reason, REASON_MAX) : null;
}

const END_OWN_REQUEST = `UPDATE cafe_handover SET status = ?, reason = ?, done_at = coalesce(done_at, ?)
  WHERE request_id = ? AND tenant_id = ? AND to_device_id = ? AND status = 'pending'`;

/** What the hub says of this till's requests. Its "done" ends none: the order itself does, when it arrives. */
export function recordHandoverResults(db: Db, tenantId: string, deviceId: string, results: unknown): void {
  for (const result of entriesOf(results)) {
    const { requestId, status } = result;
    if (!isId(requestId) || (status !== 'refused' && status !== 'expired')) continue;
    db.run(END_OWN_REQUEST, status, reasonOf(result), instantAt(), requestId, tenantId, deviceId);
  }
}

interface OrderKey {
  tenantId: string;
  orderId: string;
}

const COMPLETE = `UPDATE cafe_handover SET status = 'done', done_at = ?
  WHERE tenant_id = ? AND order_id = ? AND status = 'pending' AND to_device_id = ?`;

/** The order has arrived. */
export function completeHandoversInTx(db: Db, order: OrderKey, deviceId: string, now: number): void {
  db.run(COMPLETE, instantAt(now), order.tenantId, order.orderId, deviceId);
}

const WAS_ASKED = `SELECT 1 FROM cafe_handover
  WHERE tenant_id = ? AND order_id = ? AND +status <> 'refused' AND from_device_id = ? AND to_device_id = ?`;

/** Also when the request has expired: the holder may have let go in time, and lost its link before it could tell. */
export function wasAskedToRelease(db: Db, order: OrderKey, holder: string, requester: string): boolean {
  return db.get(WAS_ASKED, order.tenantId, order.orderId, holder, requester) !== undefined;
}

const TOOK_PART = `SELECT 1 FROM cafe_handover
  WHERE tenant_id = @tenantId AND order_id = @orderId AND +status <> 'refused' AND @till IN (from_device_id, to_device_id)`;

/** Whether that till may have given the order away, or got it from another. */
export function tookPartInHandover(db: Db, { tenantId, orderId }: OrderKey, till: string): boolean {
  return db.get(TOOK_PART, { tenantId, orderId, till }) !== undefined;
}
