import { newId } from '@kavru/domain/ids-and-hashes';
import { expect, test } from 'vitest';
import { of } from '../../../../tests/support/catalogue.ts';
import { openRecipeCafe } from '../../../../tests/support/recipe-cafe.ts';
import { cash } from '../../../../tests/support/selling-shop.ts';
import { openTill } from '../../../../tests/support/till.ts';
import { ROUTE_MODULES } from '../route-modules.ts';

async function openCafe() {
  const shop = openRecipeCafe();
  const till = await openTill(shop, ROUTE_MODULES);
  const ask = (route: string, body?: object) =>
    till.call(shop.owner, route, body && { requestId: newId(), ...body });
  const done = async (route: string, body?: object) => {
    const answer = await ask(route, body);
    expect(answer.status, JSON.stringify(answer.body)).toBe(200);
    return answer.body;
  };
  return { shop, till, ask, done };
}

test('the stock of every ingredient is its journal after sales, paid changes, refunds, waste, a production and a count', async () => {
  const { shop, till, done } = await openCafe();
  const mint = await done('POST /api/cafe/ingredients', {
    nameFr: 'mint',
    unit: 'kg',
    opening: { quantity: '0,5', unitCost: 40 },
  });
  await done('POST /api/cafe/recipes/tea', {
    baseVersion: 0,
    lines: [
      { recipeLineId: 'l1', ingredientId: mint.productId, quantity: 0.01 },
      { recipeLineId: 'l2', ingredientId: 'syrup', quantity: '0.03' },
    ],
  });
  await done('POST /api/cafe/counts', { lines: [{ productId: 'milk', counted: '10' }] });

  // A litre and a half of syrup from a kilogram of sugar.
  const formula = {
    baseVersion: 0,
    yieldQuantity: '0.8',
    lines: [{ ingredientId: 'sugar', quantity: '0.5' }],
  };
  await done('POST /api/cafe/preparations/syrup', formula);
  const batch = await done('POST /api/cafe/productions', { productId: 'syrup', batches: 2, produced: '1.5' });
  expect(batch).toMatchObject({ number: 'PR-000001', unitCost: '4.0000', ecart: '0.100' });

  // Three coffees are paid, changed to oat milk, and two of them refunded: one was made, one was not.
  const heading = { mode: 'emporter' };
  const sell = (lines: object[], more = {}) =>
    done('POST /api/checkout', { checkoutId: newId(), lines, tenders: [cash('200')], ...more });
  const { order } = await sell([of('coffee', '3')], { cafeOrder: { ...heading, requestId: newId() } });
  const path = `/api/cafe/orders/${order.orderId}`;
  const [coffee] = shop.linesOf(order.orderId);
  const withOat = { ...coffee, modifiers: [{ optionId: shop.oat }] };
  await done(`POST ${path}/revise`, { ...heading, baseRevision: 1, lines: [withOat], reason: 'Allergie' });
  expect(shop.stock('milk', 'oatMilk')).toEqual(['10.000', '1.400']);
  for (const [index, prepared] of [true, false].entries()) {
    const { cafeLineId } = coffee!;
    await done(`POST ${path}/refund`, {
      baseRevision: 2 + index,
      reason: 'Froid',
      lines: [{ cafeLineId, quantity: '1' }],
      preparedOverride: { [cafeLineId]: prepared },
    });
  }

  // Of four teas one comes back over the counter.
  const { sale } = await sell([of('tea', '4')], { cafeOrder: { ...heading, requestId: newId() } });
  const teaOrder = `/api/cafe/orders/${sale.cafeOrderId}`;
  const teaLine = shop.linesOf(sale.cafeOrderId)[0]!.cafeLineId;
  await done(`POST ${teaOrder}/refund`, {
    baseRevision: 1,
    reason: 'Erreur',
    lines: [{ cafeLineId: teaLine, quantity: '1' }],
    preparedOverride: { [teaLine]: false },
  });

  // A large coffee is made and cancelled, and a litre of milk is dropped.
  const sent = await done('POST /api/cafe/orders', {
    ...heading,
    lines: [of('coffee', '1', { modifiers: [{ optionId: shop.large }] })],
  });
  shop.printTickets(sent.order.orderId);
  await done(`POST /api/cafe/orders/${sent.order.orderId}/cancel`, { baseRevision: 1, reason: 'Parti' });
  await done('POST /api/cafe/waste', { code: 'casse', lines: [{ productId: 'milk', quantity: 1 }] });
  expect(await done('GET /api/cafe/waste')).toMatchObject([
    { code: 'casse', value: '8.00' },
    { code: 'annule_cuisine', value: '4.56', orderNumber: sent.order.orderNumber },
    { code: 'retour', value: '6.16', orderNumber: order.orderNumber },
  ]);

  const count = await done('POST /api/cafe/counts', { lines: [{ productId: 'milk', counted: '8.5' }] });
  expect(count.lines).toMatchObject([{ expected: '8.700', delta: '-0.200', initial: false }]);

  const ingredients: { productId: string; nameFr: string; onHand: string }[] =
    await done('GET /api/cafe/ingredients');
  expect(Object.fromEntries(ingredients.map(({ nameFr, onHand }) => [nameFr, onHand]))).toEqual({
    beans: '0.946',
    milk: '8.500',
    mint: '0.470',
    oatMilk: '1.600',
    sugar: '4.000',
    syrup: '1.410',
  });
  const milli = (quantity: string) => BigInt(quantity.replace('.', ''));
  for (const { productId, onHand } of ingredients) {
    const journal = shop.engine.listStockMovements(shop.tenantId, shop.outletId, productId);
    expect(journal.reduce((sum, movement) => sum + milli(movement.quantityDelta), 0n)).toBe(milli(onHand));
  }
  expect(shop.stock('coffee', 'tea')).toEqual(['0.000', '0.000']);
  expect(shop.engine.verifyStockProjection(shop.tenantId).ok).toBe(true);
  expect((await done('GET /api/cafe/variance')).rows).toContainEqual(
    expect.objectContaining({ productId: 'milk', opening: '10.000', waste: '1.300', varianceValue: '-1.60' }),
  );
  expect(till.errors).toEqual([]);
});

