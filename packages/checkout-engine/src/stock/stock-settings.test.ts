import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import type { SetStockSettings } from './stock-settings.ts';

function openShop() {
  const shop = openTestShop();
  addProduct(shop, 'oil', { unitPrice: '10.00', stock_min: '5.000' });
  const set = (settings: Partial<SetStockSettings>, productId = 'oil') =>
    shop.engine.setStockSettings({ ...shop.owner, productId, ...settings });
  return { ...shop, set };
}

test('settings are read as people type them; what is left out stays', () => {
  const { db, set } = openShop();
  expect(set({ stockMin: '2,5', stockMax: 12 })).toMatchObject({ stockMin: '2.500', stockMax: '12.000' });
  expect(set({ stockMin: '' })).toMatchObject({ stockMin: null, stockMax: '12.000' });
  expect(set({ contentQty: '0.75', contentUnit: 'L' })).toMatchObject({
    contentQty: '0.750',
    contentUnit: 'L',
  });
  expect(set({ contentQty: null, contentUnit: null })).toMatchObject({ contentQty: null, contentUnit: null });
  expect(set({ trackLots: true }).trackLots).toBe(true);
  // The cloud has nothing to learn from them.
  expect(db.get("SELECT catalogue_rev FROM product WHERE product_id = 'oil'")).toEqual({ catalogue_rev: 1 });
});

test.each<[Partial<SetStockSettings>, string]>([
  [{ stockMin: '-1' }, 'min cannot be negative'],
  [{ stockMax: '3' }, 'max cannot be below min'],
  [{ stockMin: '1.0005' }, 'more precision'],
  [{ contentQty: '0', contentUnit: 'kg' }, 'give both the net content and its unit, or neither'],
  [{ contentQty: '1', contentUnit: 'l' }, 'content unit must be kg or L'],
  [{ contentQty: '1' }, 'give both the net content and its unit, or neither'],
  [{ preferredSupplierId: 'nobody' }, 'unknown supplier nobody'],
])('%o is refused', (settings, refusal) => {
  const { db, set } = openShop();
  expect(() => set(settings)).toThrow(refusal);
  expect(db.all("SELECT 1 FROM audit_event WHERE action = 'catalogue.stock_settings_updated'")).toEqual([]);
});

test('what recipes use or serial numbers follow is not tracked by lot as well', () => {
  const shop = openShop();
  const { db, tenantId, set } = shop;
  addProduct(shop, 'phone', { unitPrice: '900.00', serial_tracking: 'serial' });
  expect(() => set({ trackLots: true }, 'phone')).toThrow('it cannot also be tracked by lot');
  insertRow(db, 'recipe', { product_id: 'oil', tenant_id: tenantId, active: 1 });
  expect(() => set({ trackLots: true })).toThrow('product oil: lot tracking and café ingredients');
  expect(set({ trackLots: false }).trackLots).toBe(false);
});
