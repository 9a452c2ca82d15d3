import { addProduct } from '@kavru/tests/support/catalogue';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { withTransaction } from '../store/transaction.ts';

test('a price that was taken back leaves the screen as it is, and the next one still reaches it', () => {
  const shop = openTestShop();
  const { db, engine, tenantId } = shop;
  addProduct(shop, 'tea', { unitPrice: '10.00' });
  const changed = (version: string) =>
    engine.stockSince(tenantId, shop.device.outletId, version) === null;
  const setPrice = (price: string) => db.run('UPDATE product SET unit_price = ?', price);

  const shown = engine.catalogueVersion(tenantId);
  const failing = () =>
    withTransaction(db, () => {
      setPrice('11.00');
      throw new Error('disk trouble');
    });
  expect(failing).toThrow('disk trouble');
  expect(changed(shown)).toBe(false);
  setPrice('12.00');
  expect(changed(shown)).toBe(true);
});
