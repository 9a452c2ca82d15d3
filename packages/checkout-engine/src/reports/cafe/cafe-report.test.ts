import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { addTax, of } from '@kavru/tests/support/catalogue';
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { openRecipeCafe } from '@kavru/tests/support/recipe-cafe';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { cash } from '@kavru/tests/support/selling-shop';
import type { TestShop } from '@kavru/tests/support/shop';
import { describe, expect, test } from 'vitest';
import { atOnce } from '../../slices.ts';
import { restaurantReport } from '../restaurant/restaurant-report.ts';
import { type CafeReportRequest, cafeReport } from './cafe-report.ts';

const DAY = { from: '2026-01-15', to: '2026-01-15' };
const reportOf = ({ engine, tenantId }: TestShop, more: Partial<CafeReportRequest> = {}) =>
  engine.cafeReport({ tenantId, ...DAY, ...more });

test.each([
  [{ from: '2025-01-14' }, 'exceeds 366 days'],
  [{ sections: ['tips'] }, 'unknown café report section "tips"'],
  [{ compare: 'year' }, 'unknown café report comparison "year"'],
])('%j is refused', async (request, message) => {
  await expect(reportOf(openCafeShop(), request as object)).rejects.toThrow(message);
});

test('only the sections that were asked for are there', async () => {
  const report = await reportOf(openCafeShop(), { sections: ['margins'], compare: 'previous' });
  expect(Object.keys(report)).toEqual(['from', 'to', 'timeZone', 'thresholds', 'margins', 'skipped']);
});

describe('sales', () => {
  function sellBreakfasts(currency?: string) {
    const shop = openBreakfastCafe(currency);
    const { inSlot, option } = shop;
    const sale = shop.sell(
      [
        inSlot(0, 'juice', '2'),
        inSlot(1, 'cake', '2'),
        of('coffee', '2', { modifiers: [option('Grand'), option('Dose', 3)] }),
        of('coffee', '1', { modifiers: [option('Grand')], unitPriceOverride: '5', overrideReason: 'Ami' }),
        of('beans', '0.5'),
      ],
      [cash('1000')],
      { cafeOrder: { mode: 'emporter', requestId: 'breakfast' } },
    );
    return { ...shop, sale };
  }

  test('a formule and what is weighed are one item each, and a forced price has no supplement', async () => {
    const report = await reportOf(sellBreakfasts());
    expect(report.summary).toMatchObject({ orders: 1, averageTicket: '146.00', itemsPerOrder: '6.00' });
    expect(report.formules).toMatchObject([{ nameFr: 'Matin', units: '2.000', salesTotal: '56.00' }]);
    expect(report.options).toMatchObject([
      { nameFr: 'Dose', timesChosen: '6.000', supplementsGross: '12.00' },
      { nameFr: 'Grand', timesChosen: '3.000', timesChosenOverridden: '1.000', supplementsGross: '8.00' },
    ]);
  });

  test('francs are shown with two decimals', async () => {
    expect((await reportOf(sellBreakfasts('XOF'))).summary!.salesTotal).toBe('146.00');
  });

  test('a damaged line is counted, and its money stays in the report', async () => {
    const shop = sellBreakfasts();
    shop.db.run(`UPDATE sale_line SET modifiers_json = '[{}]' WHERE product_id = 'coffee'`);
    shop.db.run(`UPDATE sale_line SET combo_json = '[', cafe_line_id = NULL WHERE product_id = 'cake'`);
    const report = await reportOf(shop);
    expect(report.skipped).toMatchObject({ malformedModifiers: 2, malformedCombos: 1, unattributedLines: 1 });
    expect(report.products!.find(({ productId }) => productId === 'coffee')!.salesTotal).toBe('45.00');
    expect(report.stations!.map(({ station }) => station)).toEqual(['cuisine', 'non_attribue']);
  });

  test('an order counts once a day, at the hour of the clock and on the weekday of the business date', async () => {
    const shop = openCafeShop();
    shop.add(shop.payNow([of('coffee', '1'), of('water', '1')]).cafeOrderId!, [of('tajine', '1')]);
    shop.db.run(`UPDATE sale SET posted_at = '2026-01-15T23:30:00.000Z', utc_offset_minutes = 60`);
    const { summary, heatmap, stations } = await reportOf(shop);
    expect(summary).toMatchObject({ saleCount: 2, orders: 1, averageTicket: '77.00' });
    expect(heatmap!.cells.filter((cell) => cell.saleCount > 0)).toMatchObject([{ weekday: 4, hour: 0 }]);
    expect(stations!.map(({ station }) => station)).toEqual(['cuisine', 'bar', 'hors_cuisine']);
  });

  test("the return of another till's earlier sale counts on its own day, at its station", async () => {
    const shop = openCafeShop();
    shop.refund(shop.payNow([of('coffee', '1')], { businessDate: '2026-01-14' }).cafeOrderId!);
    shop.db.run(`UPDATE sale SET tenant_id = tenant_id || '#ref'`);
    const { summary, stations } = await reportOf(shop);
    expect(summary).toMatchObject({ saleCount: 0, net: '-12.00', netTax: '-2.00', averageTicket: null });
    expect(stations).toMatchObject([{ station: 'bar', net: '-12.00' }]);
  });
});

