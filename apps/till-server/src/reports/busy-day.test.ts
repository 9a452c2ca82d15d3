import { sumOfStored } from '@kavru/checkout-engine/amounts';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import { newId } from '@kavru/domain/ids-and-hashes';
import { of } from '@kavru/tests/support/catalogue';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { cash } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { beforeAll, describe, expect, test } from 'vitest';
import { ROUTE_MODULES } from '../route-modules.ts';
import type { TillApi } from '../till-api.ts';

type Answer<Key extends keyof TillApi> = TillApi[Key]['answer'];

const sum = <Field extends string>(rows: readonly Record<Field, string | null>[] = [], field: Field) =>
  sumOfStored(rows, field, 2).toString();
const plus = (...amounts: string[]) =>
  sum(
    amounts.map((amount) => ({ amount })),
    'amount',
  );
const off = (value: string) => ({ kind: 'percent', value, reason: 'Habitué' }) as const;

const shop = openRestaurant();
const { engine, owner, item, check, current } = shop;
const till = await openTill(shop, ROUTE_MODULES);

async function call<Result>(route: string, body?: object): Promise<Result> {
  const answer = await till.call(owner, route, body);
  expect(answer.status, `${route} ${JSON.stringify(answer.body)}`).toBe(200);
  return answer.body;
}
const post = <Result>(path: string, body: object) =>
  call<Result>(`POST ${path}`, { requestId: newId(), ...body });
const sell = async (body: object) =>
  (await post<{ sale: Sale }>('/api/checkout', { checkoutId: newId(), tenders: [cash('1000')], ...body }))
    .sale;
const send = async (body: object) =>
  (await post<Answer<'POST /api/cafe/orders'>>('/api/cafe/orders', { mode: 'sur_place', ...body })).order
    .orderId;
const change = (orderId: string, action: string, body: object) =>
  post(`/api/cafe/orders/${orderId}/${action}`, { baseRevision: check(orderId).currentRevision, ...body });
const pay = (cafeOrderId: string, more: object = {}) =>
  sell({ lines: [], cafeOrderId, cafeOrderRevision: check(cafeOrderId).currentRevision, ...more });
const takeBack = (sale: Sale, quantity: string) =>
  post('/api/returns', {
    returnId: newId(),
    originalSaleId: sale.saleId,
    reason: 'Abîmé',
    lines: [{ originalLineId: sale.lines[0]!.lineId, quantity }],
  });

/** A coffee is 18 g of beans at 120 a kilo. */
function giveCoffeeARecipe(): void {
  const opening = { quantity: '1', unitCost: '120' };
  engine.createIngredient({ ...owner, requestId: 'beans', nameFr: 'Grains', unit: 'kg', opening });
  const lines = [{ recipeLineId: newId(), ingredientId: 'beans', quantity: '0.018' }];
  engine.saveRecipe({
    ...owner,
    requestId: newId(),
    productId: 'coffee',
    baseVersion: 0,
    lines,
    effects: [],
  });
}

async function workTheCounter(): Promise<void> {
  await takeBack(await sell({ lines: [of('fish', '7', { discount: off('15') }), of('cake', '1')] }), '2');
  const takeAway = await sell({
    lines: [of('coffee', '3'), of('fish', '1')],
    basketDiscount: off('7'),
    cafeOrder: { mode: 'emporter', requestId: newId() },
  });
  const orderId = takeAway.cafeOrderId!;
  await change(orderId, 'refund', {
    lines: [item(orderId, 'coffee', '1')],
    reason: 'Froid',
    reasonCode: 'defective',
  });
  await change(await send({ mode: 'livraison', lines: [of('salad', '2')] }), 'cancel', { reason: 'Parti' });
}

async function serveTables(): Promise<void> {
  const lines = [of('coffee', '4'), of('tajine', '4'), of('fish', '3'), of('cake', '3')];
  const first = await send({ lines, restaurant: { tableId: shop.t1, covers: 4 } });
  await post(`/api/restaurant/checks/${first}/fire`, {});
  await post(`/api/restaurant/checks/${first}/comp`, { ...item(first, 'cake', '1'), reason: 'Anniversaire' });
  const items = [item(first, 'tajine', '2'), item(first, 'fish', '1')];
  const split = await post<Answer<'POST /api/restaurant/checks/:orderId/split'>>(
    `/api/restaurant/checks/${first}/split`,
    { items, covers: 1 },
  );
  const second = split.to.order.orderId;
  await change(second, 'revise', {
    mode: 'sur_place',
    lines: current(second).lines.map(({ input }) => ({ ...input, quantity: '1' })),
    voidReason: { code: 'refuse' },
  });
  await pay(second, { tip: { amount: '5', method: 'cash' } });
  await pay(first, { basketDiscount: off('10') });
  await change(first, 'refund', { lines: [item(first, 'fish', '1')], reason: 'Arête' });
  await send({ lines: [of('salad', '1')], restaurant: { tableId: shop.t2, covers: 2 } });
}

