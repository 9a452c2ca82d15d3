/*
 * Checks the variance report against a café whose clock is moved by hand. Counts are booked at
 * 20:00 and sales at 11:00 of a named day, so the day alone fixes on which side of a window each
 * one falls. Stock and journal carry over from step to step within a test, so the order of the
 * calls decides the expected figures.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { of } from '../../../../../tests/support/catalogue.ts';
import { openRecipeCafe } from '../../../../../tests/support/recipe-cafe.ts';
import { cash } from '../../../../../tests/support/selling-shop.ts';
import { atOnce } from '../../slices.ts';
import { getVariance, type VarianceQuery } from './variance.ts';

// The helper below puts in a fake clock, which would otherwise stay on for the next test.
afterEach(() => vi.useRealTimers());

function openCountingCafe() {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-01T11:00Z') });
  const shop = openRecipeCafe();
  // The day doubles as the request id, and the queries below name a count by it.
  const count = (day: string, found: Record<string, string>) => {
    vi.setSystemTime(`${day}T20:00Z`);
    const lines = Object.entries(found).map(([productId, counted]) => ({ productId, counted }));
    return shop.engine.postIngredientCount({ ...shop.atTill, requestId: day, lines });
  };
  const sell = (day: string) => {
    vi.setSystemTime(`${day}T11:00Z`);
    shop.sell([of('coffee', '10')], [cash('120')]);
  };
  const variance = async (query?: VarianceQuery) => {
    const { rows } = await shop.engine.getVariance(shop.tenantId, shop.outletId, query);
    return Object.fromEntries(rows.map((row) => [row.productId, row]));
  };
  return { shop, count, sell, variance };
}

test('a count measures what went missing since the one before', async () => {
  const { shop, count, sell, variance } = openCountingCafe();
  expect(await variance()).toEqual({});
  count('2026-03-01', { milk: '9', beans: '1' });
  count('2026-03-02', { milk: '9' });
  sell('2026-03-03');
  count('2026-03-06', { milk: '6.9', beans: '0.8', sugar: '4' });
  sell('2026-03-07');

  // Milk: 9 at the count before, less 2 for the sale, leaves 7; 6.9 were found, so -0.1, which is
  // -5% of the 2 used. The sale of 7 March lies after the window. Beans were left out on 2 March,
  // so they get a value but no percentage.
  expect(await variance()).toMatchObject({
    milk: {
      opening: '9.000',
      theoretical: '2.000',
      closing: '6.900',
      variancePercent: '-5.0',
      varianceValue: '-0.80',
    },
    beans: { sinceEarlierCount: true, variancePercent: null, varianceValue: '-2.40' },
    sugar: { initial: true, countAdjustment: '-1.000', varianceValue: null },
    oatMilk: { counted: false, opening: '2.000', closing: '2.000', varianceValue: null },
  });
  expect((await variance({ countId: '2026-03-02' })).milk).toMatchObject({
    countAdjustment: '0.000',
    varianceValue: '0.00',
  });
  expect((await variance({ countId: '2026-03-01' })).milk).toMatchObject({
    opening: '0.000',
    receipts: '10.000',
  });
  expect(shop.engine.getCountSheet(shop.tenantId, shop.outletId)).toContainEqual(
    expect.objectContaining({
      productId: 'milk',
      expected: '4.900',
      lastCountedAt: '2026-03-06T20:00:00.000Z',
    }),
  );
  // Sent again, the count answers with the 9 expected back then, although 4.9 are in stock by now.
  expect(count('2026-03-02', { milk: '9' }).lines).toMatchObject([{ expected: '9.000' }]);
  expect(() => count('2026-03-02', { milk: '9.0' })).toThrow('already used for a different count');
});

test('a sale during the report is left out, and so is one of a wrong clock', () => {
  const { shop, sell } = openCountingCafe();
  for (const day of ['2026-03-03', '2026-03-05', '2900-01-01']) sell(day);
  const report = getVariance(shop.db, shop.tenantId, shop.outletId, { from: '2026-03-02', to: '2026-03-31' });
  // This first step reads the stock and one day of the journal. Stock was 4 after three sales of
  // 2, hence an opening of 10; the sale of 2900 is undone there but lies outside the use.
  report.next();
  sell('2026-03-06');
  expect(atOnce(report).rows.find((row) => row.productId === 'milk')).toMatchObject({
    opening: '10.000',
    theoretical: '4.000',
    closing: '6.000',
  });
});

test('a difference that was counted without a cost is valued at today’s, and says so', async () => {
  const { shop, count, variance } = openCountingCafe();
  count('2026-03-01', { syrup: '2', milk: '10' });
  count('2026-03-02', { syrup: '1.5', milk: '9' });
  expect((await variance()).syrup).toMatchObject({ varianceValue: null, estimated: false });
  shop.db.run("UPDATE product SET cost_basis = '30' WHERE product_id = 'syrup'");
  // Syrup is -0.5 × 30 at today's cost, while milk keeps the 8 recorded with its count.
  expect(await variance()).toMatchObject({
    syrup: { varianceValue: '-15.00', estimated: true },
    milk: { varianceValue: '-8.00', estimated: false },
  });
});
