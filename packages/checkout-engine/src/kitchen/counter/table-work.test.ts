import { of } from '@kavru/tests/support/catalogue';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { expect, it } from 'vitest';

function openOnPaper() {
  const shop = openRestaurant();
  const { engine, db, tenantId, on, current } = shop;
  return {
    ...shop,
    left: () =>
      engine
        .kitchenTotals(tenantId)
        .stations.flatMap(({ items }) => items.map(({ quantity, productId }) => `${quantity} ${productId}`)),
    ready(orderId: string) {
      db.run("UPDATE kitchen_ticket SET delivery = 'sent'");
      const { revision } = current(orderId);
      engine.tillMarkStationReady({ ...on(orderId), station: 'cuisine', revision });
    },
  };
}

it('makes and calls what a table of last evening orders or claims after midnight', () => {
  const { engine, db, tenantId, on, seat, orderMore, left, ready } = openOnPaper();
  const orderId = seat([of('salad', '1'), of('cake', '1')]);
  const fiveHoursAgo = new Date(Date.now() - 5 * 3_600_000).toISOString();
  db.run("UPDATE cafe_order SET business_date = '2026-01-01', created_at = ?", fiveHoursAgo);
  db.run('UPDATE kitchen_ticket SET created_at = ?', fiveHoursAgo);
  db.run('UPDATE restaurant_course_fire SET fired_at = ?', fiveHoursAgo);
  expect(left()).toEqual([]);
  engine.fireCourse(on(orderId));
  expect(left()).toEqual(['1 cake', '1 salad']);

  ready(orderId);
  orderMore(orderId, of('tajine', '1'));
  expect(left()).toEqual(['1 tajine']);
  ready(orderId);
  expect(engine.kitchenReadyOrders(tenantId)).toMatchObject([{ orderId }]);
});

it('does not make a served dish again because a part of it was offered', () => {
  const { engine, on, item, seat, orderMore, left, ready } = openOnPaper();
  const orderId = seat([of('coffee', '3')]);
  ready(orderId);
  engine.compCheckLine({ ...on(orderId), ...item(orderId, 'coffee', '1'), reason: 'fidèle' });
  orderMore(orderId, of('salad', '1'));
  expect(left()).toEqual(['1 salad']);
});