test('the menu tells what has run out until a cashier marks it', async () => {
  const { shop, till, done } = await openCafe();
  await done('POST /api/cafe/waste', { code: 'perime', lines: [{ productId: 'oatMilk', quantity: '2' }] });
  const menu = await done('GET /api/cafe/menu');
  expect(menu.ingredientIds).toContain('milk');
  expect(menu.dishIds).toEqual(['coffee']);
  expect(menu.depletion).toMatchObject([
    { ingredientId: 'oatMilk', products: [], options: [{ optionId: shop.oat }] },
  ]);

  const marked = await till.call(shop.cashier, `POST /api/cafe/options/${shop.oat}/sold-out`, {
    soldOut: true,
  });
  expect(marked.body).toEqual({ ok: true });
  expect(await done('GET /api/cafe/menu')).toMatchObject({
    depletion: [],
    groups: [{ options: [{ soldOut: false }, { soldOut: false }, { soldOut: true }] }],
  });
});

test('a refusal names the field by its path, and the pack comes before all', async () => {
  const { shop, ask } = await openCafe();
  const line = { productId: 'milk', quantity: '1' };
  const pack = { packId: 'k', labelFr: 'Sac', factor: 1 };
  const cases: [route: string, body: object | undefined, status: number, answer: object][] = [
    ['POST waste', { code: 'casse', lines: [line, []] }, 400, { message: 'lines[1] must be an object' }],
    ['POST waste', { code: 'casse', lines: [line, { ...line, quantity: '0' }] }, 400, { lineIndex: 1 }],
    ['POST waste', { requestId: ' ' }, 400, { error: 'bad_field', message: 'requestId is required' }],
    [
      'POST ingredients/milk/packs',
      { packs: [{ ...pack, active: null }] },
      400,
      { message: 'packs[0].active must be true or false' },
    ],
    ['POST ingredients/milk', { ingredient: false }, 409, { products: ['coffee'], options: [shop.oat] }],
    ['POST recipes/coffee', { baseVersion: 1, remove: false }, 400, { message: 'remove must be true' }],
    ['POST recipes/coffee', { baseVersion: 0, remove: true }, 409, { currentVersion: 1 }],
    [
      'POST recipes/tea',
      { baseVersion: 0, lines: [] },
      400,
      { error: 'recipe_ingredient_invalid', detail: { reason: 'line_count' } },
    ],
    ['POST preparations/syrup', { baseVersion: 0, remove: true }, 422, { reason: 'no_formula' }],
    ['POST options/nothing/sold-out', { soldOut: true }, 404, { error: 'cafe_option_not_found' }],
    ['GET recipes/nothing', undefined, 404, { error: 'product_not_found' }],
    ['GET counts?limit=2.5', undefined, 400, { message: 'limit must be a whole number from 1 to 200' }],
    ['GET variance?from=2026-01-01', undefined, 400, { message: 'from and to go together' }],
    ['GET variance?countId=c', undefined, 400, { message: 'unknown count c' }],
    ['GET productions?from=2025-01-01&to=2026-01-02', undefined, 400, { error: 'period_invalid' }],
  ];
  const send = (route: string, body?: object) => ask(route.replace(' ', ' /api/cafe/'), body);
  for (const [route, body, status, answer] of cases) {
    expect(await send(route, body), route).toMatchObject({ status, body: answer });
  }
  shop.db.run('UPDATE cafe_setting SET enabled = 0');
  for (const [route, body] of cases)
    expect((await send(route, body)).body.error, route).toBe('cafe_pack_disabled');
});

test('a period lists its waste and productions newest first, the last day included', async () => {
  const { shop, done } = await openCafe();
  shop.saveFormula('syrup', '1', { sugar: '0.1' });
  const days = { a: '2025-01-01', b: '2025-12-31', c: '2025-06-01', d: '2026-01-01' };
  for (const [requestId, day] of Object.entries(days)) {
    await done('POST /api/cafe/waste', {
      requestId,
      code: 'casse',
      lines: [{ productId: 'milk', quantity: 1 }],
    });
    await done('POST /api/cafe/productions', { requestId, productId: 'syrup', batches: 1, produced: 1 });
    shop.db.run('UPDATE ingredient_waste SET business_date = ? WHERE waste_id = ?', day, requestId);
    shop.db.run('UPDATE cafe_production SET business_date = ? WHERE production_id = ?', day, requestId);
  }
  const year = 'from=2025-01-01&to=2025-12-31';
  const newestFirst = ['c', 'b', 'a'];
  expect(await done(`GET /api/cafe/waste?${year}`)).toMatchObject(
    newestFirst.map((wasteId) => ({ wasteId })),
  );
  expect(await done(`GET /api/cafe/productions?${year}`)).toMatchObject(
    newestFirst.map((productionId) => ({ productionId })),
  );
});
