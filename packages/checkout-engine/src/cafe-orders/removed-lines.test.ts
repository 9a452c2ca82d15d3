/*
 * Checks how much lamb is written off when tajines are revised away, cancelled or refunded, with
 * and without printed tickets. As one tajine takes one portion of lamb, each quantity that
 * wasted() reads back equals the number of dishes lost.
 */
import { expect, it } from 'vitest';
import { openCafeShop } from '../../../../tests/support/cafe-shop.ts';
import { addProduct, of } from '../../../../tests/support/catalogue.ts';
import { insertRow } from '../../../../tests/support/rows.ts';

/** Three tajines are sent, each made of one portion of lamb. */
function threeTajines() {
  const shop = openCafeShop();
  const { db, tenantId: tenant_id } = shop;
  addProduct(shop, 'lamb', { unitPrice: '0.00' });
  insertRow(db, 'cafe_ingredient', { tenant_id, product_id: 'lamb' });
  insertRow(db, 'recipe', { tenant_id, product_id: 'tajine', version: 1, active: 1 });
  insertRow(db, 'recipe_line', {
    tenant_id,
    product_id: 'tajine',
    ingredient_id: 'lamb',
    quantity: '1.000',
    unit: 'piece',
  });
  const { orderId } = shop.send([of('tajine', '3')]).order;
  // Queries afresh on each call, and in insertion order, so the expected lists follow the order of
  // the steps.
  const wasted = () =>
    db
      .all<{ quantity: string }>('SELECT quantity FROM ingredient_waste_source ORDER BY rowid')
      .map((row) => row.quantity);
  return { shop, orderId, tajine: shop.linesOf(orderId)[0]!, wasted };
}

it.each([
  ['what the kitchen had got, each dish once', true, ['2.000', '1.000']],
  ['nothing that never reached the kitchen', false, []],
])('revising and cancelling write off %s', (_what, printed, expected) => {
  const { shop, orderId, tajine, wasted } = threeTajines();
  if (printed) shop.printTickets(orderId);
  // Going from 3 to 1 loses 2, and the cancellation loses the 1 that was left. A second entry of
  // '3.000' would count two dishes twice.
  shop.revise(orderId, [{ ...tajine, quantity: '1' }]);
  shop.cancel(orderId);
  expect(wasted()).toEqual(expected);
});

// The tickets decide only while the cashier says nothing; rows three and four show a given answer
// overruling them in both directions.
it.each([
  { printed: true, said: undefined, expected: ['2.000'] },
  { printed: false, said: undefined, expected: [] },
  { printed: true, said: false, expected: [] },
  { printed: false, said: true, expected: ['2.000'] },
])(
  'a refund writes off what was made: printed $printed, the cashier says $said',
  ({ printed, said, expected }) => {
    const { shop, orderId, tajine, wasted } = threeTajines();
    const { cafeLineId } = tajine;
    if (printed) shop.printTickets(orderId);
    shop.pay(orderId);
    expect(shop.detail(orderId).preparedDefault).toEqual({ [cafeLineId]: printed });
    shop.refund(orderId, [{ cafeLineId, quantity: '2' }], {
      preparedOverride: said === undefined ? null : { [cafeLineId]: said },
    });
    expect(wasted()).toEqual(expected);
  },
);
