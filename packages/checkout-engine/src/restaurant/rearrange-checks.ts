import { COVERS_MAX } from '@kavru/domain/cafe/table-service';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { OrderWrite } from '../cafe-orders/order-write.ts';
import type { EngineContext } from '../context-types.ts';
import { dropNotify } from '../kitchen/counter/notices.ts';
import { separateCards } from '../kitchen/tickets/write-ticket.ts';
import { nextOrderNumber } from '../order-book/daily-numbers.ts';
import { type CafeOrder, currentRevisionOf, loadOrder } from '../order-book/order-records.ts';
import { insertOrder, insertRevision } from '../order-book/order-writes.ts';
import { requireOpenShift } from '../shifts/open-shift.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { firedCourses, insertFire } from '../tables/course-fires.ts';
import { coversBy } from '../tables/table-opening.ts';
import { joinedChecks } from './check-place.ts';
import {
  announceInTx,
  type Operation,
  operationOf,
  type RevisingRequest,
  replayOfBoth,
  revisionOf,
  type TwoChecks,
  toRequestId,
  writeRevisionInTx,
} from './check-revisions.ts';
import { TransferRefusedError } from './errors.ts';
import { type MoveItem, type MovePlan, type MoveSide, planMove, transferRecord } from './line-moves.ts';
import { auditCheck, begin, type Check, checkName, openCheck } from './open-check.ts';

// Lines go from one check to another. What was cooked stays cooked, on whichever check it now sits.

export interface TransferLines extends RevisingRequest {
  toOrderId: string;
  items: MoveItem[];
}

/** « Transférer des articles » to another open check. */
export function transferCheckLines(ctx: EngineContext, params: TransferLines): TwoChecks {
  const { db } = ctx;
  const { toOrderId, items } = params;
  const op = operationOf(db, begin(ctx, params), params, 'transfer', { kind: 'transfer', toOrderId, items });
  const replay = replayOfBoth(db, op);
  if (replay) return replay;

  return withTransaction(db, () => {
    const { from, to } = openBoth(db, op, toOrderId);
    const target = sideOf(db, to);
    const plan = planMove(sideOf(db, from), target, items, op);
    const { sent, received } = contentsOf(op, plan, toOrderId, target);

    writeRevisionInTx(db, op, from, sent);
    writeRevisionInTx(db, op, to, received);
    carryOverInTx(db, op, plan, from, to);
    auditCheck(ctx, op, 'restaurant.lines_transferred', from, {
      from: checkRef(from),
      to: checkRef(to),
      lines: plan.moves,
      revisions: { from: from.currentRevision + 1, to: to.currentRevision + 1 },
      firedCourses: plan.carriedFires,
    });
    return { from: announceInTx(ctx, op, from.orderId), to: announceInTx(ctx, op, toOrderId) };
  });
}

/** « Fusionner »: all lines and covers go to the other check, and this one is closed. */
export function mergeChecks(
  ctx: EngineContext,
  params: RevisingRequest & { intoOrderId: string },
): { into: OrderWrite; merged: OrderWrite } {
  const { db } = ctx;
  const { intoOrderId } = params;
  const op = operationOf(db, begin(ctx, params), params, 'cancel', { kind: 'merge', intoOrderId });
  const replay = replayOfBoth(db, op);
  if (replay) return { into: replay.to, merged: replay.from };

  return withTransaction(db, () => {
    const { from, to } = openBoth(db, op, intoOrderId);
    const [source, target] = [sideOf(db, from), sideOf(db, to)];
    const everything = source.lines.map(({ input }) => input);
    const plan = planMove(source, target, everything, { scale: op.scale, allowAll: true });
    const { sent, received } = contentsOf(op, plan, intoOrderId, target);
    if (from.tableId !== to.tableId) {
      for (const { orderId } of [from, ...joinedChecks(db, from)])
        separateCards(db, { tenantId: op.tenantId, orderId, now: op.at });
    }
    const covers = Math.min(COVERS_MAX, (from.covers ?? 0) + (to.covers ?? 0)) || null;

    writeRevisionInTx(db, op, to, received);
    db.run(SET_COVERS, covers, intoOrderId);
    db.run(CARRY_GUESTS_PAYING, intoOrderId, from.orderId);
    carryOverInTx(db, op, plan, from, to);
    writeRevisionInTx(db, op, from, { ...sent, kind: 'cancelled', reason: 'merged' });
    dropNotify(db, from.orderId, 'cancelled', op.at);
    auditCheck(ctx, op, 'restaurant.checks_merged', to, {
      from: checkRef(from),
      into: checkRef(to),
      covers,
      lines: plan.moves,
      firedCourses: plan.carriedFires,
    });
    auditMergedAway(ctx, op, from, intoOrderId);
    return { into: announceInTx(ctx, op, intoOrderId), merged: announceInTx(ctx, op, from.orderId) };
  });
}

