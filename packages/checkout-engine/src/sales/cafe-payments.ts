import { currentOrderPrefix } from '../cafe/order-numbers.ts';
import {
  allocatePayNowInTx,
  assertAdditionOpenInTx,
  assertPickupOpenInTx,
  finishAdditionInTx,
  finishPayNowInTx,
  finishPickupInTx,
  prepareAddition,
  preparePayNow,
  preparePickup,
} from '../cafe/order-payments.ts';
import { type CafeOrder, frozenOf, pricingInputs } from '../cafe/order-records.ts';
import { assertTakenOverSnapshot } from '../cafe/taken-over-orders.ts';
import type { EngineContext } from '../context-types.ts';
import { assertOwnCheck } from '../restaurant/own-tables.ts';
import { getOpenShiftId } from '../shifts/open-shift.ts';
import { postSaleInTx } from './post-sale.ts';
import type { PaidOrder } from './sale-plan.ts';
import type { Sale, SaleLineRequest, SaleRequest } from './sale-types.ts';
import type { ParsedTip } from './tender-settlement.ts';

/** What is about to be paid. The café order's own books are kept together with the sale. */
export interface Payment {
  /** What the seller answers for: prices, discounts and lots chosen by hand. */
  lines: readonly SaleLineRequest[];
  postInTx(tip: ParsedTip | null): Sale;
}

/** Pays an order as it is made. Gives the id of the sale instead when this very order was paid before. */
export function payNow(ctx: EngineContext, request: SaleRequest, staffId: string): Payment | string {
  const plan = preparePayNow(ctx, request);
  if (plan.existingSaleId !== null) return plan.existingSaleId;
  const { tenantId, registerId } = request.scope;
  const { businessDate } = request;
  return {
    lines: request.lines,
    postInTx(tip) {
      const order = allocatePayNowInTx(ctx, { tenantId, registerId, businessDate, now: Date.now() });
      const prefix = currentOrderPrefix(ctx.db, tenantId);
      const paidOrder = { ...order, mode: plan.mode, businessDate, prefix };
      const sale = postSaleInTx(ctx, { request: { ...request, lines: plan.lines }, staffId, tip, paidOrder });
      const shiftId = getOpenShiftId(ctx.db, tenantId, registerId);
      finishPayNowInTx(ctx, { plan, ...order, sale, staffId, shiftId });
      return sale;
    },
  };
}

/** Pays an order that was sent before, at the price that the guest was told. */
export function payOpenOrder(ctx: EngineContext, request: SaleRequest, staffId: string): Payment {
  const plan = preparePickup(ctx, request);
  const { order, revision } = plan;
  assertOwnCheck(ctx.db, request.scope.tenantId, order, staffId);
  assertTakenOverSnapshot(order);
  const isOwnOrder = order.takenOverAt === null;
  return {
    // What this till gave on the house was allowed when it was given; what another till gave is looked at here.
    lines: isOwnOrder ? revision.lines.map((line) => line.input) : pricingInputs(revision.lines),
    postInTx(tip) {
      assertPickupOpenInTx(ctx, plan);
      const paidOrder = { ...orderOnTicket(order), frozen: frozenOf(order, revision) };
      const sale = postSaleInTx(ctx, { request: { ...request, lines: plan.lines }, staffId, tip, paidOrder });
      finishPickupInTx(ctx, { plan, sale, staffId });
      return sale;
    },
  };
}

/** Sells more to an order that is paid already. */
export function addToPaidOrder(ctx: EngineContext, request: SaleRequest, staffId: string): Payment {
  const plan = prepareAddition(ctx, request);
  assertOwnCheck(ctx.db, request.scope.tenantId, plan.order, staffId);
  return {
    lines: request.lines,
    postInTx(tip) {
      assertAdditionOpenInTx(ctx, plan);
      const paidOrder = { ...orderOnTicket(plan.order), mode: plan.orderMode };
      const sale = postSaleInTx(ctx, { request: { ...request, lines: plan.lines }, staffId, tip, paidOrder });
      finishAdditionInTx(ctx, { plan, sale, staffId });
      return sale;
    },
  };
}

function orderOnTicket(order: CafeOrder): PaidOrder {
  const { orderId, orderNumber, mode, businessDate, orderPrefix: prefix, registerId } = order;
  const { tableId, label: tableLabel, covers, serverStaffId } = order;
  return {
    orderId,
    orderNumber,
    mode,
    businessDate,
    prefix,
    registerId,
    ...(tableId !== null && { check: { tableId, tableLabel, covers, serverStaffId } }),
  };
}