describe('losses', () => {
  function sendThreeCoffees() {
    const shop = openCafeShop();
    const { orderId } = shop.send([of('coffee', '3')]).order;
    shop.printTickets(orderId);
    const change = (more: object) => shop.revise(orderId, [{ ...shop.linesOf(orderId)[0]!, ...more }]);
    return { ...shop, orderId, change };
  }
  type Order = ReturnType<typeof sendThreeCoffees>;

  test.each<[string, string | null, (order: Order) => unknown]>([
    ['retire', '12.00', ({ change }) => change({ quantity: '2' })],
    ['remplace', null, ({ change }) => change({ kitchenNote: 'Sans sucre' })],
    ['annule', '36.00', ({ cancel, orderId }) => cancel(orderId)],
    ['rembourse', null, ({ pay, refund, orderId }) => refund(pay(orderId).cafeOrderId!)],
    [
      'deplace',
      null,
      ({ db, change }) => {
        db.run(`UPDATE cafe_product SET station = 'cuisine'`);
        change({ kitchenNote: 'Chaud' });
      },
    ],
  ])('%s is valued %s', async (kind, estimatedValue, act) => {
    const order = sendThreeCoffees();
    act(order);
    expect((await reportOf(order)).losses!.afterSend).toMatchObject([
      { kind, estimatedValue, station: 'bar' },
    ]);
  });

  test('is valued with its tax, also where that comes on top of the price', async () => {
    const shop = openCafeShop();
    addTax(shop, 'on top', '20', false);
    shop.db.run("UPDATE product SET tax_category_id = 'on top'");
    const { orderId } = shop.send([of('coffee', '1')]).order;
    shop.printTickets(orderId);
    shop.cancel(orderId);
    expect((await reportOf(shop)).losses!.afterSend).toMatchObject([
      { kind: 'annule', estimatedValue: '14.40' },
    ]);
  });

  test('a removal without any price is worth nothing, and counted', async () => {
    const order = sendThreeCoffees();
    order.cancel(order.orderId);
    order.db.run(`UPDATE cafe_order_revision SET lines_json = 'x'`);
    const { losses, skipped } = await reportOf(order);
    expect([losses!.afterSend[0]!.estimatedValue, skipped.malformedTickets]).toEqual(['0.00', 1]);
  });

  test('the report keeps the latest 500, the list all', async () => {
    const order = sendThreeCoffees();
    order.cancel(order.orderId);
    const line = { cafeLineId: 'gone', productId: 'tea', nameFr: 'Thé' };
    const diff = Array.from({ length: 600 }, (_, index) => ({ sign: '-', quantity: `${index + 1}`, line }));
    order.db.run(
      `UPDATE kitchen_ticket SET lines_json = ? WHERE kind = 'cancelled'`,
      JSON.stringify({ diff }),
    );
    const { losses } = await reportOf(order);
    expect(losses).toMatchObject({ afterSendTotal: 600, afterSendTruncated: true });
    expect([losses!.afterSend.length, losses!.afterSend[0]!.quantity]).toEqual([500, '101.000']);
    expect(await order.engine.cafeLossEvents({ tenantId: order.tenantId, ...DAY })).toHaveLength(600);
  });

  test("another till's order is neither a card nor a loss here", async () => {
    const order = sendThreeCoffees();
    order.cancel(order.orderId);
    expect((await reportOf(order)).kitchen).toMatchObject([{ station: 'bar', cards: 1, cancelled: 1 }]);
    order.db.run(`UPDATE cafe_order SET replica_of = 'other'`);
    expect(await reportOf(order)).toMatchObject({ kitchen: [], losses: { afterSendTotal: 0 } });
  });

  test('a sold-out mark counts for the business date that it names', async () => {
    const shop = openCafeShop();
    const marks = [
      ['2026-01-15T23:10:00.000Z', '2026-01-15', true],
      ['2026-01-15T23:20:00.000Z', '2026-01-15', false],
      ['2026-01-15T23:30:00.000Z', '2026-01-15', true],
      ['2026-01-15T10:00:00.000Z', '2026-01-14', true],
    ] as const;
    for (const [occurred_at, businessDate, soldOut] of marks) {
      const event = { action: 'cafe.product_sold_out', subject_id: 'tea', occurred_at };
      const detail = JSON.stringify({ businessDate, soldOut });
      insertRow(shop.db, 'audit_event', { tenant_id: shop.tenantId, ...event, detail });
    }
    expect((await reportOf(shop)).losses!.soldOut).toMatchObject([
      { nameFr: 'tea', markedSoldOut: 2, restored: 1, firstSoldOutLocal: '00:10' },
    ]);
  });
});

