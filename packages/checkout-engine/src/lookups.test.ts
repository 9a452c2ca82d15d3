import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { groupPricingCustomer } from './customers/price-groups.ts';
import { postedDocumentCount } from './lookups.ts';
import { getOpenShiftId } from './shifts/open-shift.ts';

it('counts only what was posted on this till', () => {
  const { engine, db, tenantId } = openTestShop();
  for (const sale_id of ['a', 'b', 'c'])
    insertRow(db, 'sale', { sale_id, tenant_id: tenantId, checkout_id: sale_id });
  insertRow(db, 'sale', { tenant_id: `${tenantId}#ref` });
  insertRow(db, 'return', { tenant_id: tenantId, original_sale_id: 'a' });
  expect(postedDocumentCount(engine.db, tenantId)).toBe(4);
});

it('reads the stock of a product that was never moved as zero', () => {
  const { engine, db, tenantId, device } = openTestShop();
  const place = { tenant_id: tenantId, outlet_id: device.outletId };
  insertRow(db, 'stock_on_hand', { ...place, product_id: 'p', on_hand_milli: -1500 });
  expect(engine.getStockOnHand(tenantId, device.outletId, 'p')).toBe('-1.500');
  expect(engine.getStockOnHand(tenantId, device.outletId, 'q')).toBe('0.000');
});

it('gives group prices only to active customers, and never in a café', () => {
  const { engine, db, tenantId } = openTestShop();
  insertRow(db, 'customer', { customer_id: 'active', tenant_id: tenantId });
  insertRow(db, 'customer', { customer_id: 'archived', tenant_id: tenantId, active: 0 });
  const priced = (customerId: string | null) => groupPricingCustomer(engine.db, tenantId, customerId);
  expect(['active', 'archived', 'unknown', null].map(priced)).toEqual(['active', null, null, null]);
  insertRow(db, 'cafe_setting', { tenant_id: tenantId, enabled: 1 });
  expect(priced('active')).toBeNull();
});

it('finds the open shift of this register, not that of the one beside it', () => {
  const { engine, db, tenantId, device } = openTestShop();
  insertRow(db, 'register_shift', { shift_id: 'other', tenant_id: tenantId, register_id: 'beside' });
  expect(getOpenShiftId(engine.db, tenantId, device.registerId)).toBeNull();
  const register = { tenant_id: tenantId, register_id: device.registerId };
  insertRow(db, 'register_shift', { shift_id: 'closed', ...register, status: 'closed' });
  insertRow(db, 'register_shift', { shift_id: 'open', ...register });
  expect(getOpenShiftId(engine.db, tenantId, device.registerId)).toBe('open');
});
