import { addProduct } from '@kavru/tests/support/catalogue';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { openDatabase } from '../store/open-database.ts';
import { withTransaction } from '../store/transaction.ts';

test('a new price reaches the screen whichever process wrote it, and one that was taken back does not', () => {
  const shop = openTestShop();
  const { db, engine, tenantId, device } = shop;
  addProduct(shop, 'tea', { unitPrice: '10.00' });
  const NEW_PRICE = 'UPDATE product SET unit_price = ?';
  const isStale = (version: string) => {
    const change = engine.catalogueSince(tenantId, device.outletId, version);
    return change === null || change.edited !== undefined;
  };

  const shown = engine.catalogueVersion(tenantId);
  const failing = () =>
    withTransaction(db, () => {
      db.run(NEW_PRICE, '11.00');
      throw new Error('disk trouble');
    });
  expect(failing).toThrow('disk trouble');
  expect(isStale(shown)).toBe(false);
  db.run(NEW_PRICE, '11.00');
  expect(isStale(shown)).toBe(true);

  const other = openDatabase(shop.path);
  const shownThen = engine.catalogueVersion(tenantId);
  other.run(NEW_PRICE, '12.00');
  other.close();
  expect(isStale(shownThen)).toBe(true);
});
