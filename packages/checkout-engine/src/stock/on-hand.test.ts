/*
 * Runs the stock queries of the engine on a freshly opened test shop, from the journal of
 * movements to the quantities derived from it. Movements are written straight into the journal by
 * a local helper, and a test that needs a broken or unusual state puts rows into the tables
 * itself. The tests then read back through the engine: the check and recount of stock, the reorder
 * report, the history of a product and its bin. The last table covers the conversion from whole
 * thousandths to text that these results rely on.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it, test } from 'vitest';
import { milliToQuantity } from '../amounts.ts';
import { type NewMovement, writeMovementInTx } from './movements.ts';

function openShop() {
  const shop = openTestShop();
  const { tenantId, db } = shop;
  const { outletId } = shop.device;
  // Skips the engine's own adjustment call, so a test can move products that have no catalogue
  // row, such as 'tea' and 'salt' below. The extra fields are spread last and therefore replace
  // the defaults, the reason for instance.
  const move = (productId: string, quantity: string, more: Partial<NewMovement> = {}) =>
    writeMovementInTx(db, {
      tenantId,
      outletId,
      productId,
      reason: 'count',
      occurredAt: '2026-01-05T10:00:00.000Z',
      quantityDelta: Fixed.fromString(quantity, 3),
      ...more,
    });
  return { ...shop, outletId, move };
}

test('stock that no longer matches its movements is found and counted anew', () => {
  const { engine, db, tenantId, outletId, move } = openShop();
  move('tea', '2.5');
  move('tea', '-0.5');
  move('salt', '1');
  move('salt', '-1');
  expect(engine.verifyStockProjection(tenantId)).toEqual({ ok: true, mismatches: [] });

  // Changes the derived quantity behind the journal's back: the movements still add up to 2500 -
  // 500 = 2000 thousandths, while the row now says 7.
  db.run("UPDATE stock_on_hand SET on_hand_milli = 7 WHERE product_id = 'tea'");
  // A quantity without a single movement. A check that started from the journal alone would miss
  // it, so a second query looks for such rows.
  insertRow(db, 'stock_on_hand', {
    tenant_id: tenantId,
    outlet_id: outletId,
    product_id: 'ghost',
    on_hand_milli: 5000,
  });
  // The results of the two queries are joined in turn, which puts 'tea', a wrong sum, before
  // 'ghost', a row without movements.
  expect(engine.verifyStockProjection(tenantId)).toEqual({
    ok: false,
    mismatches: [
      { outletId, productId: 'tea', journal: '2.000', projection: '0.007' },
      { outletId, productId: 'ghost', journal: '0.000', projection: '5.000' },
    ],
  });
  engine.rebuildStockProjection();
  expect(engine.verifyStockProjection(tenantId).ok).toBe(true);
  // After the recount 'ghost' is gone, as no movement speaks for it, but 'salt' stays with zero
  // because it did move.
  expect(Object.fromEntries(engine.stockOnHandMap(tenantId, outletId))).toEqual({
    salt: '0.000',
    tea: '2.000',
  });
});

test('a product is reported from its threshold down, also when it never moved', () => {
  const shop = openShop();
  const { engine, tenantId, outletId, move } = shop;
  const threshold = { unitPrice: '1.00', reorder_threshold: '5' };
  addProduct(shop, 'at', threshold);
  addProduct(shop, 'above', threshold);
  addProduct(shop, 'never', threshold);
  addProduct(shop, 'archived', { ...threshold, active: 0 });
  addProduct(shop, 'no-threshold', { unitPrice: '1.00' });
  // Exactly on the threshold counts as low, 5000 <= 5000 thousandths, while one thousandth more,
  // 5001, does not. 'never' has no stock row and is taken as zero.
  move('at', '5');
  move('above', '5.001');
  const low = engine.listProductsBelowReorderThreshold(tenantId, outletId);
  expect(low).toEqual([
    { productId: 'at', sku: 'SKU-at', onHand: '5.000', reorderThreshold: '5.000' },
    { productId: 'never', sku: 'SKU-never', onHand: '0.000', reorderThreshold: '5.000' },
  ]);
});

test('the history lists the newest first, with the code of a waste in a café', () => {
  const { engine, db, tenantId, outletId, move } = openShop();
  insertRow(db, 'ingredient_waste', { waste_id: 'w1', tenant_id: tenantId, code: 'casse' });
  move('tea', '9');
  move('tea', '-1', { reason: 'damage', documentId: 'w1' });
  move('tea', '-2', { reason: 'waste' });
  const history = () => engine.listStockMovements(tenantId, outletId, 'tea');
  // The three movements carry the same time, so their order here comes from the order of writing.
  expect(history().map((entry) => entry.quantityDelta)).toEqual(['-2.000', '-1.000', '9.000']);
  // With the café not enabled the property is absent altogether, not null.
  expect(history()[0]).not.toHaveProperty('wasteCode');

  insertRow(db, 'cafe_setting', { tenant_id: tenantId, enabled: 1 });
  // Once the café is enabled each entry has the property. It is filled through the movement's
  // document 'w1', and null where a movement names no waste document.
  expect(history().map((entry) => entry.wasteCode)).toEqual([null, 'casse', null]);
});

test('a bin is kept without its blanks and cleared by nothing but blanks', () => {
  const shop = openShop();
  const { engine, tenantId, owner, cashier } = shop;
  addProduct(shop, 'tea', { unitPrice: '1.00' });
  expect(engine.setProductBin({ ...owner, productId: 'tea', bin: ' A3 ' })).toEqual({ bin: 'A3' });
  expect(engine.getProductBin(tenantId, 'tea')).toBe('A3');
  expect([...engine.productBinMap(tenantId)]).toEqual([['tea', 'A3']]);
  expect(() => engine.setProductBin({ ...cashier, productId: 'tea', bin: 'B1' })).toThrow(
    "set a product's bin",
  );
  expect(() => engine.setProductBin({ ...owner, productId: 'x', bin: 'B1' })).toThrow('unknown product x');
  // A bin of nothing but blanks is trimmed to nothing and stored as no bin, so the later read
  // gives null and not an empty text.
  expect(engine.setProductBin({ ...owner, productId: 'tea', bin: '  ' })).toEqual({ bin: null });
  expect(engine.getProductBin(tenantId, 'tea')).toBeNull();
});

// Covers the sign and the padding: -250 keeps its minus before a whole part of zero, and 7 is
// filled up to three decimals.
it.each([
  [1500, '1.500'],
  [-250, '-0.250'],
  [7, '0.007'],
  [0, '0.000'],
])('writes %i thousandths in stock as %s', (milli, text) => {
  expect(milliToQuantity(milli)).toBe(text);
});
