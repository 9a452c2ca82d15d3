/*
 * Runs the restaurant report through the engine of a test shop and compares only the figures that
 * each case is about. The tests seat guests, then split, pay, refund or offer, and ask for the
 * report over one or two days in January 2026. Where a case needs a certain time, day or audit
 * detail, it writes to the tables directly after the engine has done its part.
 */
import { addTax, of } from '@kavru/tests/support/catalogue';
import { openRestaurant, type RestaurantShop } from '@kavru/tests/support/restaurant-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, test } from 'vitest';

const reportOf = ({ engine, tenantId }: RestaurantShop, from = '2026-01-15') =>
  engine.restaurantReport({ tenantId, from, to: '2026-01-16' });

// Four coffees at 12.00 become checks of 2, 1 and 1. The first and the third are paid: 3 coffees
// make 36.00, or 18.00 for each of 2 checks. The one between stays open at 12.00, yet it still
// links the third to the first.
test('guests who split their bill twice sat down once, also when the check between was not paid', async () => {
  const shop = openRestaurant();
  const first = shop.seat([of('coffee', '4')]);
  const third = shop.splitOff(shop.splitOff(first, 'coffee', '2'), 'coffee', '1');
  for (const orderId of [third, first]) shop.pay(orderId);
  const { summary, openChecks } = await reportOf(shop);
  expect(summary).toMatchObject({ checks: 2, seatings: 1, net: '36.00', averagePerCheck: '18.00' });
  expect(openChecks).toMatchObject([{ total: '12.00' }]);
});

// Both sales are posted at 12:00:00.900. From 11:00 that is 3600.9 seconds, cut to 3600. The table
// seated at 13:00 gives a negative stay, which counts as an anomaly and stays out of the average.
// Its seating still counts, so 2 seatings at 2 tables turn over 1.00.
test('a stay is timed from seating to payment, unless the clock went back', async () => {
  const shop = openRestaurant();
  for (const [tableId, seatedAt] of [
    [shop.t1, '11:00'],
    [shop.t2, '13:00'],
  ] as const) {
    const orderId = shop.seat([of('coffee', '1')], { tableId });
    shop.pay(orderId);
    shop.db.run(
      'UPDATE cafe_order SET seated_at = ? WHERE order_id = ?',
      `2026-01-15T${seatedAt}:00Z`,
      orderId,
    );
  }
  shop.db.run(`UPDATE sale SET posted_at = '2026-01-15T12:00:00.900Z'`);
  expect(await reportOf(shop)).toMatchObject({
    days: [{ averageDurationSeconds: 3600, turnover: '1.00', averagePerCover: '6.00' }],
    skipped: { clockAnomalies: 1 },
  });
});

// The report starts on the day of the refund, so the sale itself is outside it. With no covers
// that day there is no average, although the net is -1200.00.
test('a day with only a refund is listed, with its waiter, and francs have two decimals', async () => {
  const shop = openRestaurant('XOF');
  const orderId = shop.seat([of('coffee', '1')], { staff: shop.cashier });
  shop.pay(orderId);
  const baseRevision = shop.check(orderId).currentRevision;
  shop.engine.refundCafeOrder({
    ...shop.on(orderId),
    baseRevision,
    lines: 'all',
    reason: 'Froid',
    businessDate: '2026-01-16',
  });
  shop.seat([of('cake', '1')]);
  expect(await reportOf(shop, '2026-01-16')).toMatchObject({
    days: [{ checks: 0, net: '-1200.00', averagePerCover: null }],
    waiters: [{ staffId: shop.cashier.staffId, refundTotal: '1200.00', tips: '0.00' }],
    openChecks: [{ total: '3000.00' }],
  });
});

const line = (from: unknown, to?: unknown) => ({ productId: 'cake', from, to });

// From 2 to 0.5 takes off 1.5, and without a `to` the whole quantity went. In the third case each
// line fails by itself: nothing was taken off, too many decimals, no line at all. A detail without
// lines counts once.
test.each([
  [
    { lines: [line('2', '0.5')], reason: { code: 'autre', text: 'Tombé' } },
    [{ quantity: '1.5', reason: 'Autre : Tombé' }],
    0,
  ],
  [
    { lines: [line(2)], reason: { code: 'x', text: 'Ancien' } },
    [{ quantity: '2', reason: 'Ancien', reasonCode: null }],
    0,
  ],
  [{ lines: [line('1', '1'), line(1.2345), null] }, [], 3],
  [{}, [], 1],
])('the void %j', async (detail, voids, malformedAudits) => {
  const shop = openRestaurant();
  const orderId = shop.seat([of('coffee', '1')]);
  // Voids are looked up by the business day of their order, so it has to lie within the report.
  shop.db.run(`UPDATE cafe_order SET business_date = '2026-01-15'`);
  const event = { tenant_id: shop.tenantId, action: 'restaurant.line_voided', subject_id: orderId };
  insertRow(shop.db, 'audit_event', { ...event, detail: JSON.stringify(detail) });
  expect(await reportOf(shop)).toMatchObject({ voids, skipped: { malformedAudits } });
});

test.each([
  [undefined, '20', '36.00'],
  // Francs have no decimals, and the tax of a sale is rounded to them.
  ['XOF', '0.05', '3002.00'],
])(
  'what was on the house is worth what guests pay for it, tax on top (%s)',
  async (currency, rate, value) => {
    const shop = openRestaurant(currency);
    addTax(shop, 'on top', rate, false);
    shop.db.run("UPDATE product SET tax_category_id = 'on top' WHERE product_id = 'cake'");
    const orderId = shop.seat([of('coffee', '1'), of('cake', '1')]);
    shop.engine.compCheckLine({ ...shop.on(orderId), ...shop.item(orderId, 'cake'), reason: 'Fête' });
    shop.pay(orderId);
    expect(await reportOf(shop)).toMatchObject({
      summary: { compTotal: value },
      comps: [{ originalAmount: value }],
    });
  },
);
