/*
 * Runs the cloud facts against a test café: orders, sales and returns leave marks, a drain turns
 * them into outbox events, and the tests compare counts, backlog and payloads.
 */
import { of } from '@kavru/tests/support/catalogue';
import { openRecipeCafe } from '@kavru/tests/support/recipe-cafe';
import { cash } from '@kavru/tests/support/selling-shop';
import { expect, test } from 'vitest';

function openCafe() {
  const shop = openRecipeCafe();
  const { engine, tenantId, device } = shop;
  return {
    ...shop,
    drain: (max?: number) => engine.enqueueCafeCloudFacts(tenantId, device.deviceId, max),
    backlog: () => engine.cafeCloudFactsStatus(tenantId).backlog,
    // Nothing here empties the outbox, so the list grows with each drain and shows earlier events
    // too.
    facts: (eventType: string) =>
      engine.listPendingOutbox().flatMap((event) => (event.eventType === eventType ? [event.payload] : [])),
  };
}

test('a ticket is told once in its latest state, and again when it changes', () => {
  const cafe = openCafe();
  const { orderId } = cafe.send([of('coffee', '1')]).order;
  cafe.db.run(`UPDATE cafe_order SET order_prefix = 'T2'`);
  cafe.printTickets(orderId);
  // The second drain finds no mark left, hence 0.
  expect([cafe.drain(), cafe.drain()]).toEqual([1, 0]);
  // A change to the ticket row alone is enough to mark it again.
  cafe.db.run('UPDATE kitchen_ticket SET recall_count = 1');
  cafe.drain();
  const told = {
    orderId,
    orderRef: 'T2-001',
    businessDate: '2026-01-15',
    delivery: 'sent',
    operation: 'send',
  };
  expect(cafe.facts('cafe_kitchen.ticket')).toMatchObject([
    { kitchenTicket: { ...told, recallCount: 0 } },
    { kitchenTicket: { ...told, recallCount: 1 } },
  ]);
});

test('the oldest marks go first, and that of an order which another till took over is dropped', () => {
  const cafe = openCafe();
  const orders = [1, 2, 3].map(() => cafe.send([of('coffee', '1')]).order.orderId);
  cafe.db.run(`UPDATE cafe_order SET replica_of = 'other' WHERE order_id = ?`, orders[0]!);
  // The drain takes two marks, of the first and second order. The first makes no event, so the
  // count is 1, and the third order's mark remains.
  expect([cafe.drain(2), cafe.backlog()]).toEqual([1, 1]);
  expect(cafe.facts('cafe_kitchen.ticket')).toMatchObject([
    { kitchenTicket: { orderId: orders[1], orderRef: null } },
  ]);
});

test('a cost that is unknown is told as unknown, for sale and return', () => {
  const cafe = openCafe();
  cafe.saveRecipe('tea', { syrup: '0.01' });
  const sale = cafe.sell([of('coffee', '2'), of('tea', '1'), of('water', '1')], [cash('100')]);
  cafe.takeBack(sale, [
    [0, '1'],
    [1, '1'],
  ]);
  // One event for the sale and one for the return. Water has no recipe and so no cost line, tea's
  // cost is unknown, and one coffee of the two returned costs half of 7.52, which is 3.76.
  expect(cafe.drain()).toBe(2);
  const costs = (eventType: string) => {
    const [{ recipeCost }] = cafe.facts(eventType) as [{ recipeCost: { lines: { cost: string | null }[] } }];
    expect(recipeCost).toMatchObject({ saleId: sale.saleId, businessDate: '2026-01-15' });
    return recipeCost.lines.map(({ cost }) => cost).sort();
  };
  expect(costs('cafe_sale.costed')).toEqual(['7.5200000', null]);
  expect(costs('cafe_return.costed')).toEqual(['3.7600000', null]);
});

test('a drain that fails keeps every mark', () => {
  const cafe = openCafe();
  cafe.payNow([of('coffee', '1')]);
  // A quantity that is no number makes the costing throw in mid-drain; both marks must survive and
  // no ticket event may stay behind.
  cafe.db.run(`UPDATE sale_line_ingredient SET quantity = 'x'`);
  expect(() => cafe.drain()).toThrow();
  expect([cafe.backlog(), cafe.facts('cafe_kitchen.ticket')]).toEqual([2, []]);
});
