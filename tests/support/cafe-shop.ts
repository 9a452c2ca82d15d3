import type { SaleLineRequest, SaleRequest } from '@kavru/checkout-engine/basket/requests';
import type { CafeOrderDetail } from '@kavru/checkout-engine/cafe-orders/order-detail';
import type { OrderWrite } from '@kavru/checkout-engine/cafe-orders/order-write';
import type { RefundedOrder } from '@kavru/checkout-engine/cafe-orders/refund-order';
import type { RefundOrder } from '@kavru/checkout-engine/cafe-orders/refund-plan';
import type { RevisedOrder, ReviseOrder } from '@kavru/checkout-engine/cafe-orders/revise-request';
import type { SendOrder } from '@kavru/checkout-engine/cafe-orders/send-order';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import { newId } from '@kavru/domain/ids-and-hashes';
import { of } from './catalogue.ts';
import { insertRow } from './rows.ts';
import { cash, openSellingShop, type SellingShop } from './selling-shop.ts';
import type { TestShop, TestStaff } from './shop.ts';

/** The owner acts, at the order's current revision and with a new request id, unless `more` says otherwise. */
export interface CafeShop extends SellingShop {
  /** Spread it into the request of any café operation: the owner, the device's epoch and the shop's business date. */
  atTill: TestStaff & { deviceEpoch: string; businessDate: string };
  /** Two coffees and a tajine, 84.00, unless other lines are given. */
  send(lines?: SaleLineRequest[], more?: Partial<SendOrder>): OrderWrite;
  detail(orderId: string): CafeOrderDetail;
  /** The current lines, as a screen sends them back to revise the order. */
  linesOf(orderId: string): (SaleLineRequest & { cafeLineId: string })[];
  revise(orderId: string, lines: SaleLineRequest[], more?: Partial<ReviseOrder>): RevisedOrder;
  cancel(orderId: string, reason?: string): OrderWrite;
  /** Pays an open order in cash. */
  pay(orderId: string, more?: Partial<SaleRequest>): Sale;
  /** A new order that is paid at once. Its id is the sale's `cafeOrderId`. */
  payNow(lines: SaleLineRequest[], more?: Partial<SaleRequest>): Sale;
  /** Sells more to a paid order. */
  add(orderId: string, lines: SaleLineRequest[], more?: Partial<SaleRequest>): Sale;
  refund(orderId: string, lines?: RefundOrder['lines'], more?: Partial<RefundOrder>): RefundedOrder;
  /** Every ticket of the order that waits for a printer comes out. */
  printTickets(orderId: string): void;
}

const ENOUGH_CASH = [cash('1000')];

/**
 * A selling shop that works as a café. The bar makes `coffee` (12.00) and `tea` (10.00), the kitchen `tajine` (60.00)
 * and whatever else is given, and `water` (5.00) needs nobody.
 */
export function openCafeShop(products: Record<string, string> = {}, beside?: TestShop): CafeShop {
  const shop = openSellingShop(
    {
      coffee: '12.00',
      tea: '10.00',
      tajine: '60.00',
      water: '5.00',
      ...products,
    },
    'MAD',
    beside,
  );
  const { engine, db, tenantId, owner } = shop;
  const atTill = { ...owner, deviceEpoch: shop.device.deviceEpoch, businessDate: '2026-01-15' };
  insertRow(db, 'cafe_setting', { tenant_id: tenantId, enabled: 1 });
  for (const [productId, station] of Object.entries({ coffee: 'bar', tea: 'bar', water: 'none' })) {
    insertRow(db, 'cafe_product', { tenant_id: tenantId, product_id: productId, station });
  }

  const detail = (orderId: string) => engine.getCafeOrder(tenantId, orderId)!;
  const revisionOf = (orderId: string) => detail(orderId).order.currentRevision;
  const on = (orderId: string) => ({
    ...atTill,
    requestId: newId(),
    orderId,
    baseRevision: revisionOf(orderId),
  });
  return {
    ...shop,
    atTill,
    detail,
    linesOf: (orderId) =>
      detail(orderId)
        .revisions.at(-1)!
        .lines.map((line) => line.input),
    send: (lines = [of('coffee', '2'), of('tajine', '1')], more = {}) =>
      engine.sendCafeOrder({ ...atTill, requestId: newId(), mode: 'sur_place', lines, ...more }),
    revise(orderId, lines, more) {
      const { mode, label } = detail(orderId).order;
      return engine.reviseCafeOrder({ ...on(orderId), mode, label, lines, ...more });
    },
    cancel: (orderId, reason = 'Client parti') => engine.cancelCafeOrder({ ...on(orderId), reason }),
    pay: (orderId, more) =>
      shop.sell([], ENOUGH_CASH, { cafeOrderId: orderId, cafeOrderRevision: revisionOf(orderId), ...more }),
    payNow: (lines, more) =>
      shop.sell(lines, ENOUGH_CASH, { cafeOrder: { mode: 'emporter', requestId: newId() }, ...more }),
    add: (orderId, lines, more) =>
      shop.sell(lines, ENOUGH_CASH, {
        cafeAddition: { orderId, baseRevision: revisionOf(orderId) },
        ...more,
      }),
    refund: (orderId, lines = 'all', more = {}) =>
      engine.refundCafeOrder({ ...on(orderId), lines, reason: 'Trop froid', ...more }),
    printTickets(orderId) {
      db.run(
        `UPDATE kitchen_ticket SET delivery = 'sent', delivered_via = 'printer', first_sent_at = created_at, print_count = 1
          WHERE order_id = ? AND delivery IN ('pending', 'failed') AND route IN ('printer', 'both')`,
        orderId,
      );
    },
  };
}
