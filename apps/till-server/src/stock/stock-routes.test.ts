import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { serialRoutes } from '../serials/serial-routes.ts';
import { stockRoutes } from './stock-routes.ts';

const shop = openSellingShop({ farine: '8.00' });
const { owner, db, tenantId } = shop;
addProduct(shop, 'phone', { unitPrice: '3000.00', serial_tracking: 'imei' });
const till = await openTill(shop, [stockRoutes, serialRoutes]);

const IMEI = '351204770021460';
const WRONG_IMEI = '351204770021461';

const refusal = async (route: string, body?: object) => {
  const { status, body: answer } = await till.call(owner, route, body);
  return { status, code: answer.error, message: answer.message };
};

test('fields that a form leaves empty are as if they were not sent', async () => {
  const empty = { unitCost: '', supplierId: '', note: '', lotNumber: '', expiryDate: '', serials: null };
  const received = await till.call(owner, 'POST /api/stock/receive', {
    productId: 'farine',
    quantity: 12.5,
    ...empty,
  });
  expect(received.body).toMatchObject({ quantityDelta: '12.500', unitCost: null, supplierId: null });
  const adjusted = await till.call(owner, 'POST /api/stock/adjust', {
    productId: 'farine',
    quantityDelta: '-0.5',
    reason: 'waste',
    lotId: '',
  });
  expect(adjusted.status).toBe(200);

  const { body } = await till.call(owner, 'GET /api/stock/farine/movements');
  expect(body.onHand).toBe('12.000');
  expect(body.movements.map((movement: { reason: string }) => movement.reason)).toEqual(['waste', 'receipt']);
});

test('a café counts its ingredients on their sheet, whatever else the request says', async () => {
  addProduct(shop, 'lait', { unitPrice: '9.00' });
  insertRow(db, 'cafe_ingredient', { product_id: 'lait', tenant_id: tenantId });
  const adjust = (reason: string) => refusal('POST /api/stock/adjust', { productId: 'lait', reason });

  expect((await adjust('count')).message).toBe('quantityDelta is required');
  insertRow(db, 'cafe_setting', { tenant_id: tenantId, enabled: 1 });
  expect(await adjust('count')).toMatchObject({ status: 409, code: 'ingredient_count_required' });
  expect((await adjust('damage')).message).toBe('quantityDelta is required');
  expect((await adjust('theft')).message).toBe('reason must be count, waste or damage');
  db.run("UPDATE cafe_ingredient SET archived_at = '2026-01-05'");
  expect((await adjust('count')).message).toBe('quantityDelta is required');
});

test('units come in by their numbers, and are found again', async () => {
  const phones = { productId: 'phone', quantity: '2', serials: [IMEI, WRONG_IMEI] };
  expect((await refusal('POST /api/stock/receive', phones)).code).toBe('imei_check_digit');
  const imeiOverride = { reason: 'étiquette du fournisseur' };
  expect((await till.call(owner, 'POST /api/stock/receive', { ...phones, imeiOverride })).status).toBe(200);

  const check = async (serial: unknown) =>
    (await till.call(owner, 'POST /api/serials/check', { productId: 'phone', serial })).body;
  expect(await check(IMEI)).toEqual({ ok: true, serial: IMEI });
  expect(await check('351204770021478')).toMatchObject({ ok: false, reason: 'not_in_stock' });
  expect(await check(Number(IMEI))).toMatchObject({ message: 'productId and serial are required' });

  const inStock = await till.call(owner, 'GET /api/products/phone/serials');
  expect(inStock.body).toMatchObject({
    onHand: '2.000',
    serials: [{ serial: IMEI }, { serial: WRONG_IMEI }],
  });
  const found = await till.call(owner, `GET /api/serials/lookup?q=${IMEI.split('').join('%20%20%20')}`);
  expect(found.body).toMatchObject({ results: [{ serial: IMEI }], today: expect.any(String) });
});

test('a count of units leaves what is on the shelf', async () => {
  const count = (serials: unknown) =>
    till.call(owner, 'POST /api/products/phone/serial-count', { serials, note: ' ' });
  expect((await count([IMEI])).body).toMatchObject({ removed: [WRONG_IMEI], onHandAfter: '1.000' });
  expect((await count([IMEI])).body).toMatchObject({ movement: null });
  expect((await count([Number(IMEI)])).body.message).toBe('serials must be a list of text');
});

test.each([
  ['lookup?q=%20', 'q (a serial number) is required'],
  [`lookup?q=${'1'.repeat(81)}`, 'a serial number has at most 64 characters'],
])('/api/serials/%s is refused', async (query, message) => {
  expect(await refusal(`GET /api/serials/${query}`)).toMatchObject({ status: 400, message });
});
