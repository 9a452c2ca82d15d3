import { storedAmount } from '@kavru/domain/money';
import { NO_QUANTITY, quantityOf } from '../amounts.ts';
import { consumeApproval, type ReturnAuthority, resolveReturnAuthority } from '../approvals/approvals.ts';
import type { Actor, EngineContext } from '../context-types.ts';
import { deviceAtEpoch } from '../devices/identity.ts';
import { qtyText } from '../kitchen/tickets/ticket-lines.ts';
import { recordRevision } from '../order-book/order-events.ts';
import {
  type CafeOrder,
  currentRevisionOf,
  type OrderRevision,
  type RevisionLine,
} from '../order-book/order-records.ts';
import { orderSaleIds } from '../order-book/order-sales.ts';
import { appendRevision, type NewRevision } from '../order-book/order-writes.ts';
import { assertRequestId } from '../order-book/request-hash.ts';
import { getSaleLineRecipe } from '../recipes/sale-recipes.ts';
import { type CafeRefund, postReturnInTx } from '../returns/post-return.ts';
import { type Return, repeatReturn } from '../returns/return-record.ts';
import type { ReturnRequest } from '../returns/return-request.ts';
import { type LineAllowance, saleLineAllowances } from '../returns/returned-lines.ts';
import { returnableSerials } from '../serials/returns.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { type AdmittedRequest, admitOrderRequest } from './order-request.ts';
import { type OrderWrite, resultFor } from './order-write.ts';
import { preparedQuantities } from './prepared-quantities.ts';
import {
  hasSomethingLeft,
  planRefund,
  type RefundOrder,
  type RefundPlan,
  returnRequestOf,
  saidToBeMade,
} from './refund-plan.ts';
import { type RevisionContent, totalOf } from './revision-lines.ts';
import { tellKitchen } from './tell-kitchen.ts';

export interface RefundedOrder extends OrderWrite {
  return: Return;
}

/** Pays back some or all of one sale of a paid order. An order of which nothing is left is cancelled. */
export function refundOrder(ctx: EngineContext, p: RefundOrder): RefundedOrder {
  const { db } = ctx;
  const { orderId, lines, reason = null, reasonCode = null, refundMethod = null, baseRevision } = p;
  const given = { saleId: p.saleId ?? undefined, preparedOverride: p.preparedOverride ?? undefined };
  const body = { lines, reason, reasonCode, refundMethod, baseRevision, ...given };
  const admitted = admitOrderRequest(ctx, p, { operation: 'refund', orderId, body });
  if (admitted.earlier) return repeatRefund(db, p, admitted, admitted.earlier.revision);

  return withTransaction(db, () => {
    const plan = planRefund(db, p, admitted.device);
    const authority = authorityFor(db, plan.request, admitted.actor);
    return refundInTx(ctx, p, { plan, authority, admitted });
  });
}

/** The return that a refund would post, for a manager to approve. */
export function cafeRefundApprovalRequest(
  ctx: EngineContext,
  p: RefundOrder,
): Omit<ReturnRequest, 'sessionId' | 'approvalId'> {
  const device = deviceAtEpoch(ctx.db, p.deviceId, p.tenantId, p.deviceEpoch);
  ctx.auth(p.sessionId, p.tenantId, p.deviceId);
  assertRequestId(p.requestId);
  const {
    sessionId: _sessionId,
    approvalId: _approvalId,
    ...request
  } = planRefund(ctx.db, p, device).request;
  return request;
}

function authorityFor(db: Db, request: ReturnRequest, actor: Actor): ReturnAuthority {
  return resolveReturnAuthority(db, { kind: 'return', request, documentId: request.returnId, ...actor });
}

/**
 * Whoever asks again proves the same right as the first time. That is done for the return as it was posted: planning
 * it again would find nothing left.
 */
function repeatRefund(
  db: Db,
  p: RefundOrder,
  { device, actor }: AdmittedRequest,
  revision: number,
): RefundedOrder {
  const result = resultFor(db, p.tenantId, p.orderId, revision);
  const posted = repeatReturn(db, p.tenantId, result.revision.returnId!)!;
  const { originalSaleId: saleId, reason } = posted;
  const cafeLineIds = new Map(saleLineAllowances(db, saleId).map((line) => [line.lineId, line.cafeLineId]));
  const lines = posted.lines.map(({ originalLineId, quantity, serials }) => {
    const cafeLineId = cafeLineIds.get(originalLineId) ?? null;
    // A manager approved the serial numbers as they were typed, not as they are stored.
    const typed = p.lines === 'all' ? null : p.lines.find((line) => line.cafeLineId === cafeLineId)?.serials;
    return { cafeLineId, originalLineId, quantity, serials: typed?.length ? typed : serials };
  });
  authorityFor(db, returnRequestOf(db, p, { device, saleId, reason, lines }), actor);
  return { ...result, return: posted };
}

