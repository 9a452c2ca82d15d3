import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { openRecipeCafe } from '@kavru/tests/support/recipe-cafe';
import { expect, test } from 'vitest';
import { unitCostFor } from './unit-costs.ts';

const UNKNOWN = { cost: null, source: null };

function openPantry() {
  const shop = openRecipeCafe();
  return {
    ...shop,
    cost: (productId: string) => shop.engine.ingredientUnitCost(shop.tenantId, productId),
    declare: (productId: string, cost: string) =>
      shop.db.run('UPDATE product SET cost_basis = ? WHERE product_id = ?', cost, productId),
  };
}

test.each([
  ['12.5', { cost: '12.5000', source: 'declared' }],
  ['0.00', UNKNOWN],
  ['cher', UNKNOWN],
])('what was never received and is declared at "%s" costs %j', (declared, expected) => {
  const { cost, declare } = openPantry();
  declare('syrup', declared);
  expect(cost('syrup')).toEqual(expected);
});

test('stock taken over from another system costs what its file says, until somebody declares a cost', () => {
  const { engine, owner, tenantId, device, cost, declare } = openPantry();
  const { sku } = engine.getProduct('syrup', tenantId);
  const { batchId } = engine.previewDataMigration({
    ...owner,
    kind: 'stock',
    csvText: `sku;quantite;cout\n${sku};4;11,5`,
    sourceName: 'stock.csv',
    sourcePath: null,
    cutoffDate: '2026-01-01',
    phonesConsented: false,
  });
  engine.postDataMigration({ ...owner, outletId: device.outletId, batchId });
  expect(cost('syrup')).toEqual({ cost: '11.5000', source: 'declared' });
  declare('syrup', '12');
  expect(cost('syrup')).toEqual({ cost: '12.0000', source: 'declared' });
});

test('the average of what was received wins, even when the goods were free', () => {
  const { engine, db, cost, declare } = openPantry();
  declare('milk', '99');
  expect(cost('milk')).toEqual({ cost: '8.0000', source: 'average' });
  db.run("UPDATE product_valuation SET average_cost = '0' WHERE product_id = 'milk'");
  expect(cost('milk')).toEqual({ cost: '0.0000', source: 'average' });
  expect([cost('nothing'), engine.ingredientUnitCost('another shop', 'milk')]).toEqual([UNKNOWN, UNKNOWN]);
});

test('a formula beats the declared cost only while every component has a cost and keeps its unit', () => {
  const { db, addIngredient, saveFormula, cost, declare } = openPantry();
  const declared = { cost: '9.0000', source: 'declared' };
  addIngredient('mint', 'kg');
  saveFormula('syrup', '3', { sugar: '1', mint: '0.5' });
  declare('syrup', '9');
  expect(cost('syrup')).toEqual(declared);
  declare('mint', '4');
  expect(cost('syrup')).toEqual({ cost: '2.6667', source: 'estimate' });
  db.run("UPDATE product SET unit = 'piece' WHERE product_id = 'sugar'");
  expect(cost('syrup')).toEqual(declared);
});

test('what many preparations contain is costed once for all of them', () => {
  const { engine, tenantId, addIngredient, saveFormula, cost } = openPantry();
  const reads = () => queryPlansOf(engine, (db) => unitCostFor(db, tenantId, 'syrup')).length;
  for (const id of ['base', 'mint', 'rose', 'fig']) addIngredient(id, 'kg');
  saveFormula('base', '2', { sugar: '1' });
  saveFormula('mint', '1', { base: '1' });
  saveFormula('syrup', '1', { mint: '1' });
  const ofOne = reads();
  for (const id of ['rose', 'fig']) saveFormula(id, '1', { base: '2' });
  saveFormula('syrup', '1', { mint: '1', rose: '1', fig: '1' });
  expect(cost('syrup')).toEqual({ cost: '15.0000', source: 'estimate' });
  expect(reads()).toBe(ofOne);
});

test('a preparation that a damaged file makes of itself counts there with its declared cost', () => {
  const { db, addIngredient, saveFormula, cost, declare } = openPantry();
  addIngredient('starter', 'kg');
  declare('starter', '4');
  saveFormula('syrup', '1', { starter: '2' });
  saveFormula('starter', '1', { milk: '1' });
  db.run("UPDATE cafe_preparation_line SET ingredient_id = 'syrup' WHERE product_id = 'starter'");
  expect(cost('starter')).toEqual({ cost: '8.0000', source: 'estimate' });
});
