import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { returnIn } from './returns.ts';
import { stockIn, stockOut } from './units.ts';

const IMEI = '351204770021460';
const ACCEPTED = '351204770021461';

const shop = openTestShop();
const { engine, db, tenantId, device } = shop;
const { outletId } = device;
addProduct(shop, 'bread', { unitPrice: '2.00' });
addProduct(shop, 'phone', { unitPrice: '3000.00', serial_tracking: 'imei' });
addProduct(shop, 'drill', { unitPrice: '500.00', serial_tracking: 'serial' });

const place = { tenantId, outletId, staffId: shop.owner.staffId };
const receive = (productId: string, serials: string[], at: string, more = {}) =>
  stockIn(db, { ...place, productId, serials, at, kind: 'received', ...more });

receive('phone', [IMEI, ACCEPTED], '2026-01-10T10:00:00.000Z');
receive('drill', ['AB12', 'AB-13', 'C_1%X', IMEI.slice(0, 8)], '2026-01-10T10:00:00.000Z');
receive('drill', ['AWAY'], '2026-01-10T10:00:00.000Z', { outletId: 'other' });

test('the menu for serial numbers appears with the first tracked product', () => {
  const other = openTestShop();
  addProduct(other, 'bread', { unitPrice: '2.00' });
  expect(other.engine.usesSerials(other.tenantId)).toBe(false);
  addProduct(other, 'phone', { unitPrice: '3000.00', serial_tracking: 'imei' });
  expect(other.engine.usesSerials(other.tenantId)).toBe(true);
});

test.each([
  ['bread', 'A1', 'not_tracked', 'this product is not tracked by serial number'],
  ['phone', '123', 'invalid', 'an IMEI has 15 digits, got "123"'],
  ['phone', '351204770021462', 'invalid', expect.stringContaining('fails its check digit')],
  ['drill', 'away', 'not_in_stock', 'serial number AWAY is in stock at another outlet'],
])('the till warns before it sells %s %s', (productId, serial, reason, message) => {
  const verdict = engine.checkSerialForSale({ tenantId, outletId, productId, serial });
  expect(verdict).toEqual({ ok: false, reason, message });
});

test('a unit in stock may be sold, also with an IMEI accepted before', () => {
  const sold = { tenantId, outletId, productId: 'phone', serial: `${ACCEPTED} ` };
  expect(engine.checkSerialForSale(sold)).toEqual({ ok: true, serial: ACCEPTED });
});

test('a scan finds the one unit in stock that carries the code', () => {
  const scan = (code: string) => engine.findSerialInStock({ tenantId, outletId, code });
  expect(scan('351-204-770-021-460')).toMatchObject({
    productId: 'phone',
    serial: IMEI,
    product: { sku: 'SKU-phone' },
  });
  expect(scan('ab-13')).toMatchObject({ serial: 'AB-13' });
  expect([scan(' '), scan('AWAY'), scan('AB')]).toEqual([null, null, null]);
  receive('drill', ['TWIN'], '2026-01-10T10:00:00.000Z');
  insertRow(db, 'product_serial', {
    tenant_id: tenantId,
    outlet_id: outletId,
    product_id: 'phone',
    serial: 'TWIN',
    status: 'in_stock',
  });
  expect(scan('twin')).toBeNull();
  db.run("DELETE FROM product_serial WHERE product_id = 'phone' AND serial = 'TWIN'");
});

test('a false IMEI is marked in the list of the units', () => {
  const list = engine.listSerials({ tenantId, outletId, productId: 'phone' });
  expect(list.map((unit) => [unit.serial, unit.imeiUnverified, 'imeiUnverified' in unit])).toEqual([
    [IMEI, undefined, false],
    [ACCEPTED, true, true],
  ]);
  expect(() => engine.listSerials({ tenantId, outletId, productId: 'none' })).toThrow('not found');
});

test.each([
  ['ab12', ['AB12']],
  ['B1', []],
  ['ab-12', ['AB12']],
  ['35120477', ['35120477']],
  ['5120477', ['35120477', IMEI, ACCEPTED]],
  ['_1%X', ['C_1%X']],
  ['%%%%', []],
  ['', []],
])('a search for %j finds %j', (query, serials) => {
  expect(engine.lookupSerials({ tenantId, query }).map((unit) => unit.serial)).toEqual(serials);
});

test('a search tells where a unit came from, who bought it, and how long its warranty lasts', () => {
  const supplier = { supplierId: 'acme', supplierName: 'Acme', documentNumber: 'R-1' };
  receive('drill', ['W1'], '2026-01-10T10:00:00.000Z', supplier);
  insertRow(db, 'customer', { customer_id: 'c1', tenant_id: tenantId, display_name: 'Amina' });
  insertRow(db, 'sale', {
    sale_id: 's1',
    tenant_id: tenantId,
    receipt_number: 'T-1',
    business_date: '2026-01-31',
    posted_at: '2026-01-31T10:00:00.000Z',
    loyalty_customer_id: 'c1',
  });
  const sale = {
    ...place,
    productId: 'drill',
    serials: ['W1'],
    at: '2026-01-31T10:00:00.000Z',
    saleId: 's1',
  };
  stockOut(db, { ...sale, kind: 'sold', saleLineId: 'l1', warrantyEndsOn: '2027-01-31' });

  const found = (today: string) => engine.lookupSerials({ tenantId, query: 'w1', today })[0]!;
  expect(found('2027-01-31')).toMatchObject({
    sku: 'SKU-drill',
    tracking: 'serial',
    imeiUnverified: false,
    status: 'sold',
    purchase: { ...supplier, occurredAt: '2026-01-10T10:00:00.000Z', businessDate: null },
    sale: {
      saleId: 's1',
      receiptNumber: 'T-1',
      businessDate: '2026-01-31',
      customerId: 'c1',
      customerName: 'Amina',
    },
    warrantyEndsOn: '2027-01-31',
    warrantyStatus: 'active',
  });
  expect(found('2027-02-01').warrantyStatus).toBe('expired');

  const at = '2026-02-02T10:00:00.000Z';
  returnIn(db, { ...sale, at, kind: 'returned', returnId: 'r1', originalLineId: 'l1', returnLineId: 'rl1' });
  const back = found('2026-02-03');
  expect(back).toMatchObject({
    status: 'in_stock',
    sale: null,
    warrantyEndsOn: null,
    warrantyStatus: 'none',
  });
  expect(back.history.map((event) => event.kind)).toEqual(['received', 'sold', 'returned']);
});
