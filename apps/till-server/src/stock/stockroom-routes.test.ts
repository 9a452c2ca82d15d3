import { addDays } from '@kavru/domain/time/local-time';
import { printedLines } from '@kavru/tests/support/printed-text';
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { afterAll, expect, it } from 'vitest';
import { familyRoutes } from '../catalogue/family-routes.ts';
import { DEFAULT_PRINTER_SETTINGS, savePrinterSettings } from '../printing/settings/printer-settings.ts';
import { labelRoutes } from './label-routes.ts';
import { lotRoutes } from './lot-routes.ts';
import { replenishmentRoutes } from './replenishment-routes.ts';
import { stockRoutes } from './stock-routes.ts';

const shop = openSellingShop({ lait: '8.00', sel: '3.00', 'polo-m': '100.00', 'polo-l': '120.00' });
const till = await openTill(shop, [stockRoutes, lotRoutes, replenishmentRoutes, labelRoutes, familyRoutes]);
const printer = await startReceiptPrinter();
afterAll(() => printer.turnOff());
const ask = async (route: string, body?: object) => (await till.call(shop.owner, route, body)).body;
const today = shop.engine.businessDateNow(shop.tenantId);

it.each<[string, object | undefined, string, string]>([
  ['GET /api/stock/expiry?within=3651', undefined, 'bad_field', 'within must be a number of days'],
  ['GET /api/products/lait/lots?within=1.5', undefined, 'bad_field', 'within must be a number of days'],
  ['GET /api/lots/recall?lotId=', undefined, 'missing_field', 'lotId or lotNumber is required'],
  ['POST /api/families', { nameFr: 'Polo' }, 'bad_field', 'attributeNames must be a list'],
  [
    'GET /api/reports/families?from=2026-03-02&to=2026-03-01',
    undefined,
    'invalid_range',
    'from/to must be dates with from ≤ to',
  ],
  [
    'POST /api/labels/print',
    { productIds: Array(301).fill('none') },
    'bad_field',
    'productIds must list 1 to 300 products',
  ],
  [
    'POST /api/labels/print',
    { productIds: ['sel'] },
    'printer_not_configured',
    'no receipt printer configured',
  ],
])('refuses %s', async (route, body, error, message) => {
  expect(await ask(route, body)).toEqual({ error, message });
});

it('follows a lot from its expiry date to its recall and its buyers', async () => {
  await ask('POST /api/products/lait/stock-settings', { trackLots: 1 });
  await ask('POST /api/stock/receive', {
    productId: 'lait',
    quantity: '5',
    lotNumber: 'L1',
    expiryDate: addDays(today, 30),
  });
  expect(await ask('GET /api/stock/expiry')).toMatchObject({
    today,
    withinDays: 30,
    expiring: [{ lotNumber: 'L1' }],
  });
  expect(await ask('GET /api/stock/expiry?within=')).toMatchObject({ withinDays: 0, expiring: [] });

  const { saleId } = shop.sell([{ productId: 'lait', quantity: '2' }], [cash('16')]);
  const [{ lotId }] = (await ask(`GET /api/sales/${saleId}/lots`)).lots;
  expect((await till.call(shop.cashier, `POST /api/lots/${lotId}/recall`, { reason: 'x' })).status).toBe(403);
  expect(await ask(`POST /api/lots/${lotId}/recall`, { reason: 'listeria' })).toEqual({ ok: true });
  expect((await ask('GET /api/products/lait/lots')).lots).toMatchObject([
    { status: 'recalled', onHand: '3.000' },
  ]);
  expect((await ask('GET /api/lots/recall?lotNumber=l1')).results).toMatchObject([{ sales: [{ saleId }] }]);
});

it('keeps the settings that are not sent, and lists what is to be ordered', async () => {
  await ask('POST /api/products/sel/stock-settings', { stockMin: 4, stockMax: '10' });
  const changed = await ask('POST /api/products/sel/stock-settings', { stockMax: '', contentUnit: false });
  expect(changed).toMatchObject({ stockMin: '4.000', stockMax: null });
  await ask('POST /api/products/sel/bin', { bin: ' A3 ' });
  expect(await ask('GET /api/stock/bins')).toEqual({ bins: { sel: 'A3' } });

  expect((await ask('GET /api/stock/reorder')).groups).toMatchObject([{ lines: [{ suggested: '4.000' }] }]);
  const { headers, body } = await till.call(shop.owner, 'GET /api/stock/reorder?format=csv&delimiter=comma');
  expect(headers['content-disposition']).toContain(`"reapprovisionnement-${today}.csv"`);
  expect(body).toMatch(/;Quantité suggérée\r\nSans fournisseur;SKU-sel;sel;piece;0.000;4.000;;4.000\r\n$/);
});

it('adds the variants of a family up over several days', async () => {
  const { familyId } = await ask('POST /api/families', {
    familyId: '',
    nameFr: 'Polo',
    attributeNames: ['Taille'],
  });
  for (const [productId, Taille] of [
    ['polo-m', 38],
    ['polo-l', 40],
  ] as const) {
    await ask(`POST /api/products/${productId}/variant`, { familyId, attributes: { Taille } });
    for (const businessDate of ['2026-02-01', '2026-02-02']) {
      shop.sell([{ productId, quantity: '1' }], [cash('200')], { businessDate });
    }
  }
  expect((await ask('GET /api/reports/families?from=2026-02-01&to=2026-02-02')).rows).toEqual([
    { familyId, productId: null, nameFr: 'Polo', quantity: '4.000', total: '440.00', variants: 2 },
  ]);
  expect(await ask('GET /api/reports/families?from=2026-02-01')).toMatchObject({
    to: '2026-02-01',
    rows: [{ total: '220.00' }],
  });
  expect((await ask('POST /api/labels/preview', { productIds: ['polo-l'] })).labels).toMatchObject([
    { variant: '40' },
  ]);
});

it('prints a long run of labels in several jobs, and only once', async () => {
  savePrinterSettings(shop.config.dbPath, {
    ...DEFAULT_PRINTER_SETTINGS,
    host: printer.host,
    port: printer.port,
  });
  expect(await ask('POST /api/labels/print', { productIds: ['sel'], copies: 0 })).toMatchObject({
    printed: true,
  });
  const run = { productIds: ['sel', 'lait', 'sel'], copies: 80, jobId: 'run' };
  expect(await ask('POST /api/labels/print', run)).toMatchObject({
    printed: false,
    status: 'queued',
    error: null,
  });
  const tickets = await printer.waitForTickets(4);
  const prices = tickets.map((ticket) => printedLines(ticket).filter((line) => /^[38],00/.test(line.trim())));
  expect(prices.map((lines) => `${lines.length} × ${lines[0]?.trim()[0]}`)).toEqual([
    '1 × 3',
    '50 × 3',
    '50 × 8',
    '50 × 3',
  ]);

  await expect
    .poll(() => ask('POST /api/labels/print', run), { timeout: 10_000 })
    .toMatchObject({ jobId: 'run', printed: true });
  expect(printer.connections).toBe(4);
});
