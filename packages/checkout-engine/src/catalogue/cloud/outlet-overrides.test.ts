import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import type { CloudOutletOverride } from './outlet-overrides.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const state = (more: Partial<CloudOutletOverride> = {}): CloudOutletOverride => ({
  productId: 'A',
  outletId: shop.device.outletId,
  version: 5,
  listed: true,
  unitPrice: '12',
  ...more,
});
const receive = (...entries: unknown[]) =>
  shop.engine.applyOutletOverrides(shop.tenantId, shop.device.deviceId, entries);
const stored = () =>
  shop.db.all('SELECT outlet_id, unit_price, listed, version FROM outlet_product_override');

describe('the outlet’s own price', () => {
  it('is replaced by newer versions only', () => {
    expect(receive(state({ outletId: shop.device.outletId.toUpperCase() }))).toBe(1);
    expect(receive(state(), state({ version: 3, unitPrice: '1' }))).toBe(0);
    const first = { outlet_id: shop.device.outletId, unit_price: '12.00', listed: 1, version: 5 };
    expect(stored()).toEqual([first]);
    expect(receive(state({ version: 6, unitPrice: null, listed: false, updatedBy: 'Salma' }))).toBe(1);
    expect(stored()).toEqual([{ ...first, unit_price: null, listed: 0, version: 6 }]);
    const trail = shop.engine.listAuditEvents(shop.tenantId);
    expect(trail).toHaveLength(2);
    expect(trail[0]?.detail).toEqual({
      version: 6,
      by: 'Salma',
      at: null,
      before: { unitPrice: '12.00', listed: true },
      after: { unitPrice: null, listed: false },
    });
  });

  it('never comes from another outlet, whose entries are checked all the same', () => {
    expect(receive(state({ outletId: 'elsewhere' }))).toBe(0);
    for (const wrong of [{ unitPrice: '-1' }, { unitPrice: undefined }, { listed: 1 }, { version: 1.5 }]) {
      expect(() => receive(state(), { ...state({ outletId: 'elsewhere' }), ...wrong })).toThrow(
        'malformed outlet override "A"',
      );
    }
    expect(stored()).toEqual([]);
  });
});
