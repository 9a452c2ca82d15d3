import { addProduct, of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test, vi } from 'vitest';
import { catalogueRoutes } from './catalogue-routes.ts';
import { codeRoutes } from './code-routes.ts';
import { productRoutes } from './product-routes.ts';

const PNG = Buffer.from('89504e470d0a1a0a00', 'hex');
const JPEG = Buffer.from('ffd8ffe0', 'hex');

const shop = openSellingShop({ pain: '2.00' });
const { owner, cashier, db, tenantId, device } = shop;
const till = await openTill(shop, [catalogueRoutes, codeRoutes, productRoutes]);
const listed = async (query = '') => (await till.call(cashier, `GET /api/catalogue${query}`)).body.products;
const refusal = async (route: string, body?: object) => {
  const { status, body: answer } = await till.call(owner, route, body);
  return [status, answer.error, answer.message];
};

const TEA = {
  sku: 'THE',
  nameFr: 'Thé vert',
  unit: 'piece',
  unitPrice: '12.50',
  taxCategoryName: 'vat20',
};

test('an edit of a product keeps what it does not speak of, and clears what it sends empty', async () => {
  const save = async (more: object) =>
    (await till.call(owner, 'POST /api/products', { ...TEA, ...more })).body;
  const extras = { extraBarcodes: ['111', '222'], brand: 'Atay', categoryName: 'Boissons', scaleCode: '42' };
  const image = PNG.toString('base64');
  const created = await save({ ...extras, image, unitPrice: 12.5, cartonSize: '', active: false });
  expect(created).toMatchObject({ ...extras, unitPrice: '12.5', cartonSize: null, active: false });

  const tea = async () => (await listed('?all=1')).find((product: { sku: string }) => product.sku === 'THE');
  await save({});
  const { imageHash } = created;
  expect(await tea()).toMatchObject({ ...extras, imageHash, active: true, onHand: '0.000' });

  await save({ extraBarcodes: [], brand: '', categoryName: null, scaleCode: null, image: null });
  const cleared = await tea();
  expect(cleared).toMatchObject({ extraBarcodes: [], scaleCode: null, categoryName: null, imageHash: null });
  expect(cleared).not.toHaveProperty('brand');
  expect(await refusal('POST /api/products', { ...TEA, image: '' })).toEqual([
    400,
    'missing_field',
    'image is required',
  ]);
  expect((await refusal('POST /api/products', { ...TEA, extraBarcodes: '111' }))[1]).toBe('bad_field');
});

test('a new picture shows at once, and the old address does not keep it', async () => {
  const show = async (picture: Buffer) => {
    const body = { ...TEA, sku: 'IMG', image: picture.toString('base64') };
    return (await till.call(owner, 'POST /api/products', body)).body;
  };
  const { productId, imageHash: before } = await show(PNG);
  const { imageHash: now } = await show(JPEG);
  const headersOf = async (query: string) =>
    (await till.call(cashier, `GET /api/products/${productId}/image${query}`)).headers;

  expect(await headersOf(`?v=${now}`)).toMatchObject({
    'content-type': 'image/jpeg',
    'cache-control': 'private, max-age=31536000, immutable',
    etag: `"${now}"`,
  });
  for (const query of ['', `?v=${before}`]) {
    expect(await headersOf(query)).toMatchObject({ 'cache-control': 'private, no-cache', etag: `"${now}"` });
  }
  expect((await refusal('GET /api/products/pain/image'))[1]).toBe('no_image');
});

test('an archived product leaves the selling screen', async () => {
  addProduct(shop, 'ancien', { unitPrice: '1.00', active: 0 });
  const ids = async (query: string) =>
    (await listed(query)).map((product: { productId: string }) => product.productId);
  expect(await ids('?all=true')).not.toContain('ancien');
  expect(await ids('?all=1')).toContain('ancien');
});

