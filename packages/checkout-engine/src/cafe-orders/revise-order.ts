/*
 * Replaces the content of an order with a new revision and passes on what follows from it.
 * reviseOrder answers a repeated request from what is stored; otherwise it opens a transaction and
 * hands over to the paid or the open path according to the order's status. The open path does its
 * checks first, then prices the lines, appends the revision, informs the kitchen and records the
 * event. The lines of the current revision are read before the new one is appended, because
 * pricing, the kitchen's difference and the waste are all measured against them.
 */
import type { HeldCourse, VoidReason } from '@kavru/domain/cafe/table-service';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { SaleLineRequest } from '../basket/requests.ts';
import type { EngineContext } from '../context-types.ts';
import type { Device } from '../devices/identity.ts';
import { CafeLineIdUnknownError, CafeOrderNoChangeError } from '../order-book/order-errors.ts';
import { recordRevision } from '../order-book/order-events.ts';
import {
  type CafeOrder,
  currentRevisionOf,
  loadOrder,
  loadRevision,
  type OrderLineInput,
  type RevisionLine,
  revisionsOfOrder,
} from '../order-book/order-records.ts';
import { assertHeldHere, assertOpenAt } from '../order-book/order-rules.ts';
import { appendRevision, type NewRevision } from '../order-book/order-writes.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { fireOnSend } from '../tables/course-fires.ts';
import { courseLines, sentCourses, stripCourses } from '../tables/courses.ts';
import { VoidReasonRequiredError } from '../tables/errors.ts';
import { assertOwnCheck } from '../tables/own-tables.ts';
import { normaliseVoidReason, voidedLines } from '../tables/void-reasons.ts';
import { revisePaidOrder } from './change-paid-order.ts';
import {
  type AdmittedRequest,
  admitOrderRequest,
  assertOrderLines,
  defaultStationOf,
  requireShiftToSend,
} from './order-request.ts';
import { resultFor } from './order-write.ts';
import { withPayable } from './payable.ts';
import { auditVoidedLines, writeKitchenCancelWaste } from './removed-lines.ts';
import { headingOf, type RevisedOrder, type ReviseOrder } from './revise-request.ts';
import {
  assertDistinctLineIds,
  priceRevision,
  pricesChanged,
  sameForKitchen,
  samePrices,
  sameSerials,
} from './revision-lines.ts';
import { callCourses, tellKitchen } from './tell-kitchen.ts';

/** Gives an order its whole new content. The kitchen is told the difference. */
export function reviseOrder(ctx: EngineContext, p: ReviseOrder): RevisedOrder {
  const { db } = ctx;
  const { tenantId, orderId, lines, mode, label = null, baseRevision, reason, voidReason } = p;
  // A missing label becomes null and a null voidReason becomes undefined, so that leaving either
  // out and sending null give the same body.
  const body = { lines, mode, label, baseRevision, reason, voidReason: voidReason ?? undefined };
  const request = admitOrderRequest(ctx, p, { operation: 'revise', orderId, body });
  // A repeat writes nothing new. Whether prices changed is worked out again by comparing the
  // revision with the one before it, for example 3 with 2.
  if (request.earlier) {
    const { revision } = request.earlier;
    const result = resultFor(db, tenantId, orderId, revision);
    const priceChanged = pricesChanged(loadRevision(db, orderId, revision - 1).lines, result.revision.lines);
    return withPayable(db, { ...result, priceChanged });
  }

  // The order is loaded inside the transaction, so the status and revision that are checked are
  // the ones the new revision builds on.
  const revised = withTransaction(db, () => {
    const order = loadOrder(db, tenantId, orderId);
    assertHeldHere(db, tenantId, order);
    assertOwnCheck(db, tenantId, order, request.actor.staffId);
    return (order.status === 'paid' ? revisePaidOrder : reviseOpenOrder)(ctx, p, order, request);
  });
  return withPayable(db, revised);
}

