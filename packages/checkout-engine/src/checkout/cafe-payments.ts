import type {
  CafeAdditionRequest,
  CafeOrderRequest,
  SaleLineRequest,
  SaleRequest,
} from '../basket/requests.ts';
import { currentOrderPrefix } from '../cafe/order-numbers.ts';
import {
  assertAdditionOpenInTx,
  finishAdditionInTx,
  prepareAddition,
} from '../cafe-orders/add-to-paid-order.ts';
import { assertPickupOpenInTx, finishPickupInTx, preparePickup } from '../cafe-orders/pay-at-pickup.ts';
import { allocatePayNowInTx, finishPayNowInTx, preparePayNow } from '../cafe-orders/pay-now.ts';
import type { EngineContext } from '../context-types.ts';
import { type CafeOrder, frozenOf, linesToAnswerFor } from '../order-book/order-records.ts';
import { assertTakenOverSnapshot } from '../pricing/cafe/taken-over-orders.ts';
import { postSaleInTx } from '../sales/post-sale.ts';
import type { PaidOrder } from '../sales/sale-plan.ts';
import type { Sale } from '../sales/sale-types.ts';
import type { ParsedTip } from '../sales/tender-settlement.ts';
import { assertOwnCheck } from '../tables/own-tables.ts';

/** What is about to be paid. The café order's own books are kept together with the sale. */
export interface Payment {
  /** What the seller answers for: prices, discounts and lots chosen by hand. */
  lines: readonly SaleLineRequest[];
  postInTx(tip: ParsedTip | null): Sale;
}

/** Pays an order as it is made. Gives the id of the sale instead when this very order was paid before. */
export function payNow(
  ctx: EngineContext,
  request: SaleRequest,
  asked: CafeOrderRequest,
  staffId: string,
): Payment | string {
  const plan = preparePayNow(ctx.db, request, asked);
  if ('existingSaleId' in plan) return plan.existingSaleId;
  const { tenantId, registerId } = request.scope;
  const { businessDate } = request;
  return {
    lines: request.lines,
    postInTx(tip) {
      const order = allocatePayNowInTx(ctx.db, { tenantId, registerId, businessDate, now: Date.now() });
      const prefix = currentOrderPrefix(ctx.db, tenantId);
      const paidOrder = { ...order, mode: plan.mode, businessDate, prefix };
      const sale = postSaleInTx(ctx, { request: { ...request, lines: plan.lines }, staffId, tip, paidOrder });
      finishPayNowInTx(ctx, { plan, ...order, sale });
      return sale;
    },
  };
}

/** Pays an order that was sent before, at the price that the guest was told. */
export function payOpenOrder(
  ctx: EngineContext,
  request: SaleRequest,
  orderId: string,
  staffId: string,
): Payment {
  const plan = preparePickup(ctx.db, request, orderId);
  const { order, revision } = plan;
  const { tenantId, outletId } = request.scope;
  assertOwnCheck(ctx.db, tenantId, order, staffId);
  assertTakenOverSnapshot(ctx.db, {
    order,
    revision,
    outletId,
    businessDate: request.businessDate,
    at: Date.now(),
  });
  return {
    lines: linesToAnswerFor(ctx.db, order, revision),
    postInTx(tip) {
      assertPickupOpenInTx(ctx.db, plan);
      const paidOrder = { ...orderOnTicket(order), frozen: frozenOf(order, revision) };
      const sale = postSaleInTx(ctx, { request: { ...request, lines: plan.lines }, staffId, tip, paidOrder });
      finishPickupInTx(ctx, { plan, sale });
      return sale;
    },
  };
}

/** Sells more to an order that is paid already. */
export function addToPaidOrder(
  ctx: EngineContext,
  request: SaleRequest,
  asked: CafeAdditionRequest,
  staffId: string,
): Payment {
  const plan = prepareAddition(ctx.db, request, asked);
  assertOwnCheck(ctx.db, request.scope.tenantId, plan.order, staffId);
  return {
    lines: request.lines,
    postInTx(tip) {
      assertAdditionOpenInTx(ctx.db, plan);
      const paidOrder = { ...orderOnTicket(plan.order), mode: plan.orderMode };
      const sale = postSaleInTx(ctx, { request: { ...request, lines: plan.lines }, staffId, tip, paidOrder });
      finishAdditionInTx(ctx, { plan, sale });
      return sale;
    },
  };
}

function orderOnTicket(order: CafeOrder): PaidOrder {
  const { orderId, orderNumber, mode, businessDate, orderPrefix: prefix = null, registerId } = order;
  const { tableId, label: tableLabel, covers = null, serverStaffId = null } = order;
  return {
    orderId,
    orderNumber,
    mode,
    businessDate,
    prefix,
    registerId,
    ...(tableId !== undefined && { check: { tableId, tableLabel, covers, serverStaffId } }),
  };
}