test('after a sale the screen reads only the stock that moved, after an edit that product, and else everything', async () => {
  const answerSince = async (version: string) =>
    (await till.call(cashier, `GET /api/catalogue?since=${version}`)).body;
  const shown = await answerSince('unknown');
  expect(shown.products.map((product: { sku: string }) => product.sku)).toContain('SKU-pain');
  expect(await answerSince(shown.version)).toEqual({ version: shown.version, stock: [] });

  shop.sell([of('pain', '3')], [cash('6.00')]);
  const sold = await answerSince(shown.version);
  expect(sold).toEqual({ version: expect.any(String), stock: [{ productId: 'pain', onHand: '-3.000' }] });
  expect(await answerSince(sold.version)).toEqual({ version: sold.version, stock: [] });

  let { version } = sold;
  const edits: [string, object][] = [
    ["UPDATE product SET unit_price = '2.50' WHERE product_id = 'pain'", { unitPrice: '2.50' }],
    [
      `INSERT INTO product_barcode (tenant_id, barcode, product_id) VALUES ('${tenantId}', '77', 'pain')`,
      { extraBarcodes: ['77'] },
    ],
    ["DELETE FROM product_barcode WHERE barcode = '77'", { extraBarcodes: [] }],
  ];
  for (const [sql, product] of edits) {
    db.run(sql);
    const answer = await answerSince(version);
    expect(answer.edited.products, sql).toMatchObject([{ productId: 'pain', onHand: '-3.000', ...product }]);
    version = answer.version;
  }
  const [{ name: taxCategoryName }] = shown.taxCategories;
  const added = { sku: 'NEUF', nameFr: 'Neuf', unit: 'piece', unitPrice: '4.00', taxCategoryName };
  const holderOfSku = async () => (await till.call(cashier, 'GET /api/products?sku=NEUF')).body.product;
  expect(await holderOfSku()).toBeNull();
  shop.engine.setProduct({ ...shop.owner, ...added, unit: 'piece', active: false });
  expect(await holderOfSku()).toMatchObject({ nameFr: 'Neuf', active: false });
  const afterSave = await answerSince(version);
  expect(afterSave.edited.products).toMatchObject([{ sku: 'NEUF', onHand: '0.000' }]);
  version = afterSave.version;

  const changes = {
    'a planned price': `INSERT INTO scheduled_price (schedule_id, tenant_id, product_id, unit_price, effective_local,
      status, version, created_by, created_at, received_at)
      VALUES ('s', '${tenantId}', 'pain', '2.75', '2100-01-01T00:00', 'scheduled', 1, '', '', '')`,
    'a stock that was counted anew': 'DELETE FROM stock_on_hand',
  };
  for (const [change, sql] of Object.entries(changes)) {
    db.run(sql);
    const answer = await answerSince(version);
    expect(answer, change).toHaveProperty('products');
    version = answer.version;
  }
  // The hour of the planned price comes without anybody writing anything.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2100-01-02T00:00:00Z') });
  const { products } = await answerSince(version);
  vi.useRealTimers();
  expect(products).toContainEqual(expect.objectContaining({ productId: 'pain', unitPrice: '2.75' }));
});

test('a category stays in its place until it is moved, and an edit brings it back', async () => {
  const save = async (body: object) => (await till.call(owner, 'POST /api/categories', body)).body;
  const { categoryId: parentId } = await save({ nameFr: 'Épicerie' });
  const { categoryId } = await save({ nameFr: 'Épices', nameAr: 'توابل', parentId, active: false });
  const edited = await save({ categoryId, nameFr: 'Épices', sortOrder: '7' });
  expect(edited).toMatchObject({ parentId, active: true, sortOrder: 7, nameAr: null });
  expect(await save({ categoryId, nameFr: 'Épices', parentId: '' })).toMatchObject({
    parentId: null,
    sortOrder: 7,
  });
  expect(await refusal('POST /api/categories', { nameFr: 'Thés', sortOrder: 'first' })).toEqual([
    400,
    'bad_field',
    'sortOrder must be a whole number',
  ]);
});

test('the layout of scale labels may come as text, but not as half a digit', async () => {
  const layout = {
    prefix: 21,
    itemStart: '2',
    itemLength: 5,
    valueStart: 7,
    valueLength: 5,
    valueDecimals: 2,
  };
  const profile = { name: 'Balance', valueKind: 'price', ...layout };
  const saved = await till.call(owner, 'POST /api/barcode-profiles', profile);
  expect(saved.body).toMatchObject({ prefix: '21', itemStart: 2, priceCheckDigit: false, active: true });
  for (const [fault, message] of [
    [{ valueKind: 'count', name: '' }, 'valueKind must be price or weight'],
    [{ itemStart: 2.5 }, 'itemStart must be a whole number'],
  ] as const) {
    const answer = await refusal('POST /api/barcode-profiles', { ...profile, ...fault });
    expect(answer).toEqual([400, 'bad_field', message]);
  }
});

test('a scanned code is a product first, then a unit in stock', async () => {
  addProduct(shop, 'perceuse', { unitPrice: '500.00', serial_tracking: 'serial' });
  for (const serial of ['AB12', '6111']) {
    const place = { tenant_id: tenantId, outlet_id: device.outletId };
    insertRow(db, 'product_serial', { ...place, product_id: 'perceuse', serial, status: 'in_stock' });
  }
  db.run("UPDATE product SET barcode = '6111' WHERE product_id = 'pain'");
  const scan = async (code: string) => (await till.call(cashier, `GET /api/scan?code=${code}`)).body;

  expect(await scan('6111')).toMatchObject({ kind: 'product', product: { productId: 'pain' } });
  expect(await scan('ab-12')).toMatchObject({
    kind: 'serial',
    serial: 'AB12',
    product: { productId: 'perceuse' },
  });
  expect((await refusal('GET /api/scan?code=%20'))[1]).toBe('unknown_code');
  expect((await refusal('GET /api/scan?code='))[1]).toBe('missing_field');
});

test('a tax category counts from today when nobody says otherwise', async () => {
  const tax = { name: 'Réduit', ratePercent: 10 };
  const { body } = await till.call(owner, 'POST /api/tax-categories', tax);
  expect(body).toMatchObject({ inclusive: true, effectiveFrom: shop.engine.businessDateNow(tenantId) });
  expect((await refusal('POST /api/tax-categories', { ...tax, effectiveFrom: '' }))[1]).toBe('missing_field');
});

test('the quick keys are those that the till can sell', async () => {
  const set = (productIds: unknown) => till.call(owner, 'POST /api/quick-keys', { productIds });
  expect((await set(['ancien', 'pain', 'pain'])).body).toEqual({ quickKeys: ['pain'] });
  expect((await set('pain')).status).toBe(400);
});
