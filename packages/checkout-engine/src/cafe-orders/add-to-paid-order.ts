import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import { isFilledText } from '@kavru/domain/json-values';
import type { CafeAdditionRequest, SaleRequest } from '../basket/requests.ts';
import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import type { EngineContext } from '../context-types.ts';
import { CafeOrderAdditionRefusedError } from '../order-book/order-errors.ts';
import { recordRevision } from '../order-book/order-events.ts';
import {
  type CafeOrder,
  currentRevisionOf,
  loadOrder,
  type OrderLineInput,
  type OrderRevision,
} from '../order-book/order-records.ts';
import { assertAtRevision } from '../order-book/order-rules.ts';
import { orderSaleIds } from '../order-book/order-sales.ts';
import { appendRevision, type NewRevision } from '../order-book/order-writes.ts';
import type { Sale } from '../sales/sale-types.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { stripCourses } from '../tables/courses.ts';
import { admitPayment, type PaymentKey, stampOfSale } from './order-payment.ts';
import { defaultStationOf } from './order-request.ts';
import { resultFor } from './order-write.ts';
import { asSold, assignCafeLineIds, buildRevisionLines, totalOf } from './revision-lines.ts';
import { tellKitchen } from './tell-kitchen.ts';

// More for an order that is paid already: a sale of its own, under the order's number.

export interface AdditionPlan {
  key: PaymentKey;
  order: CafeOrder;
  base: OrderRevision;
  lines: OrderLineInput[];
  defaultStation: string;
  /** That of the order's first sale: it decides the tax. */
  orderMode: OrderMode;
  /** The place of this sale among those of the order, counted from 1. */
  saleSeq: number;
}

const FIRST_SALE = `SELECT business_date AS businessDate, order_mode AS orderMode FROM sale
  WHERE sale_id = ? AND tenant_id = ?`;

export function prepareAddition(db: Db, request: SaleRequest, asked: CafeAdditionRequest): AdditionPlan {
  const { checkoutId: requestId, lines } = request;
  const { tenantId, registerId } = request.scope;
  const { orderId, baseRevision } = asked;
  assertPlainAddition(request, asked);
  const { key } = admitPayment(db, request, {
    operation: 'add',
    orderId,
    requestId,
    body: { lines, baseRevision },
  });
  assertCafeEnabled(db, tenantId);
  const defaultStation = defaultStationOf(asked.defaultStation);

  const order = loadOrder(db, tenantId, orderId);
  assertPaidHere(order);
  if (order.registerId !== registerId && !order.takenOverAt) {
    throw new CafeOrderAdditionRefusedError(orderId, 'other_register');
  }
  const firstSale = db.get<{ businessDate: string; orderMode: OrderMode | null }>(
    FIRST_SALE,
    order.saleId,
    tenantId,
  );
  if (firstSale?.businessDate !== request.businessDate)
    throw new CafeOrderAdditionRefusedError(orderId, 'other_day');
  assertAtRevision(order, baseRevision);

  return {
    key,
    order,
    base: currentRevisionOf(db, order),
    // What a table orders after paying is served at once.
    lines: assignCafeLineIds(
      order.tableId ? lines.map((line) => ({ ...line, course: 0 })) : stripCourses(lines),
    ),
    defaultStation,
    orderMode: firstSale.orderMode ?? order.mode,
    saleSeq: orderSaleIds(db, tenantId, orderId).length + 1,
  };
}

function assertPlainAddition(request: SaleRequest, asked: CafeAdditionRequest): void {
  if (request.cafeOrder || request.cafeOrderId) {
    throw new RangeError('a checkout either creates, pays or adds to a café order — not two of them');
  }
  if (request.draftId)
    throw new RangeError('an addition to a paid café order does not close a parked basket');
  if (request.lines.length === 0) throw new RangeError('an addition needs at least one line');
  if (!isFilledText(asked.orderId)) throw new RangeError('cafeAddition.orderId is required');
}

function assertPaidHere({ orderId, status, saleId, replicaOf }: CafeOrder): void {
  if (status !== 'paid' || saleId === null) throw new CafeOrderAdditionRefusedError(orderId, 'not_paid');
  if (replicaOf) throw new CafeOrderAdditionRefusedError(orderId, 'other_register');
}

export function assertAdditionOpenInTx(db: Db, plan: AdditionPlan): void {
  const order = loadOrder(db, plan.order.tenantId, plan.order.orderId);
  assertPaidHere(order);
  assertAtRevision(order, plan.base.revision);
}

const BACK_ON_THE_COUNTER = `UPDATE cafe_order SET handed_over_at = NULL, handed_over_by_staff_id = NULL
  WHERE order_id = ? AND handed_over_at IS NOT NULL`;

export function finishAdditionInTx(
  ctx: EngineContext,
  { plan, sale }: { plan: AdditionPlan; sale: Sale },
): void {
  const { db } = ctx;
  const { order, base, defaultStation, saleSeq } = plan;
  const { tenantId, orderId } = order;
  const { saleId } = sale;
  const added = buildRevisionLines(db, {
    tenantId,
    inputs: asSold(plan.lines, sale.lines),
    priced: sale.lines,
    defaultStation,
  });
  const lines = [...base.lines, ...added.lines];
  const next: NewRevision = {
    ...stampOfSale(plan.key, sale),
    orderId,
    revision: base.revision + 1,
    kind: 'modified',
    lines,
    pricedBasket: base.pricedBasket,
    mode: order.mode,
    label: order.label,
    total: totalOf(lines, moneyScaleIn(db, tenantId)),
    saleId,
  };
  appendRevision(db, next);
  const reopened = db.run(BACK_ON_THE_COUNTER, orderId).changes > 0;
  tellKitchen(db, order, next);
  recordRevision(ctx, {
    deviceId: sale.deviceId,
    result: resultFor(db, tenantId, orderId, next.revision),
    action: 'cafe_order.items_added',
    detail: { saleId, saleSeq, additionTotal: added.total, saleTotal: sale.total, reopened },
  });
}