test('margins take the cost of the day of sale, and set apart what has none', async () => {
  const shop = openRecipeCafe();
  shop.saveRecipe('tea', { syrup: '0.01' });
  const sale = shop.sell([of('coffee', '3'), of('tea', '2'), of('water', '1')], [cash('100')]);
  shop.takeBack(sale, [
    [0, '1'],
    [1, '1'],
    [2, '1'],
  ]);
  shop.saveRecipe('coffee', { beans: '0.05' });
  expect((await reportOf(shop)).margins).toMatchObject({
    products: [
      {
        quantity: '2.000',
        netRevenue: '20.00',
        cost: '7.52',
        marginPercent: '62.4',
        theoreticalMargin: '4.00',
      },
    ],
    noRecipe: { lines: 2, netRevenue: '0.00' },
    unknownCost: { lines: 2 },
  });
});

test('a report reads its period, never the history of the shop', () => {
  const shop = openRestaurant();
  const first = shop.seat([of('coffee', '3'), of('cake', '1')]);
  shop.engine.compCheckLine({ ...shop.on(first), ...shop.item(first, 'cake'), reason: 'Fête' });
  const second = shop.splitOff(first, 'coffee', '1');
  shop.revise(second, [of('cake', '1')], { voidReason: { code: 'erreur' } });
  for (const orderId of [first, second]) shop.pay(orderId);
  const period = { tenantId: shop.tenantId, from: '2026-01-15', to: '2026-01-15' };
  shop.db.run('UPDATE cafe_order SET business_date = ?', period.from);

  const plans = queryPlansOf(shop.engine, (db) => {
    atOnce(cafeReport(db, { ...period, compare: 'previous' }));
    atOnce(restaurantReport(db, period));
  });
  const growing =
    /^(SCAN|SEARCH) (s|l|r|o|t|a|back|sold|sale\w*|return|audit_event|cafe_order\w*|kitchen_ticket) /;
  const narrow =
    /business_date[=>]|occurred_at>|(sale|line|order|return|ticket|subject|product|group)_id=|rowid=|status=/;
  const reads = [...new Set(plans.map((step) => `${step} `))].filter((step) => growing.test(step));
  expect(reads.length).toBeGreaterThan(10);
  expect(reads.filter((step) => !narrow.test(step))).toEqual([]);
});

test('a day too busy for one slice is counted whole, and the same when it is compared with', async () => {
  const { db, engine, tenantId } = openRestaurant();
  for (let n = 0; n < 205; n += 1) {
    const sale = {
      sale_id: `sale ${n}`,
      checkout_id: `sale ${n}`,
      cafe_order_id: `order ${n}`,
      total: '24.00',
    };
    const day = { tenant_id: tenantId, business_date: '2026-01-15', posted_at: '2026-01-15T10:00:00Z' };
    insertRow(db, 'sale', { ...sale, ...day, subtotal: '20.00' });
    const line = { product_id: 'coffee', quantity: '2.000', line_subtotal: '20.00', line_total: '24.00' };
    insertRow(db, 'sale_line', { sale_id: sale.sale_id, ...line });
  }
  const reportOf = (day: string) => engine.cafeReport({ tenantId, from: day, to: day, compare: 'previous' });
  const { summary, products, margins } = await reportOf('2026-01-15');
  expect(summary).toMatchObject({ saleCount: 205, salesTotal: '4920.00', itemsPerOrder: '2.00' });
  expect(products).toMatchObject([{ quantity: '410.000', salesTotal: '4920.00' }]);
  expect(margins!.noRecipe).toEqual({ lines: 205, netRevenue: '4100.00' });
  expect((await reportOf('2026-01-22')).previous!.summary).toEqual(summary);
});
