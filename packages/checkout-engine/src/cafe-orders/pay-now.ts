import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { CafeOrderRequest, SaleRequest } from '../basket/requests.ts';
import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import type { EngineContext } from '../context-types.ts';
import { nextOrderNumber } from '../order-book/daily-numbers.ts';
import { recordSent } from '../order-book/order-events.ts';
import { loadOrder, type OrderLineInput } from '../order-book/order-records.ts';
import { assertMode, draftLabelPrefill, normaliseOrderLabel } from '../order-book/order-rules.ts';
import { insertOrder, insertRevision, type NewRevision } from '../order-book/order-writes.ts';
import { assertRequestId } from '../order-book/request-hash.ts';
import { requireOpenDraft } from '../sales/parked-baskets.ts';
import type { Sale } from '../sales/sale-types.ts';
import { getOpenShiftId } from '../shifts/open-shift.ts';
import type { Db } from '../store/db.ts';
import { stripCourses } from '../tables/courses.ts';
import { admitPayment, type PaymentKey, stampOfSale } from './order-payment.ts';
import { defaultStationOf } from './order-request.ts';
import { resultFor } from './order-write.ts';
import { asSold, assignCafeLineIds, buildRevisionLines, pricedBasketOf } from './revision-lines.ts';
import { tellKitchen } from './tell-kitchen.ts';

// An order that is paid as it is made.

export interface PayNowPlan {
  key: PaymentKey;
  mode: OrderMode;
  label: string | null;
  defaultStation: string;
  lines: OrderLineInput[];
}

export function preparePayNow(
  db: Db,
  request: SaleRequest,
  asked: CafeOrderRequest,
): PayNowPlan | { existingSaleId: string } {
  const { scope, deviceId, lines, draftId = null } = request;
  const { tenantId } = scope;
  const { requestId, mode, label = null } = asked;
  assertRequestId(requestId);
  const body = { lines, draftId, mode, label };
  const { key, earlier } = admitPayment(db, request, {
    operation: 'pay_now',
    orderId: null,
    requestId,
    body,
  });
  if (earlier) return { existingSaleId: loadOrder(db, tenantId, earlier.orderId).saleId! };

  assertCafeEnabled(db, tenantId);
  assertMode(mode);
  const parkedAs = () => (draftId ? requireOpenDraft(db, tenantId, deviceId, draftId).label : null);
  return {
    key,
    mode,
    label: normaliseOrderLabel(label) ?? draftLabelPrefill(parkedAs()),
    defaultStation: defaultStationOf(asked.defaultStation),
    lines: assignCafeLineIds(stripCourses(lines)),
  };
}

/** The sale carries the order's id and number, so both are drawn before it is posted. */
export function allocatePayNowInTx(
  db: Db,
  p: { tenantId: string; registerId: string; businessDate: string; now: number },
): { orderId: string; orderNumber: number } {
  return { orderId: newId(), orderNumber: nextOrderNumber(db, p) };
}

export function finishPayNowInTx(
  ctx: EngineContext,
  {
    plan,
    orderId,
    orderNumber,
    sale,
  }: { plan: PayNowPlan; orderId: string; orderNumber: number; sale: Sale },
): void {
  const { db } = ctx;
  const { mode, label, defaultStation } = plan;
  const { saleId, deviceId, businessDate } = sale;
  const { tenantId, registerId } = sale.scope;
  insertOrder(db, {
    orderId,
    tenantId,
    deviceId,
    registerId,
    businessDate,
    orderNumber,
    mode,
    label,
    payment: 'now',
    status: 'paid',
    saleId,
    shiftId: getOpenShiftId(db, tenantId, registerId),
    createdByStaffId: sale.staffId,
    createdAt: sale.postedAt,
  });
  const first: NewRevision = {
    ...stampOfSale(plan.key, sale),
    ...buildRevisionLines(db, {
      tenantId,
      inputs: asSold(plan.lines, sale.lines),
      priced: sale.lines,
      defaultStation,
    }),
    pricedBasket: pricedBasketOf(sale.promotionBasket),
    orderId,
    revision: 1,
    kind: 'sent',
    mode,
    label,
  };
  insertRevision(db, first);
  tellKitchen(db, loadOrder(db, tenantId, orderId), first);
  recordSent(ctx, { deviceId, result: resultFor(db, tenantId, orderId, 1) });
}
