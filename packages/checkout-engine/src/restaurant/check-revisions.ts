import { type OrderWrite, resultFor } from '../cafe-orders/order-write.ts';
import { withPayable } from '../cafe-orders/payable.ts';
import { totalOf } from '../cafe-orders/revision-lines.ts';
import type { EngineContext } from '../context-types.ts';
import { businessDateNow } from '../locale/settings.ts';
import { IdempotencyKeyReusedError } from '../order-book/order-errors.ts';
import { enqueueRevised } from '../order-book/order-events.ts';
import {
  type CafeOrder,
  loadOrder,
  type OrderRevision,
  type RevisionOperation,
} from '../order-book/order-records.ts';
import { assertHeldHere } from '../order-book/order-rules.ts';
import { appendRevision, type NewRevision } from '../order-book/order-writes.ts';
import { assertRequestId, findIdempotentRevision, requestHash } from '../order-book/request-hash.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { assertOwnCheck } from '../tables/own-tables.ts';
import { type Acting, type CheckRequest, stampCheckInTx } from './open-check.ts';

// The revisions that rearrange checks: the kitchen hears of none, and each can be asked for again by its request id.

export interface RevisingRequest extends CheckRequest {
  requestId: string;
  /** That of the instant unless given. */
  businessDate?: string | undefined;
}

/** One request, with all that its revisions have in common. */
export interface Operation extends Acting {
  orderId: string;
  operation: RevisionOperation;
  requestId: string;
  hash: string;
  businessDate: string;
  scale: number;
}

/** Shorter than that of any order, to leave room for the suffix below. */
const REQUEST_ID_MAX = 190;

export function assertCheckRequestId(value: unknown): void {
  assertRequestId(value, REQUEST_ID_MAX);
}

/** Under this id the check that receives lines stores its revision. */
export function toRequestId({ requestId }: Operation): string {
  return `${requestId}:to`;
}

export function operationOf(
  db: Db,
  acting: Acting,
  { orderId, requestId, businessDate }: RevisingRequest,
  operation: RevisionOperation,
  body: object,
): Operation {
  assertCheckRequestId(requestId);
  return {
    ...acting,
    orderId,
    operation,
    requestId,
    hash: requestHash(orderId, operation, body),
    businessDate: businessDate ?? businessDateNow(db, acting.tenantId, Date.parse(acting.at)),
    scale: moneyScaleIn(db, acting.tenantId),
  };
}

/** What this very request wrote before. The check need no longer be open, but must still be here and one's own. */
export function replayOf(
  db: Db,
  op: Omit<Operation, 'orderId'> & { orderId: string | null },
): OrderWrite | null {
  const earlier = findIdempotentRevision(db, op);
  if (!earlier) return null;
  const order = loadOrder(db, op.tenantId, earlier.orderId);
  assertHeldHere(db, op.tenantId, order);
  assertOwnCheck(db, op.tenantId, order, op.staffId);
  return withPayable(db, resultFor(db, op.tenantId, earlier.orderId, earlier.revision));
}

export interface TwoChecks {
  from: OrderWrite;
  to: OrderWrite;
}

/** `replayOf` a request that wrote to two checks. Its second id must be as new as its first, or as well known. */
export function replayOfBoth(db: Db, op: Operation): TwoChecks | null {
  const from = replayOf(db, op);
  const to = replayOf(db, { ...op, requestId: toRequestId(op), operation: 'transfer', orderId: null });
  if (from && to) return { from, to };
  if (from || to) throw new IdempotencyKeyReusedError(op.requestId);
  return null;
}

type RevisionContent = Pick<OrderRevision, 'lines'> &
  Partial<Pick<OrderRevision, 'kind' | 'operation' | 'requestId' | 'reason' | 'transfer'>>;

/** A check under a promotion of the whole basket is never rearranged, so none of these revisions has one. */
export function revisionOf(
  op: Operation,
  check: Pick<CafeOrder, 'orderId' | 'mode' | 'label' | 'currentRevision'>,
  content: RevisionContent,
): NewRevision {
  return {
    tenantId: op.tenantId,
    orderId: check.orderId,
    revision: check.currentRevision + 1,
    kind: 'modified',
    operation: op.operation,
    requestId: op.requestId,
    requestHash: op.hash,
    pricedBasket: { promotion: null },
    mode: check.mode,
    label: check.label,
    total: totalOf(content.lines, op.scale),
    businessDate: op.businessDate,
    staffId: op.staffId,
    createdAt: op.at,
    ...content,
  };
}

export function writeRevisionInTx(db: Db, op: Operation, check: CafeOrder, content: RevisionContent): void {
  appendRevision(db, revisionOf(op, check, content));
  stampCheckInTx(db, check);
}

/** Tells the cloud of the revision that a check has just got, and gives it as the caller's answer. */
export function announceInTx(ctx: EngineContext, op: Operation, orderId: string): OrderWrite {
  const { currentRevision } = loadOrder(ctx.db, op.tenantId, orderId);
  const result = resultFor(ctx.db, op.tenantId, orderId, currentRevision);
  enqueueRevised(ctx, op.deviceId, result.order, result.revision);
  return withPayable(ctx.db, result);
}
