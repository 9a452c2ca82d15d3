/*
 * Saves promotions through the routes with the loose values a form sends, and checks what the
 * engine made of them.
 */
import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { promotionRoutes } from './promotion-routes.ts';

const shop = openTestShop();
const till = await openTill(shop, [promotionRoutes]);
/**
 * Fields in the body override the defaults. The id carries its own slash, and without one a new
 * promotion is made.
 */
const save = async (body: object, id = '') =>
  (
    await till.call(shop.owner, `POST /api/promotions${id}`, {
      name: 'Ramadan',
      kind: 'percent_off',
      ...body,
    })
  ).body;

test('a promotion is saved from the fields of a form', async () => {
  // An unknown target kind falls back to 'all', the decimal comma is read as a point, and an empty
  // priority becomes 0.
  expect(await save({ targetKind: 'brand', value: '12,5', priority: '', buyQty: '' })).toMatchObject({
    targetKind: 'all',
    value: '12.5',
    priority: 0,
    active: true,
    outletIds: null,
  });
  const trio = { kind: 'multi_buy', value: 20, buyQty: '3', startsAt: '', active: false };
  expect(await save(trio)).toMatchObject({ buyQty: 3, startsAt: null, active: false });
  // Each fault replaces one field of a body that was just accepted, so the refusal is due to that
  // field.
  for (const fault of [{ buyQty: 'trois' }, { buyQty: 2.5 }, { priority: 'high' }, { value: '1,2,3' }]) {
    expect(await save({ ...trio, ...fault })).toMatchObject({ error: 'invalid_value' });
  }
});

test('a change of a promotion keeps its outlets until it speaks of them', async () => {
  const { promotionId } = await save({ value: 10, outletIds: ['a1'] });
  const change = (body: object) => save({ value: 15, ...body }, `/${promotionId}`);
  expect(await change({})).toMatchObject({ promotionId, value: '15', outletIds: ['a1'] });
  // The reader lets the text 'all' through, and it is the engine that refuses it.
  expect(await change({ outletIds: 'all' })).toMatchObject({ error: 'promotion_outlets_invalid' });
  expect(await change({ outletIds: null })).toMatchObject({ outletIds: null });
});
