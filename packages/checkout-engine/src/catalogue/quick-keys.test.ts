import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, it } from 'vitest';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  for (let n = 0; n < 49; n++) {
    insertRow(shop.db, 'product', {
      product_id: `p${n}`,
      tenant_id: shop.tenantId,
      sku: `p${n}`,
      unit: 'piece',
      unit_price: '1.00',
    });
  }
});

const set = (...productIds: string[]) => shop.engine.setQuickKeys({ ...shop.owner, productIds });
const keys = () =>
  shop.engine.listQuickKeys(shop.tenantId).map((product) => [product.productId, product.quickKeyOrder]);

it('quick keys stand in the given order, each product once', () => {
  set('p9');
  set('p2', 'p1', 'p2', 'p3');
  expect(keys()).toEqual([
    ['p2', 1],
    ['p1', 2],
    ['p3', 3],
  ]);
  expect(shop.engine.listAuditEvents(shop.tenantId)[0]?.detail).toEqual({ count: 3 });
  // An archived product keeps its place, but has no button.
  shop.db.run(`UPDATE product SET active = 0 WHERE product_id = 'p1'`);
  expect(keys()).toEqual([
    ['p2', 1],
    ['p3', 3],
  ]);
  expect(shop.db.get('SELECT max(catalogue_rev) AS rev FROM product')).toEqual({ rev: 1 });
});

it('a refused arrangement leaves the old one', () => {
  set('p1');
  expect(() => set('p2', 'nowhere')).toThrow('product nowhere not found');
  const all = Array.from({ length: 49 }, (_, n) => `p${n}`);
  expect(() => set(...all)).toThrow('at most 48 quick-sale keys');
  expect(keys()).toEqual([['p1', 1]]);
  set(...all.slice(1));
  expect(keys()).toHaveLength(48);
  set();
  expect(keys()).toEqual([]);
});