function refundInTx(
  ctx: EngineContext,
  p: RefundOrder,
  { plan, authority, admitted }: { plan: RefundPlan; authority: ReturnAuthority; admitted: AdmittedRequest },
): RefundedOrder {
  const { db } = ctx;
  const { order, sale, request } = plan;
  const { tenantId, orderId, mode, label } = order;
  const { returnId, reason, deviceId, originalSaleId: saleId } = request;
  const { postingStaffId: staffId, requestedBy, approvalId } = authority;
  const current = currentRevisionOf(db, order);
  const cafeRefund = refundRecipeInput(ctx, p, plan, current.lines);
  const posted = postReturnInTx(ctx, { request, staffId, sale, authority, cafeRefund, at: admitted.at });
  if (approvalId !== null) consumeApproval(db, approvalId, returnId);

  const { cancelled, ...content } = whatIsLeft(db, order, current);
  const written: NewRevision = {
    ...admitted.stamp,
    ...content,
    orderId,
    revision: current.revision + 1,
    kind: cancelled ? 'cancelled' : 'modified',
    mode,
    label,
    reason,
    returnId,
    staffId,
  };
  appendRevision(db, written);
  tellKitchen(db, order, written);

  const result = resultFor(db, tenantId, orderId, written.revision);
  const { creditNoteNumber, refundTotal, refundCash, refundToCredit } = posted;
  const money = { creditNoteNumber, refundTotal, refundCash, refundToCredit };
  const detail = {
    reason,
    saleId,
    returnId,
    ...money,
    cancelled,
    ...(approvalId && { requestedBy, approvalId }),
  };
  recordRevision(ctx, { deviceId, result, action: 'cafe_order.refunded', detail });
  return { ...result, return: posted };
}

/** How much the kitchen had made of each returned line that was sold by a recipe. */
function refundRecipeInput(
  ctx: EngineContext,
  p: RefundOrder,
  plan: RefundPlan,
  ordered: readonly RevisionLine[],
): CafeRefund {
  const preparedOf = preparedQuantities(ctx, plan.order, ordered);
  const dishes = plan.lines
    .filter((line) => getSaleLineRecipe(ctx.db, line.originalLineId))
    .map(({ originalLineId, cafeLineId, quantity }) => {
      const said = saidToBeMade(p, cafeLineId);
      let prepared = said ? quantityOf(quantity) : NO_QUANTITY;
      if (said === undefined && cafeLineId !== null) prepared = preparedOf(cafeLineId, quantityOf(quantity));
      return [originalLineId, { cafeLineId, prepared }] as const;
    });
  return { orderId: plan.order.orderId, dishes: new Map(dishes) };
}

/** The order after the return, by what can still be refunded of all its sales. */
function whatIsLeft(
  db: Db,
  { tenantId, orderId }: CafeOrder,
  current: OrderRevision,
): RevisionContent & { cancelled: boolean } {
  const scale = moneyScaleIn(db, tenantId);
  const sold = orderSaleIds(db, tenantId, orderId).flatMap((saleId) => saleLineAllowances(db, saleId));
  if (!sold.some(hasSomethingLeft)) {
    return { cancelled: true, lines: [], pricedBasket: { promotion: null }, total: totalOf([], scale) };
  }
  const lines = current.lines.flatMap((line) => {
    const allowance = sold.find(({ cafeLineId }) => cafeLineId === line.input.cafeLineId);
    if (!allowance) return line;
    return hasSomethingLeft(allowance) ? reducedTo(db, line, allowance, scale) : [];
  });
  return { cancelled: false, lines, pricedBasket: current.pricedBasket, total: totalOf(lines, scale) };
}

function reducedTo(db: Db, line: RevisionLine, sold: LineAllowance, scale: number): RevisionLine {
  const remaining = quantityOf(sold.remaining);
  const before = quantityOf(line.input.quantity);
  if (remaining.eq(before)) return line;
  const shareOf = (amount: string): string =>
    storedAmount(amount, scale).mulExact(remaining).div(before, scale).toString();
  const { promotion, comboShare, lineGross } = line.priced;
  // Cartons and a scale's label describe the quantity that was sold, not what is left of it.
  const { cartonBreakdown: _cartons, labelPrice: _label, ...input } = line.input;
  return {
    ...line,
    input: {
      ...input,
      quantity: qtyText(remaining),
      ...(input.serials && { serials: returnableSerials(db, sold.lineId) }),
    },
    priced: {
      ...line.priced,
      promotion: promotion && { ...promotion, discount: shareOf(promotion.discount) },
      comboShare: comboShare && shareOf(comboShare),
      lineGross: shareOf(lineGross),
    },
  };
}