function reviseOpenOrder(
  ctx: EngineContext,
  p: ReviseOrder,
  order: CafeOrder,
  request: AdmittedRequest,
): RevisedOrder {
  const { db } = ctx;
  const { device, at, stamp } = request;
  const { tenantId, deviceId, outletId } = device;
  const { orderId } = order;
  // An order with a table is a check. Only checks have void reasons, courses and the restaurant
  // detail in the record.
  const isCheck = order.tableId !== undefined;
  assertOpenAt(order, p.baseRevision);
  const heading = headingOf(order, p);
  const voidReason = isCheck ? normaliseVoidReason(p.voidReason) : null;
  assertOrderLines(p.lines, 'an order needs at least one line — cancel it instead');
  const defaultStation = defaultStationOf(p.defaultStation);
  requireShiftToSend(db, device);
  const inputs = revisedInputs(db, order, p.lines);
  const current = currentRevisionOf(db, order);
  const previous = current.lines;
  const voided = isCheck ? voidedLines(previous, inputs) : [];
  // Has to come before anything is written: taking something off a check needs a reason, and the
  // error names the lines concerned.
  if (voided.length > 0 && !voidReason)
    throw new VoidReasonRequiredError(voided.map((line) => line.cafeLineId));

  const content = priceRevision(db, {
    tenantId,
    outletId,
    at,
    businessDate: stamp.businessDate,
    inputs,
    defaultStation,
    previous,
    isTakenOver: order.takenOverAt !== undefined,
  });
  const sameHeading = heading.mode === order.mode && heading.label === order.label;
  const sameLines = sameForKitchen(previous, content.lines) && sameSerials(previous, content.lines);
  // One difference is enough to go on: the heading, what the kitchen sees, the serial numbers or
  // the prices. That is why the same lines are accepted after a change of currency.
  if (sameHeading && sameLines && samePrices(current, content)) throw new CafeOrderNoChangeError(orderId);

  const written: NewRevision = {
    ...stamp,
    ...content,
    ...heading,
    orderId,
    revision: current.revision + 1,
    kind: 'modified',
  };
  appendRevision(db, written);
  const change = { order, device, written };
  // A reason sent along when nothing was voided is dropped, and neither reaches the kitchen nor
  // the audit.
  const reason = voided.length > 0 ? voidReason : null;
  const firedCourses = changeInKitchen(ctx, change, previous, reason);
  if (reason) auditVoidedLines(ctx, change, { reason, lines: voided });

  // Built from the ids alone, so it must come after changeInKitchen for the result to include this
  // revision's tickets.
  const result = resultFor(db, tenantId, orderId, written.revision);
  const priceChanged = pricesChanged(previous, content.lines);
  const detail = { priceChanged, ...heading, ...(isCheck && { restaurant: { firedCourses } }) };
  recordRevision(ctx, { deviceId, result, action: 'cafe_order.revised', detail });
  return { ...result, priceChanged };
}

/** Gives the courses of a check that start with this revision. */
function changeInKitchen(
  ctx: EngineContext,
  change: { order: CafeOrder; device: Device; written: NewRevision },
  before: readonly RevisionLine[],
  voidReason: VoidReason | null,
): HeldCourse[] {
  const { db } = ctx;
  const { order, device, written } = change;
  const { tenantId, orderId } = order;
  const { lines, staffId, createdAt: at } = written;
  const sent = { tenantId, orderId, lines, before, staffId, deviceId: device.deviceId, at };
  // Comes first because callCourses needs the courses that it starts. An order without a table has
  // none.
  const started = order.tableId === undefined ? [] : fireOnSend(db, sent);
  tellKitchen(db, order, written, voidReason);
  callCourses(db, order, written, started, at);
  writeKitchenCancelWaste(ctx, change, before);
  return started;
}

/** A line that was ever sent keeps its id and its course, also when it comes back after it was dropped. */
function revisedInputs(db: Db, order: CafeOrder, lines: readonly SaleLineRequest[]): OrderLineInput[] {
  assertDistinctLineIds(lines);
  // Looks through all revisions of the order, not just the current one, so a tajine dropped in
  // revision 2 can return in revision 3 under its old id.
  const sent = sentCourses(revisionsOfOrder(db, order.orderId));
  for (const { cafeLineId } of lines) {
    // An id that was never sent on this order is refused; a new line has to come without one.
    if (cafeLineId != null && !sent.has(cafeLineId)) throw new CafeLineIdUnknownError(cafeLineId);
  }
  const inputs = order.tableId ? courseLines(db, order.tenantId, lines, sent) : stripCourses(lines);
  // Only lines that came without an id get a fresh one, which later revisions and refunds use to
  // name them.
  return inputs.map((line) => ({ ...line, cafeLineId: line.cafeLineId ?? newId() }));
}
