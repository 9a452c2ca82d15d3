import { expect, test } from 'vitest';
import { addProduct } from '../../../../../tests/support/catalogue.ts';
import { openRecipeCafe } from '../../../../../tests/support/recipe-cafe.ts';
import { refusalOf } from '../../../../../tests/support/refusals.ts';
import { everyRow, insertRow } from '../../../../../tests/support/rows.ts';
import { openSellingShop } from '../../../../../tests/support/selling-shop.ts';

const sack = { packId: 'sack', labelFr: ' Sac ', factor: '25' };

test('an ingredient is created once, with the next number, its pack and its stock', () => {
  const shop = openRecipeCafe();
  for (const sku of ['ING-12', 'ING-0009', 'ING-99A', 'ing-99'])
    addProduct(shop, sku, { unitPrice: '1', sku });
  const flour = shop.addIngredient('flour', 'kg', {
    pack: sack,
    opening: { quantity: '50' },
    declaredCost: '1.005',
  });
  expect(flour).toMatchObject({
    sku: 'ING-0013',
    onHand: '50.000',
    cost: { cost: '1.0100', source: 'declared' },
    packs: [{ labelFr: 'Sac', factor: '25.000' }],
  });
  const created = everyRow(shop.db);
  shop.addIngredient('flour', 'kg', { pack: sack, opening: { quantity: '50.0' }, declaredCost: '1.01' });
  shop.engine.saveIngredientPacks({ ...shop.owner, productId: 'flour', packs: [sack] });
  for (const id of ['flour', 'tea']) {
    expect(refusalOf(() => shop.addIngredient(id, 'kg')).kind).toBe('IngredientRequestConflictError');
  }
  expect(() => shop.addIngredient('rice', 'kg', { pack: sack })).toThrow(
    'format sack belongs to another ingredient',
  );
  expect(everyRow(shop.db)).toEqual(created);
});

test('its price is zero in the shop’s own currency', () => {
  const { engine, db, owner } = openSellingShop({}, 'XOF');
  engine.setCafeSetting({ ...owner, enabled: true });
  engine.createIngredient({ ...owner, requestId: 'milk', nameFr: 'Lait', unit: 'litre' });
  expect(db.get('SELECT unit_price FROM product')).toEqual({ unit_price: '0' });
});

test('a pack in an old unit is not offered until it is saved again', () => {
  const { engine, db, owner, tenantId, outletId } = openRecipeCafe();
  const save = () => engine.saveIngredientPacks({ ...owner, productId: 'sugar', packs: [sack] });
  save();
  db.run("UPDATE product SET unit = 'litre' WHERE product_id = 'sugar'");
  expect(engine.listActivePacks(tenantId)).toEqual({});
  expect(engine.listIngredients(tenantId, outletId).filter((view) => view.needsReview)).toMatchObject([
    { productId: 'sugar' },
  ]);
  save();
  expect(engine.listActivePacks(tenantId)).toMatchObject({ sugar: [{ unit: 'litre' }] });
});

test('a flagged product takes the cost of its opening stock; unflagged, it can be a dish and be lost as one', () => {
  const shop = openRecipeCafe();
  const { engine, owner } = shop;
  insertRow(shop.db, 'stock_movement', {
    tenant_id: shop.tenantId,
    outlet_id: shop.outletId,
    product_id: 'tea',
    reason: 'opening',
    quantity_delta: '3.000',
    unit_cost: '2.5',
  });
  const flag = (productId: string, ingredient: boolean) =>
    engine.setIngredient({ ...owner, productId, ingredient });
  expect(flag('tea', true).cost).toEqual({ cost: '2.5000', source: 'average' });
  expect(refusalOf(() => flag('coffee', true))).toMatchObject({ detail: { reason: 'has_recipe' } });
  flag('tea', false);

  const lines = [{ productId: 'tea', quantity: '2' }];
  const lose = (requestId: string) =>
    engine.postIngredientWaste({ ...shop.atTill, requestId, code: 'offert', lines });
  expect(() => lose('w')).toThrow('line 1: this ingredient is archived');
  shop.saveRecipe('tea', { sugar: '0.01' });
  expect(() => lose(' KC:1')).toThrow('reserved');
  expect(lose('w')).toEqual(lose('w'));
  expect(shop.stock('sugar')).toEqual(['4.980']);
});