describe('after a day with discounts, returns, an offered dish and a split bill', () => {
  let day: Answer<'GET /api/reports/daily'>;
  let cafe: Answer<'GET /api/reports/cafe'>;
  let tables: Answer<'GET /api/reports/restaurant'>;
  beforeAll(async () => {
    // Without tickets the cook knows of an order at once. What never reached the kitchen is no loss.
    shop.routeKitchen('none');
    giveCoffeeARecipe();
    await workTheCounter();
    await serveTables();
    await post('/api/cafe/products/cake/sold-out', { soldOut: true });
    day = await call('GET /api/reports/daily');
    cafe = await call('GET /api/reports/cafe');
    tables = await call('GET /api/reports/restaurant');
  });

  test("every table of the café's report adds up to the day's report", () => {
    expect(day).toMatchObject({ saleCount: 4, returnCount: 3 });
    expect(cafe.summary).toMatchObject({
      saleCount: 4,
      salesTotal: day.total,
      salesSubtotal: day.subtotal,
      salesTax: day.taxTotal,
      refundCount: 3,
      refundTotal: day.refundTotal,
      orders: 3,
      tips: { total: day.tips!.total },
    });
    for (const rows of [cafe.products, cafe.stations, cafe.modes]) {
      expect([sum(rows, 'salesTotal'), sum(rows, 'refundTotal')]).toEqual([day.total, day.refundTotal]);
    }
    for (const rows of [cafe.hours, cafe.heatmap!.cells]) expect(sum(rows, 'salesTotal')).toBe(day.total);
    expect(plus(cafe.summary!.netSubtotal, cafe.summary!.netTax)).toBe(cafe.summary!.net);
    expect(Object.values({ ...cafe.skipped, ...tables.skipped }).filter(Boolean)).toEqual([]);
  });

  test('all reports of margins start from the same revenue', async () => {
    const { totals, byProduct } = await call<{
      totals: { revenue: string };
      byProduct: { productId: string; revenue: string; cost: string }[];
    }>('GET /api/margin-reports/margin');
    expect([cafe.margins!.netSubtotal, totals.revenue]).toEqual([
      cafe.summary!.netSubtotal,
      cafe.summary!.netSubtotal,
    ]);
    const { revenue, cost } = byProduct.find(({ productId }) => productId === 'coffee')!;
    expect(cafe.margins!.products).toMatchObject([{ quantity: '6.000', netRevenue: revenue, cost }]);
    expect(cost).toBe('12.96');
  });

  test("the restaurant's takings are the café's at tables", () => {
    const { salesTotal, refundTotal, net } = cafe.modes!.find(({ mode }) => mode === 'sur_place')!;
    // 48 + 171 + 6.66 + 60, less a tenth, and 85.50 + 3.33.
    expect(salesTotal).toBe('345.92');
    const figures = { checks: 2, covers: 4, salesTotal, refundTotal, net, tips: day.tips!.total };
    expect(tables.summary).toMatchObject({ ...figures, seatings: 1, comps: 1, compTotal: '30.00' });
    expect(tables.waiters).toMatchObject([figures]);
    expect(tables.days).toMatchObject([{ net, tablesUsed: 1, turnover: '0.50' }]);
    expect(tables.openChecks).toMatchObject([{ tableLabel: 'T2', total: '35.00', minutes: 0 }]);
  });

  test('what was offered stands among the discounts', async () => {
    const { byReason } = await call<Answer<'GET /api/margin-reports/discounts'>>(
      'GET /api/margin-reports/discounts',
    );
    expect(byReason.find(({ reason }) => reason.startsWith('Offert'))?.amount).toBe(tables.summary.compTotal);
  });

  test('a dish that is refused after the split is a void, and a loss at its price', () => {
    expect(tables.voids).toMatchObject([{ productId: 'tajine', quantity: '1', reason: 'Plat refusé' }]);
    expect(cafe.losses!.afterSendByProduct).toMatchObject([
      { productId: 'tajine', quantity: '1.000', estimatedValue: '85.50' },
      { productId: 'salad', quantity: '2.000', estimatedValue: '70.00' },
    ]);
    const ofOrders = cafe.modes!.filter(({ mode }) => mode !== 'sans_commande');
    expect(cafe.losses!.refunds).toMatchObject({ count: 2, total: sum(ofOrders, 'refundTotal') });
  });

  test.each([
    ['cafe-summary', 17, 2, 'pourboires_hors_ca;5.00'],
    ['cafe-products', 4, 9, 'tajine;tajine;;3.000;0.000;'],
    ['cafe-options', 0, 9, 'groupe;option;'],
    ['cafe-formules', 0, 6, 'formule_id;'],
    ['cafe-stations', 2, 5, 'sans_commande;8.000;'],
    ['cafe-modes', 3, 6, 'sur_place;2;345.92;'],
    ['cafe-hours', 24, 3, '\n23h;'],
    ['cafe-kitchen', 1, 26, 'envoi_recu_mediane_s'],
    ['cafe-losses', 4, 9, ';annule;salad;2.000;70.00;Parti;'],
    ['cafe-refunds', 2, 3, 'defective;1;11.16'],
    ['cafe-soldout', 1, 6, ';cake;cake;1;0;'],
    ['cafe-heatmap', 168, 5, '\n7;23h;'],
    ['cafe-margins', 4, 8, 'cout_inconnu;;0;0.00;;;;'],
    ['restaurant-summary', 17, 2, 'additions_ouvertes;1'],
    ['restaurant-waiters', 1, 11, ';Test owner;2;4;345.92;'],
    ['restaurant-days', 1, 9, ';2;1;4;'],
    ['restaurant-voids', 1, 10, ';T1;tajine;tajine;1;refuse;Plat refusé;Test owner;'],
    ['restaurant-comps', 1, 10, ';T1;cake;cake;1;30.00;Anniversaire;Test owner;'],
    ['restaurant-open', 1, 7, ';T2;Test owner;2;35.00;'],
  ])('the file %s has %i rows of %i cells', async (kind, rows, cells, text) => {
    const { body, headers } = await till.call(owner, `GET /api/reports/${kind.split('-')[0]}/${kind}.csv`);
    const lines: string[] = body.split('\r\n').slice(0, -1);
    expect(lines.map((line) => line.split(';').length)).toEqual(Array(rows + 1).fill(cells));
    expect(body).toContain(text);
    expect(headers['content-disposition']).toContain(
      `kavru-${kind}-${day.businessDate}_${day.businessDate}.csv`,
    );
  });
});
