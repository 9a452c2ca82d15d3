import type { SaleRequest } from '../basket/requests.ts';
import type { EngineContext } from '../context-types.ts';
import { CafeOrderLinesNotAllowedError } from '../order-book/order-errors.ts';
import { recordRevision } from '../order-book/order-events.ts';
import {
  type CafeOrder,
  currentRevisionOf,
  loadOrder,
  type OrderLineInput,
  type OrderRevision,
  pricingInputs,
} from '../order-book/order-records.ts';
import { assertHeldHere, assertOpenAt } from '../order-book/order-rules.ts';
import { appendRevision } from '../order-book/order-writes.ts';
import type { Sale } from '../sales/sale-types.ts';
import type { Db } from '../store/db.ts';
import { admitPayment, type PaymentKey, stampOfSale } from './order-payment.ts';
import { resultFor } from './order-write.ts';

// An open order that is paid when the guest leaves. The kitchen has it already and hears nothing.

export interface PickupPlan {
  key: PaymentKey;
  order: CafeOrder;
  /** The revision that the guest was told the price of. */
  revision: OrderRevision;
  lines: OrderLineInput[];
}

export function preparePickup(db: Db, request: SaleRequest, orderId: string): PickupPlan {
  const { checkoutId: requestId, cafeOrderRevision } = request;
  if (request.lines.length > 0) throw new CafeOrderLinesNotAllowedError();
  if (request.cafeOrder) {
    throw new RangeError(
      'a checkout either creates a café order (cafeOrder) or pays one (cafeOrderId), not both',
    );
  }
  if (request.draftId) throw new RangeError('paying an open café order does not close a parked basket');
  if (typeof cafeOrderRevision !== 'number' || !Number.isInteger(cafeOrderRevision)) {
    throw new RangeError("cafeOrderRevision must be the order's current revision number");
  }
  const { key } = admitPayment(db, request, {
    operation: 'pay',
    orderId,
    requestId,
    body: { cafeOrderRevision },
  });
  const order = orderOpenHere(db, key.tenantId, orderId, cafeOrderRevision);
  const revision = currentRevisionOf(db, order);
  return { key, order, revision, lines: pricingInputs(revision.lines) };
}

export function assertPickupOpenInTx(db: Db, { order, revision }: PickupPlan): void {
  orderOpenHere(db, order.tenantId, order.orderId, revision.revision);
}

function orderOpenHere(db: Db, tenantId: string, orderId: string, revision: number): CafeOrder {
  const order = loadOrder(db, tenantId, orderId);
  assertHeldHere(db, tenantId, order);
  assertOpenAt(order, revision);
  return order;
}

const SET_SALE = 'UPDATE cafe_order SET sale_id = ? WHERE order_id = ?';

export function finishPickupInTx(ctx: EngineContext, { plan, sale }: { plan: PickupPlan; sale: Sale }): void {
  const { db } = ctx;
  const { tenantId, orderId, mode, label } = plan.order;
  const { revision: paidRevision, lines, pricedBasket, total } = plan.revision;
  const revision = paidRevision + 1;
  const stamp = stampOfSale(plan.key, sale);
  appendRevision(db, { ...stamp, orderId, revision, kind: 'paid', lines, pricedBasket, mode, label, total });
  db.run(SET_SALE, sale.saleId, orderId);
  recordRevision(ctx, {
    deviceId: sale.deviceId,
    result: resultFor(db, tenantId, orderId, revision),
    action: 'cafe_order.paid',
    detail: { saleId: sale.saleId, saleTotal: sale.total, paidRevision },
  });
}
