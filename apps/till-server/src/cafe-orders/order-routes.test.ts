/*
 * Drives café orders through HTTP calls on a test till and checks the answers, from sending to the
 * last refund. Orders are paid and added to through the checkout, so its routes are opened too,
 * and the menu routes serve to mark dishes as sold out. Each change names the revision it builds
 * on, so the steps of a test depend on their order: one more or one less would make the next base
 * revision wrong. A table of bad requests comes last.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { describe, expect, it } from 'vitest';
import { openCafeShop } from '../../../../tests/support/cafe-shop.ts';
import { of } from '../../../../tests/support/catalogue.ts';
import { cash } from '../../../../tests/support/selling-shop.ts';
import { enrolledManager } from '../../../../tests/support/shop.ts';
import { openTill } from '../../../../tests/support/till.ts';
import { cafeMenuRoutes } from '../cafe-menu/menu-routes.ts';
import { checkoutRoutes } from '../checkout/checkout-routes.ts';
import { cafeOrderRoutes } from './order-routes.ts';

async function openCafe() {
  const shop = openCafeShop();
  const till = await openTill(shop, [cafeOrderRoutes, cafeMenuRoutes, checkoutRoutes]);
  // Calls as the cashier; steps that need another role go through till.call themselves.
  const ask = (route: string, body?: object) => till.call(shop.cashier, route, body);
  // For steps that must succeed: checks for a 200 and returns the body alone.
  const done = async (route: string, body?: object) => {
    const answer = await ask(route, body);
    expect(answer).toMatchObject({ status: 200 });
    return answer.body;
  };
  return { shop, till, ask, done };
}

describe('a café order over the counter', () => {
  it('is sent, revised, paid, added to, changed and refunded until nothing is left', async () => {
    const { shop, till, ask, done } = await openCafe();
    const heading = { mode: 'sur_place', label: 'سميرة' };
    const sent = await done('POST /api/cafe/orders', {
      requestId: newId(),
      ...heading,
      lines: [of('coffee', '2'), of('tajine', '1')],
    });
    expect(sent).toMatchObject({
      kitchen: [{ station: 'cuisine' }, { station: 'bar' }],
      slip: { fallback: 'screen' },
    });
    const { orderId } = sent.order;
    const path = `/api/cafe/orders/${orderId}`;

    const [coffee, tajine] = shop.linesOf(orderId);
    const three = { ...coffee, quantity: '3' };
    // The base revision goes as text here and as a number further down; both are accepted. This
    // change makes revision 2.
    await done(`POST ${path}/revise`, {
      requestId: newId(),
      ...heading,
      lines: [three, tajine],
      baseRevision: '1',
    });
    const { orders } = await done('GET /api/cafe/orders');
    // Three coffees at 12.00, the price refunded further down, leave 60.00 of the 96.00 for the
    // tajine.
    expect(orders).toMatchObject([{ orderId, payable: '96.00', saleCount: 0, ageMs: expect.any(Number) }]);
    expect(orders[0]).not.toHaveProperty('createdByName');
    // A quote takes 6 off 96.00 but stores nothing: the order stays at revision 2 and is later
    // paid at 96.00.
    const discount = encodeURIComponent('{"kind":"amount","value":"6"}');
    expect(await done(`GET ${path}/quote?basketDiscount=${discount}`)).toMatchObject({
      total: '90.00',
      revision: 2,
    });

    // Names the revision the cashier saw. Paying makes revision 3, on which the addition below
    // builds.
    const payment = {
      checkoutId: newId(),
      cafeOrderId: orderId,
      cafeOrderRevision: 2,
      tenders: [cash('100')],
    };
    const paid = await done('POST /api/checkout', payment);
    expect(paid).toMatchObject({ sale: { total: '96.00' }, order: { status: 'paid' }, kitchen: [] });
    expect(paid.receipt.order).toEqual({ number: 1, ...heading });

    const addition = {
      checkoutId: newId(),
      cafeAddition: { orderId, baseRevision: 3 },
      lines: [of('tea', '1')],
      tenders: [cash('10')],
    };
    const added = await done('POST /api/checkout', addition);
    // Only the added tea goes out, to the bar; what the kitchen already had is not sent again.
    expect(added.kitchen).toMatchObject([{ station: 'bar' }]);
    expect(added.receipt.order).toEqual({
      ...paid.receipt.order,
      addition: { seq: 2, originalReceiptNumber: paid.receipt.saleNumber },
    });
    // The same checkout ids are sent again, as by a till that lost the answer. The first receipt
    // comes back although the order has moved on, and the addition keeps its ticket instead of
    // getting a second one.
    expect((await done('POST /api/checkout', payment)).receipt).toEqual(paid.receipt);
    expect((await done('POST /api/checkout', addition)).kitchen).toMatchObject([
      { ticketId: added.kitchen[0].ticketId },
    ]);

    // Only the note on the second line, the tajine, changes, so only the kitchen that cooks it
    // should hear of it.
    const lines = shop
      .linesOf(orderId)
      .map((line, index) => (index === 1 ? { ...line, kitchenNote: 'Sans olives' } : line));
    const changed = await done(`POST ${path}/revise`, {
      requestId: newId(),
      ...heading,
      lines,
      baseRevision: 4,
      reason: 'Allergie',
    });
    expect(changed.kitchen).toMatchObject([{ station: 'cuisine' }]);
    // Unlike the first sending, a change to the paid order brings no slip.
    expect(changed).not.toHaveProperty('slip');

    const { cafeLineId } = coffee!;
    // One object serves for the refused attempt, the approval and the refund, because the approval
    // holds for exactly this content.
    const request = {
      requestId: newId(),
      baseRevision: 5,
      reason: ' Renversé ',
      lines: [{ cafeLineId, quantity: 1 }],
      preparedOverride: { [cafeLineId]: true },
    };
    expect((await ask(`POST ${path}/refund`, request)).body.error).toBe('approval_required');
    const manager = enrolledManager(shop.engine, shop.addStaff('admin'));
    // The route expects the manager's id under another name, so it is split off from the rest of
    // the proof.
    const { staffId: approverStaffId, ...proof } = manager();
    const { approvalId, approvedByStaffId } = await done(`POST ${path}/refund-approval`, {
      request,
      approverStaffId,
      ...proof,
    });
    // Two coffees instead of the approved one must fail. The loop below shows that this attempt
    // used up neither the approval nor the request id.
    expect(
      (await ask(`POST ${path}/refund`, { ...request, lines: [{ cafeLineId, quantity: 2 }], approvalId }))
        .status,
    ).not.toBe(200);
    // The repeat must give the same revision 6 and not pay out twice. The total was 106.00, that
    // is 96.00 and a tea at 10.00, and falls by 12.00 to 94.00.
    for (const _attempt of ['first', 'repeated']) {
      expect(await done(`POST ${path}/refund`, { ...request, approvalId })).toMatchObject({
        revision: { revision: 6, total: '94.00', staffId: approvedByStaffId },
        return: { refundCash: '12.00' },
        creditNote: expect.any(Object),
      });
    }

    // With the café pack switched off, existing orders can still be read and refunded.
    shop.db.run('UPDATE cafe_setting SET enabled = 0');
    for (const [index, { saleId }] of (await done(`GET ${path}`)).sales.entries()) {
      // Each sale of the order is refunded on its own and raises the revision by one, hence 6 plus
      // the index. The owner needs no approval.
      const rest = { requestId: newId(), baseRevision: 6 + index, reason: 'Parti', lines: 'all', saleId };
      expect((await till.call(shop.owner, `POST ${path}/refund`, rest)).status).toBe(200);
    }
    // Once nothing is left, the order counts as cancelled.
    expect((await done('GET /api/cafe/orders?status=cancelled')).orders).toMatchObject([
      { orderId, total: '0.00' },
    ]);
    expect(till.errors).toEqual([]);
  });

  it("takes serial numbers back on a manager's word, also from a till that asks twice", async () => {
    const { shop, done } = await openCafe();
    // Set directly in the database, before the stock arrives with its serial numbers.
    shop.db.run("UPDATE product SET serial_tracking = 'serial' WHERE product_id = 'water'");
    const units = { productId: 'water', quantity: '3', serials: ['W-003', 'W-002', 'W-001'] };
    shop.engine.receiveStock({ ...shop.owner, scope: shop.device, ...units });
    const { cafeOrderId, lines: sold } = shop.payNow([units]);
    const path = `/api/cafe/orders/${cafeOrderId}`;
    const manager = enrolledManager(shop.engine, shop.addStaff('admin'));
    // What is asked for and which serials must come back. The lower-case w-002 has to find W-002,
    // and "all" then means only the two units that are left.
    const steps = [
      [[{ cafeLineId: sold[0]!.cafeLineId, quantity: 1, serials: ['w-002'] }], ['W-002']],
      ['all', ['W-003', 'W-001']],
    ] as const;
    for (const [index, [lines, serials]] of steps.entries()) {
      // The order paid at once stands at revision 1 and the first refund makes it 2, so the second
      // builds on 2.
      const request = { requestId: newId(), baseRevision: 1 + index, reason: 'Fêlée', lines };
      const { staffId: approverStaffId, ...proof } = manager();
      const { approvalId } = await done(`POST ${path}/refund-approval`, {
        request,
        approverStaffId,
        ...proof,
      });
      // The repeat must name the same units again, although they have already been taken back.
      for (const _attempt of ['first', 'repeated']) {
        const refunded = await done(`POST ${path}/refund`, { ...request, approvalId });
        expect(refunded.return.lines).toMatchObject([{ serials }]);
      }
    }
  });

  it('tells one more of a dish that ran out from another dish, which alone may leave the bill', async () => {
    const { shop, ask, done } = await openCafe();
    // Sent before the dishes are marked, so the tajine on the bill was ordered while it could
    // still be had.
    const { orderId } = shop.send([of('tajine', '1')]).order;
    for (const dish of ['tajine', 'tea'])
      await done(`POST /api/cafe/products/${dish}/sold-out`, { soldOut: true });
    const [tajine] = shop.linesOf(orderId);
    const revise = async (...lines: object[]) => {
      // Refused changes do not raise the revision, so all three attempts can build on 1.
      const change = { requestId: newId(), mode: 'sur_place', baseRevision: 1, lines };
      return (await ask(`POST /api/cafe/orders/${orderId}/revise`, change)).body;
    };
    const soldOut = (productId: string, reason: string) => ({ error: 'product_sold_out', productId, reason });
    const oneMore = soldOut('tajine', 'more_than_sent');
    expect(await revise({ ...tajine, quantity: '2' })).toMatchObject(oneMore);
    // A separate line for the same dish is still one more than was sent, not a new line.
    expect(await revise(tajine!, of('tajine', '1'))).toMatchObject(oneMore);
    expect(await revise(tajine!, of('tea', '1'))).toMatchObject(soldOut('tea', 'new_line'));
  });

  it('is paid as it is made, or sent and cancelled', async () => {
    const { shop, done } = await openCafe();
    // The order is created by the checkout itself, so it carries its own request id beside the
    // checkout id.
    const cafeOrder = { mode: 'emporter', requestId: newId() };
    const paid = await done('POST /api/checkout', {
      checkoutId: newId(),
      cafeOrder,
      lines: [of('tea', '1')],
      tenders: [cash('10')],
    });
    expect(paid).toMatchObject({ order: { orderNumber: 1, payment: 'now' }, kitchen: [{ station: 'bar' }] });
    // A second order, unpaid and still at revision 1, which is what can be cancelled.
    const { orderId } = shop.send().order;
    const cancelled = await done(`POST /api/cafe/orders/${orderId}/cancel`, {
      requestId: newId(),
      baseRevision: 1,
      reason: 'Parti',
    });
    expect(cancelled).toMatchObject({ order: { status: 'cancelled' }, kitchen: [] });
  });

  it('is refused with the first thing that is wrong', async () => {
    const { shop, ask } = await openCafe();
    const { orderId } = shop.send().order;
    const path = `/api/cafe/orders/${orderId}`;
    const payment = { checkoutId: newId(), tenders: [cash('100')] };
    // Turning this object into text or a number throws, because its toString is not a function.
    // The checkout must answer with a refusal and not fail on it.
    const noNumber = { toString: 1 };
    // A sound body that the cases below spoil in one place each.
    const content = { requestId: 'r', lines: [of('tea', '1')], mode: 'emporter' };
    // Route, body, status, and a part of the message that must appear. An empty body lacks several
    // fields, but the request id is the one reported.
    const cases: [string, object | undefined, number, string][] = [
      ['POST /api/cafe/orders', {}, 400, 'requestId is required'],
      [
        'POST /api/cafe/orders',
        { ...content, mode: 'drive' },
        400,
        'mode must be sur_place, emporter or livraison',
      ],
      ['POST /api/cafe/orders', { ...content, restaurant: { tableId: '' } }, 400, 'restaurant must be'],
      ['POST /api/cafe/orders', { ...content, label: 7 }, 422, 'the order label must be text'],
      [`POST ${path}/revise`, { ...content, baseRevision: 1.5 }, 400, 'baseRevision must be'],
      [`POST ${path}/revise`, { ...content, baseRevision: 2 }, 409, 'reload it'],
      [`POST ${path}/cancel`, { baseRevision: 0 }, 400, 'baseRevision must be'],
      [`POST ${path}/cancel`, { baseRevision: 1, requestId: 'r' }, 422, 'needs a reason'],
      [`POST ${path}/refund`, { lines: [] }, 400, "lines must be 'all'"],
      [`POST ${path}/refund`, { lines: 'all', refundMethod: 'card' }, 400, 'refundMethod must be cash'],
      [`GET ${path}/quote?basketDiscount=%7B`, undefined, 400, 'must be a JSON discount'],
      [
        'POST /api/checkout',
        { ...payment, cafeOrderId: orderId, cafeOrderRevision: noNumber },
        422,
        'cafeOrderRevision',
      ],
      [
        'POST /api/checkout',
        { ...payment, lines: content.lines, cafeAddition: { orderId, baseRevision: noNumber } },
        409,
        'is not paid',
      ],
      ['GET /api/cafe/orders?limit=0', undefined, 422, 'limit must be'],
      ['GET /api/cafe/orders?status=closed', undefined, 422, 'unknown order status'],
      ['GET /api/cafe/orders/nothing', undefined, 404, 'nothing not found'],
    ];
    for (const [route, body, status, message] of cases) {
      expect(await ask(route, body)).toMatchObject({
        status,
        body: { message: expect.stringContaining(message) },
      });
    }
    // The same empty body was refused for its request id above; now the pack check answers first,
    // before the body is read.
    shop.db.run('UPDATE cafe_setting SET enabled = 0');
    expect((await ask('POST /api/cafe/orders', {})).body.error).toBe('cafe_pack_disabled');
  });
});