function auditMergedAway(ctx: EngineContext, op: Operation, check: Check, mergedInto: string): void {
  const { orderNumber } = check;
  const { businessDate, revision, operation, total, reason } = revisionOf(op, check, {
    lines: [],
    reason: 'merged',
  });
  const detail = { orderNumber, businessDate, revision, operation, total, tickets: [], reason, mergedInto };
  auditCheck(ctx, op, 'cafe_order.cancelled', check, detail);
}

export interface SplitCheck extends RevisingRequest {
  items: MoveItem[];
  /** Of the new check; one unless given. */
  covers?: number | null | undefined;
}

const NEW_CHECK: MoveSide = { lines: [], pricedBasket: { promotion: null }, fired: [] };

/** « Séparer l'addition »: some lines go to a new check at the same table, which is paid on its own. */
export function splitCheck(ctx: EngineContext, params: SplitCheck): TwoChecks {
  const { db } = ctx;
  const { items, covers: asked = null } = params;
  const op = operationOf(db, begin(ctx, params), params, 'transfer', { kind: 'split', items, covers: asked });
  const replay = replayOfBoth(db, op);
  if (replay) return replay;

  return withTransaction(db, () => {
    const from = openCheck(db, op, params.orderId);
    const leaving = coversBy('optional', asked) ?? 1;
    const shiftId = requireOpenShift(db, op.tenantId, op.registerId, 'sending an order');
    const plan = planMove(sideOf(db, from), NEW_CHECK, items, op);
    const orderId = newId();
    const { sent, received } = contentsOf(op, plan, orderId, NEW_CHECK);
    const covers = from.covers === null ? null : leaving;

    writeRevisionInTx(db, op, from, sent);
    if (from.covers !== null) db.run(SET_COVERS, Math.max(1, from.covers - leaving), from.orderId);
    const to = seatBeside(db, op, from, { orderId, shiftId, covers });
    insertRevision(db, { ...revisionOf(op, to, received), revision: 1, kind: 'sent' });
    carryOverInTx(db, op, plan, from, to);
    auditCheck(ctx, op, 'restaurant.check_split', from, {
      from: checkRef(from),
      to: checkRef(to),
      covers,
      lines: plan.moves,
      firedCourses: plan.carriedFires,
    });
    return { from: announceInTx(ctx, op, from.orderId), to: announceInTx(ctx, op, orderId) };
  });
}

function seatBeside(
  db: Db,
  { tenantId, deviceId, registerId, businessDate, staffId, at }: Operation,
  source: Check,
  { orderId, shiftId, covers }: { orderId: string; shiftId: string; covers: number | null },
): CafeOrder {
  insertOrder(db, {
    orderId,
    tenantId,
    deviceId,
    registerId,
    businessDate,
    orderNumber: nextOrderNumber(db, { tenantId, registerId, businessDate, now: Date.parse(at) }),
    mode: 'sur_place',
    label: source.label,
    payment: 'pickup',
    status: 'open',
    saleId: null,
    shiftId,
    createdByStaffId: staffId,
    createdAt: at,
    check: {
      tableId: source.tableId,
      covers,
      serverStaffId: source.serverStaffId ?? staffId,
      seatedAt: source.seatedAt ?? at,
      splitOf: source.orderId,
    },
  });
  return loadOrder(db, tenantId, orderId);
}

// What the three have in common

const SET_COVERS = 'UPDATE cafe_order SET covers = ? WHERE order_id = ?';
const CARRY_GUESTS_PAYING = `UPDATE cafe_order SET guests_paying = 1 WHERE order_id = ?
  AND EXISTS (SELECT 1 FROM cafe_order WHERE order_id = ? AND guests_paying = 1)`;

function openBoth(db: Db, op: Operation, toOrderId: string): { from: Check; to: Check } {
  const from = openCheck(db, op, op.orderId);
  if (toOrderId === from.orderId) throw new TransferRefusedError('same_check');
  return { from, to: openCheck(db, op, toOrderId) };
}

function sideOf(db: Db, check: Check): MoveSide {
  return { ...currentRevisionOf(db, check), fired: firedCourses(db, check.orderId) };
}

/** What the next revisions of the two checks hold. Each says what moved, so that later tickets show real changes only. */
function contentsOf(op: Operation, plan: MovePlan, toOrderId: string, target: MoveSide) {
  const record = transferRecord(plan.moves, op.orderId, toOrderId);
  return {
    sent: { lines: plan.rest, transfer: { out: record.out } },
    received: {
      lines: [...target.lines, ...plan.moved],
      transfer: { in: record.in },
      operation: 'transfer' as const,
      requestId: toRequestId(op),
    },
  };
}

const INHERIT_TAKEOVER =
  'UPDATE cafe_order SET taken_over_at = ? WHERE order_id = ? AND taken_over_at IS NULL';

/** With the lines go the fires of their courses, and the doubt about prices that another till has made. */
function carryOverInTx(db: Db, op: Operation, plan: MovePlan, from: Check, { orderId }: CafeOrder): void {
  for (const course of plan.carriedFires) insertFire(db, { ...op, orderId, course });
  if (from.takenOverAt) db.run(INHERIT_TAKEOVER, from.takenOverAt, orderId);
}

function checkRef(check: CafeOrder) {
  return { orderId: check.orderId, ...checkName(check) };
}
