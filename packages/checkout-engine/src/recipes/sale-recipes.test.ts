/*
 * Runs sales, returns, paid changes and order payments against a prepared café and compares the
 * stock that is left. Ingredients should move instead of the dish, in the amounts fixed when the
 * line was sold, even if recipes, units or ingredient flags change in between. The order of steps
 * within a test matters, since most of them change the setup between selling and the next step.
 */
import { expect, test } from 'vitest';
import { of } from '../../../../tests/support/catalogue.ts';
import { queryPlansOf } from '../../../../tests/support/query-plans.ts';
import { openRecipeCafe } from '../../../../tests/support/recipe-cafe.ts';
import { cash } from '../../../../tests/support/selling-shop.ts';
import { depletion } from './depletion.ts';
import { IngredientNotSellableError } from './errors.ts';
import { loadSaleRecipePlan } from './sale-recipes.ts';

test('a line is replaced, then scaled with one rounding, and what is added is not scaled', () => {
  const shop = openRecipeCafe();
  const { large, shot, oat, effect } = shop;
  shop.saveRecipe('coffee', { beans: '0.015', milk: '0.2' }, [
    effect(large, 'scale', { targetIngredientId: 'milk', factor: '1.5' }),
    effect(shot, 'scale', { targetIngredientId: 'beans', factor: '1.5' }),
    effect(shot, 'add', { ingredientId: 'oatMilk', quantity: '0.01' }),
  ]);
  // Beans: 0.015 × 1.5 × 1.5 = 0.03375, rounded once to 0.034 a cup, so three cups take 0.102. Oat
  // milk stands in for milk and is still scaled by the large size: 0.2 × 1.5 = 0.3, plus 2 × 0.01
  // unscaled, makes 0.32 a cup and 0.96 in all.
  const modifiers = [{ optionId: large }, { optionId: shot, quantity: 2 }, { optionId: oat }];
  shop.payNow([of('coffee', '3', { modifiers })]);
  expect(shop.stock('beans', 'milk', 'oatMilk', 'coffee')).toEqual(['0.898', '10.000', '1.040', '0.000']);
});

test('returns give back what the sale took, whatever the recipe is by then, and write off what was made', async () => {
  const shop = openRecipeCafe();
  const sale = shop.sell([of('coffee', '3')], [cash('36')]);
  shop.saveRecipe('coffee', { sugar: '1' });
  // The sale took 3 × 0.2 = 0.6 milk. Two unprepared cups bring back 0.4, from 9.4 to 9.8, and
  // sugar stays put although the recipe now names it.
  shop.takeBack(sale, [[0, '2']], { notPreparedLineIds: [sale.lines[0]!.lineId] });
  expect(shop.stock('milk', 'sugar')).toEqual(['9.800', '5.000']);
  // Not marked as unprepared, so the third cup counts as made: milk stays at 9.8 and the cup
  // appears as waste.
  shop.takeBack(sale, [[0, '1']]);
  expect(shop.stock('milk', 'coffee')).toEqual(['9.800', '0.000']);
  expect(await shop.engine.listIngredientWaste(shop.tenantId, '2026-01-15', '2026-01-15')).toMatchObject([
    { kind: 'return', value: '3.76', sources: [{ productId: 'coffee', quantity: '1.000' }] },
  ]);
});

test('a paid change never gives back more than the line took', () => {
  const shop = openRecipeCafe();
  const orderId = shop.payNow([of('coffee', '1')]).cafeOrderId!;
  shop.saveRecipe('coffee', { milk: '0.5' });
  const lines = shop.linesOf(orderId).map((line) => ({ ...line, modifiers: [{ optionId: shop.oat }] }));
  shop.revise(orderId, lines, { reason: 'Allergie' });
  // Milk regains the 0.2 that was taken, not the 0.5 of the new recipe, which would end at 10.3.
  // The oat milk that replaces it follows the new recipe: 2 − 0.5 = 1.5.
  expect(shop.stock('milk', 'oatMilk')).toEqual(['10.000', '1.500']);
});

test('a recipe that needs review sells from the product’s own stock', () => {
  const shop = openRecipeCafe();
  // The sale below picks no option, yet the changed unit of oatMilk is enough to make the whole
  // coffee recipe unusable.
  shop.db.run("UPDATE product SET unit = 'kg' WHERE product_id = 'oatMilk'");
  shop.sell([of('coffee', '1')], [cash('12')]);
  expect(shop.stock('coffee', 'milk')).toEqual(['-1.000', '10.000']);
  expect(depletion(shop.engine.db, shop.tenantId, shop.outletId, '2026-01-15').needsReview).toEqual([
    'coffee',
  ]);
});

test('what became an ingredient while it stood on an order is still paid, and no longer sold', () => {
  const shop = openRecipeCafe();
  const { order } = shop.send([of('water', '1')]);
  shop.engine.setIngredient({ ...shop.owner, productId: 'water', ingredient: true });
  // Paying an order skips the ingredient check that refuses the direct sale below.
  shop.pay(order.orderId);
  expect(shop.stock('water')).toEqual(['-1.000']);
  expect(() => shop.sell([of('water', '1')], [cash('5')])).toThrow(IngredientNotSellableError);
});

test('a cost that is no number stops no sale', () => {
  const shop = openRecipeCafe();
  shop.saveRecipe('tea', { syrup: '0.03' });
  shop.db.run("UPDATE product SET cost_basis = '1,50' WHERE product_id = 'syrup'");
  shop.sell([of('tea', '1')], [cash('10')]);
  expect(shop.stock('syrup')).toEqual(['-0.030']);
});

test('a sale reads only the recipes that it sells', () => {
  const shop = openRecipeCafe();
  const plans = queryPlansOf(shop.engine, (db) =>
    loadSaleRecipePlan(db, shop.tenantId, ['coffee'], [], { frozen: false }),
  );
  // Flags a full scan of anything but `id`, and an index search narrowed by tenant alone, which
  // would read all recipes of the shop.
  expect(plans.filter((step) => /^SCAN (?!id )|\(tenant_id=\?\)/.test(step))).toEqual([]);
});

test('the default of an option that has left the menu is dropped where it no longer fits, and spoils no recipe', () => {
  const shop = openRecipeCafe();
  const { engine, owner, oat, effect } = shop;
  const effects = [
    effect(oat, 'replace', { targetIngredientId: 'milk', ingredientId: 'oatMilk' }),
    effect(oat, 'add', { ingredientId: 'sugar', quantity: '0.01' }),
  ];
  engine.saveOptionEffects({ ...owner, optionId: oat, effects });
  const { order } = shop.send([of('coffee', '1', { modifiers: [{ optionId: oat }] })]);
  // Takes the option off the coffee while the order still carries it. The replacement by oatMilk,
  // now in kg, is then dropped and milk is used, but the added sugar still counts: 5 − 0.01 =
  // 4.99.
  engine.saveCafeProductSettings({ ...owner, productId: 'coffee', station: 'bar', groupIds: [] });
  shop.db.run("UPDATE product SET unit = 'kg' WHERE product_id = 'oatMilk'");
  shop.pay(order.orderId);
  expect(shop.stock('coffee', 'milk', 'oatMilk', 'sugar')).toEqual(['0.000', '9.800', '2.000', '4.990']);
});
