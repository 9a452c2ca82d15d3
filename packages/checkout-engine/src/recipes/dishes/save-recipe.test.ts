/*
 * Runs reading, saving and removing of recipes through the engine of a prepared café. The tests
 * cover the margin figures, repeated and outdated requests, and the refusal of faulty input. Where
 * nothing may change, they compare every row of the database before and after, so a stray write
 * shows up in tables the test does not name.
 */
import { expect, test } from 'vitest';
import { openRecipeCafe } from '../../../../../tests/support/recipe-cafe.ts';
import { refusalOf } from '../../../../../tests/support/refusals.ts';
import { everyRow } from '../../../../../tests/support/rows.ts';
import { cash } from '../../../../../tests/support/selling-shop.ts';
import type { EffectInput } from './effect-rules.ts';

test('a recipe shows its margin and what each option changes in it; the weakest margin comes first', () => {
  const shop = openRecipeCafe();
  // The margin is 10.00 - 3.76 = 6.24, or 62.4 percent of 10.00. For an option, marginDelta is the
  // change in price before tax less costDelta: 3.33 - 0.80 = 2.53 for the first and 1.67 - 1.08 =
  // 0.59 for the second. The third leaves the price alone, so its 2.40 of cost is lost in full.
  expect(shop.engine.getRecipe(shop.tenantId, shop.outletId, 'coffee')).toMatchObject({
    priceHt: '10.00',
    cost: { cost: '3.7600' },
    margin: '6.24',
    marginPercent: '62.4',
    options: [
      { costDelta: '0.8000', marginDelta: '2.53', inherited: false },
      { costDelta: '1.0800', marginDelta: '0.59' },
      { costDelta: '2.4000', marginDelta: '-2.40', inherited: true },
    ],
  });
  shop.saveRecipe('tajine', { beans: '1' });
  shop.saveRecipe('water', { syrup: '1' });
  // A margin that is unknown, here for want of a cost for syrup, comes after the known ones, and a
  // product without a recipe comes last.
  expect(shop.engine.listRecipeCosts(shop.tenantId)).toMatchObject([
    { productId: 'tajine', margin: '-70.00' },
    { productId: 'coffee' },
    { productId: 'water', margin: null, cost: { missing: ['syrup'] } },
    { productId: 'tea', noRecipe: true },
  ]);
  // A single "none" in the recipe switches off the option's stored default, so its cost delta
  // falls from 2.40 to zero and it no longer counts as inherited.
  const ignoringOat = shop.saveRecipe('coffee', { milk: '0.2' }, [shop.effect(shop.oat, 'none')]);
  expect(ignoringOat.options[2]).toMatchObject({ costDelta: '0.0000', inherited: false });
});

test('a save that comes twice zeroes the product’s stock once, and nobody saves over an unseen change', () => {
  const shop = openRecipeCafe();
  const { engine } = shop;
  // Tea has no recipe at this point, so the sale draws on its own stock, which the save then sets
  // to zero.
  shop.sell([{ productId: 'tea', quantity: '2' }], [cash('20')]);
  const request = { ...shop.recipeRequest('tea', { sugar: '1.5' }), zeroProductStock: true };
  expect(engine.saveRecipe(request)).toMatchObject({ version: 1, onHand: '0.000' });
  const saved = everyRow(shop.db);
  // The same request id with the same content is a repeat and must not write a single row.
  engine.saveRecipe(request);
  expect(everyRow(shop.db)).toEqual(saved);
  // The id was used for a save, so using it for a removal is a conflict and not a repeat.
  expect(refusalOf(() => engine.removeRecipe(request)).kind).toBe('RecipeRequestConflictError');

  expect(engine.removeRecipe({ ...request, requestId: 'r', baseVersion: 1 })).toMatchObject({
    active: false,
  });
  // Removal raised the version from 1 to 2, so even the once accepted request is now refused for
  // its base version. With base version 2 it goes through and brings the recipe back as version 3.
  expect(() => engine.saveRecipe(request)).toThrow('the recipe of tea is at version 2, not 0 — reload it');
  expect(engine.saveRecipe({ ...request, baseVersion: 2 })).toMatchObject({ version: 3, active: true });
});

test('a faulty recipe is refused with its place, and changes nothing', () => {
  const shop = openRecipeCafe();
  const { large, effect } = shop;
  // This effect is valid as it stands, so each override below brings in just one fault.
  const add = (more = {}) => effect(large, 'add', { ingredientId: 'sugar', quantity: '1', ...more });
  const milk = { milk: '1' };
  // Each case holds the lines, the effects and the part of the refusal that must match, with
  // places counted from zero. "1.2000" is refused although it equals 1.2, so the written form
  // matters as well as the value.
  const cases: [Record<string, string>, EffectInput[], object][] = [
    [{ milk: '1.2000' }, [], { line: 0, field: 'quantity' }],
    [{ milk: '1000.001' }, [], { line: 0, field: 'quantity' }],
    [{ ...milk, tea: '1' }, [], { line: 1, reason: 'not_ingredient' }],
    [milk, [add({ effectId: 'oat-default' })], { effect: 0, reason: 'effect_id' }],
    [milk, [add({ optionId: 'other' })], { reason: 'option_unlinked' }],
    [milk, [add({ factor: '2' })], { reason: 'fields' }],
    [milk, [add(), add()], { effect: 1, reason: 'duplicate' }],
    [milk, [add(), effect(large, 'none')], { reason: 'none_not_alone' }],
    [milk, [effect(large, 'scale', { targetIngredientId: 'sugar', factor: '2' })], { reason: 'target' }],
    [milk, [effect(large, 'scale', { targetIngredientId: 'milk', factor: '10.001' })], { reason: 'factor' }],
    [
      milk,
      [effect(large, 'replace', { targetIngredientId: 'milk', ingredientId: 'milk' })],
      { reason: 'same_ingredient' },
    ],
  ];
  const before = everyRow(shop.db);
  for (const [lines, effects, detail] of cases) {
    expect(refusalOf(() => shop.saveRecipe('coffee', lines, effects))).toMatchObject({ detail });
  }
  // Saving the defaults exactly as they were read must also change nothing, so the comparison
  // below covers it together with the refused saves.
  shop.engine.saveOptionEffects({ ...shop.owner, ...shop.engine.getOptionEffects(shop.tenantId, shop.oat) });
  expect(everyRow(shop.db)).toEqual(before);
});
