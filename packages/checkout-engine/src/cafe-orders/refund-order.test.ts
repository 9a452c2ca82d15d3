import { describe, expect, it } from 'vitest';
import { openBreakfastCafe } from '../../../../tests/support/breakfast-menu.ts';
import { openCafeShop } from '../../../../tests/support/cafe-shop.ts';
import { addPromotion, of } from '../../../../tests/support/catalogue.ts';
import { cash } from '../../../../tests/support/selling-shop.ts';
import { CafeRefundSaleRequiredError, IdempotencyKeyReusedError } from '../order-book/order-errors.ts';
import type { RefundOrder } from './refund-plan.ts';

function paidOrder() {
  const shop = openCafeShop();
  addPromotion(shop, { promotion_id: 'ten-off' });
  const orderId = shop.payNow([of('coffee', '3'), of('tajine', '1')]).cafeOrderId!;
  shop.printTickets(orderId);
  return { shop, orderId, coffee: shop.linesOf(orderId)[0]!.cafeLineId };
}

describe('refunding a paid order', () => {
  it('reduces its lines by what came back, and cancels it with the rest', () => {
    const { shop, orderId, coffee } = paidOrder();
    const part = shop.refund(orderId, [{ cafeLineId: coffee, quantity: 1 }]);
    expect(part).toMatchObject({
      order: { status: 'paid' },
      revision: { total: '75.60' },
      return: { refundCash: '10.80' },
    });
    expect(part.revision.lines[0]).toMatchObject({
      input: { quantity: '2' },
      priced: { lineGross: '21.60', promotion: { discount: '2.40' } },
    });
    expect(part.tickets).toMatchObject([{ station: 'bar', lines: { diff: [{ sign: '-', quantity: '1' }] } }]);

    expect(shop.refund(orderId)).toMatchObject({
      order: { status: 'cancelled' },
      return: { refundCash: '75.60' },
    });
    expect(() => shop.refund(orderId)).toThrow('nothing is left to refund');
  });

  it('tells a till that asks again how much cash to hand out, and pays once', () => {
    const { shop, orderId } = paidOrder();
    const same = { requestId: 'r', baseRevision: 1 };
    const { returnId } = shop.refund(orderId, 'all', same).return;
    expect(shop.refund(orderId, 'all', same).return).toMatchObject({
      returnId,
      refundCash: '86.40',
      refundToCredit: '0.00',
    });
    expect(shop.detail(orderId).revisions).toHaveLength(2);
    expect(() => shop.refund(orderId, 'all', { ...same, ...shop.cashier })).toThrow(
      "needs a manager's approval",
    );
    expect(() => shop.refund(orderId, 'all', { ...same, reason: 'Autre' })).toThrow(
      IdempotencyKeyReusedError,
    );
  });

  it('goes one sale at a time when there were additions', () => {
    const { shop, orderId, coffee } = paidOrder();
    const { saleId, lines } = shop.add(orderId, [of('tea', '1')]);
    const both = [coffee, lines[0]!.cafeLineId!].map((cafeLineId) => ({ cafeLineId, quantity: '1' }));
    expect(() => shop.refund(orderId)).toThrow(CafeRefundSaleRequiredError);
    expect(() => shop.refund(orderId, both)).toThrow(CafeRefundSaleRequiredError);
    expect(shop.refund(orderId, 'all', { saleId })).toMatchObject({
      order: { status: 'paid' },
      revision: { total: '86.40' },
    });
    expect(shop.refund(orderId).order.status).toBe('cancelled');
  });

  it('changes nothing when it is refused', () => {
    const { shop, orderId, coffee: cafeLineId } = paidOrder();
    const cases: [Partial<RefundOrder>, string][] = [
      [{ lines: [{ cafeLineId, quantity: '4' }] }, 'exceeds remaining allowance'],
      [{ lines: [{ cafeLineId, quantity: '0' }] }, 'greater than zero'],
      [{ lines: [{ cafeLineId, quantity: 'un' }] }, 'refund quantity "un" is not a number'],
      [{ lines: [{ cafeLineId: 'x', quantity: '1' }] }, 'is not a line of this order'],
      [{ saleId: 'x' }, 'is not a sale of café order'],
      [{ reason: '' }, 'needs a reason'],
      [{ baseRevision: 2 }, 'reload it'],
    ];
    for (const [more, message] of cases) expect(() => shop.refund(orderId, 'all', more)).toThrow(message);
    expect(shop.detail(orderId).order.currentRevision).toBe(1);
    expect(() => shop.refund(shop.send().order.orderId)).toThrow('cancel it instead');
  });

  it('leaves a broken carton and part of a labelled piece as lines that can still be changed', () => {
    const shop = openCafeShop({ cake: '100.00' });
    shop.db.run("UPDATE product SET carton_size = 6 WHERE product_id = 'water'");
    shop.db.run("UPDATE product SET unit = 'kg' WHERE product_id = 'cake'");
    const orderId = shop.payNow([
      of('water', '6', { cartonBreakdown: { cartons: '1', units: '0' } }),
      of('cake', '2', { labelPrice: '200.00' }),
    ]).cafeOrderId!;
    shop.refund(
      orderId,
      shop.linesOf(orderId).map(({ cafeLineId }) => ({ cafeLineId, quantity: '1' })),
    );
    const changed = shop.revise(orderId, shop.linesOf(orderId), { label: 'Omar', reason: 'Nom oublié' });
    expect(changed.revision.total).toBe('125.00');
  });

  it('takes back part of a labelled piece whose price changed between the scan and the payment', () => {
    const shop = openCafeShop({ cake: '80.00' });
    shop.db.run("UPDATE product SET unit = 'kg' WHERE product_id = 'cake'");
    const orderId = shop.payNow([of('cake', '2', { labelPrice: '200.00' })]).cafeOrderId!;
    const { cafeLineId } = shop.linesOf(orderId)[0]!;
    const { revision } = shop.refund(orderId, [{ cafeLineId, quantity: '0.5' }]);
    expect(revision).toMatchObject({ total: '160.00', lines: [{ input: { quantity: '2' } }] });
  });

  it.each([
    ['one of its cakes', '1'],
    ['all its cakes', '2'],
  ])('leaves a formule without %s as lines that can still be quoted and changed', (_, quantity) => {
    const { engine, tenantId, device, owner, sell, inSlot } = openBreakfastCafe();
    const cafeOrder = { mode: 'emporter', requestId: 'sold' } as const;
    const sale = sell([inSlot(0, 'juice', '2'), inSlot(1, 'cake', '2')], [cash('56')], { cafeOrder });
    const on = { ...owner, deviceEpoch: device.deviceEpoch, orderId: sale.cafeOrderId!, reason: 'Trop sec' };
    const cake = { cafeLineId: sale.lines[1]!.cafeLineId!, quantity };
    const left = engine.refundCafeOrder({
      ...on,
      requestId: 'back',
      baseRevision: 1,
      lines: [cake],
    }).revision;

    const lines = left.lines.map((line) => line.input);
    expect(engine.quote(tenantId, lines, null, { cafeOrderId: on.orderId }).lines).toHaveLength(lines.length);
    const change = { requestId: 'named', baseRevision: 2, mode: 'emporter', label: 'Omar', lines } as const;
    expect(engine.reviseCafeOrder({ ...on, ...change }).revision.lines).toEqual(left.lines);
  });

  it('takes back serial numbers: those named, or all that are still out', () => {
    const shop = openCafeShop({ grinder: '200.00' });
    shop.db.run("UPDATE product SET serial_tracking = 'serial' WHERE product_id = 'grinder'");
    const serials = ['G-001', 'G-002', 'G-003'];
    shop.engine.receiveStock({
      ...shop.owner,
      scope: shop.device,
      productId: 'grinder',
      quantity: '3',
      serials,
    });
    const { orderId } = shop.send([of('grinder', '3', { serials })]).order;
    const cafeLineId = shop.pay(orderId).lines[0]!.cafeLineId!;
    expect(() => shop.refund(orderId, [{ cafeLineId, quantity: '1' }])).toThrow(
      'name the 1 unit(s) returned',
    );
    shop.refund(orderId, [{ cafeLineId, quantity: '1', serials: ['G-002'] }]);
    expect(shop.linesOf(orderId)).toMatchObject([{ quantity: '2', serials: ['G-001', 'G-003'] }]);
    expect(shop.refund(orderId).return.lines[0]!.serials).toEqual(['G-001', 'G-003']);
  });
});
