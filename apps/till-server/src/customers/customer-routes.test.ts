import { formatLocalDateTime } from '@kavru/domain/time/local-time';
import { printedLines } from '@kavru/tests/support/printed-text';
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { insertRow } from '@kavru/tests/support/rows';
import { addCustomer, credit, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, onTestFinished, test } from 'vitest';
import { loadPrinterSettings, savePrinterSettings } from '../printing/settings/printer-settings.ts';
import { customerRoutes } from './customer-routes.ts';

async function openShop(currency?: string) {
  const shop = openSellingShop({ savon: '25' }, currency);
  addCustomer(shop, 'awa', { credit_ceiling: '500' });
  const till = await openTill(shop, [customerRoutes]);
  const repay = (body: object) => till.call(shop.cashier, 'POST /api/customers/awa/repay', body);
  return { ...shop, till, repay };
}

test('a customer is created with a phone number only when they agree to it', async () => {
  const { till, cashier } = await openShop();
  const create = async (body: object) =>
    (await till.call(cashier, 'POST /api/customers', { displayName: 'Nadia', ...body })).body;
  expect(await create({ phone: '', contactConsent: true })).toMatchObject({ phone: null });
  expect(await create({ phone: '0612345678', contactConsent: 'yes' })).toMatchObject({
    error: 'contact_consent_required',
  });
  expect(await create({ phone: '0612345678', contactConsent: true })).toMatchObject({ phone: '0612345678' });
});

test('money that a customer pays back goes into the drawer unless somebody says otherwise', async () => {
  const { till, repay, engine, owner, device, cashier } = await openShop();
  await repay({ amount: 10 });
  await repay({ amount: '5', cash: false });
  await repay({ amount: '5', method: 'cheque', reference: 77 });
  const shift = engine.closeShift({ ...owner, scope: device, countedCash: '10' });
  expect(shift).toMatchObject({ variance: '0.00' });

  expect((await repay({ amount: '10' })).body.error).toBe('no_open_shift');
  expect((await repay({ amount: '10', method: null })).body.error).toBe('invalid_value');
  const { body } = await till.call(cashier, 'GET /api/customers/awa/ledger');
  expect(body.balance).toBe('-20.00');
  expect(body.entries).toHaveLength(3);
});

test('a repayment takes the mobile money of the country', async () => {
  const { repay } = await openShop('XOF');
  const pay = (provider: string) =>
    repay({ amount: '500', method: 'mobile_money', provider, reference: 'T1' });
  expect((await pay('mtn_momo')).body.error).toBe('mobile_money_provider_not_offered');
  expect((await pay('nobody')).body.error).toBe('invalid_value');
  expect((await pay('wave')).body).toMatchObject({ kind: 'repayment', amount: '500', reference: 'wave:T1' });
});

test('a customer reads which credit note lowered the debt, and not by which id the till knows it', async () => {
  const { till, cashier, sell, takeBack } = await openShop();
  takeBack(sell([{ productId: 'savon', quantity: '1' }], [credit('25')], { customerId: 'awa' }), [[0, '1']]);

  const { body } = await till.call(cashier, 'GET /api/customers/awa/ledger');
  expect(body.entries.map((entry: { note: string | null }) => entry.note)).toContain('Retour A-000001');
  const shown = await till.call(cashier, 'GET /api/customers/awa/statement?from=2026-01-01&to=2026-01-31');
  expect(shown.body.statement.entries).toMatchObject([{ note: null }, { note: 'Retour A-000001' }]);
});

test('a statement covers this month, and each print job gives one paper', async () => {
  const shop = await openShop();
  const { till, cashier, path, engine, tenantId } = shop;
  const timeZone = 'Asia/Kolkata';
  insertRow(shop.db, 'locale_setting', { tenant_id: tenantId, time_zone: timeZone, currency: 'MAD' });
  const today = engine.businessDateNow(tenantId);
  const month = { from: `${today.slice(0, 7)}-01`, to: today };
  shop.sell([{ productId: 'savon', quantity: '1' }], [credit('25')], {
    customerId: 'awa',
    businessDate: today,
  });

  const shown = await till.call(cashier, 'GET /api/customers/awa/statement?from=&to=');
  expect(shown.body).toMatchObject({
    statement: { ...month, closingBalance: '25.00' },
    store: { name: 'Épicerie du Port' },
  });
  const backwards = await till.call(cashier, 'GET /api/customers/awa/statement?from=2999-01-01');
  expect(backwards.body.error).toBe('invalid_value');

  const print = async (jobId: string, customer = 'awa') =>
    (await till.call(cashier, `POST /api/customers/${customer}/statement/print`, { jobId })).body;
  expect((await print('a', 'nobody')).error).toBe('unknown_customer');
  expect((await print('a')).error).toBe('printer_not_configured');

  const printer = await startReceiptPrinter();
  onTestFinished(() => printer.turnOff());
  const { host, port } = printer;
  savePrinterSettings(path, { ...loadPrinterSettings(path), host, port });
  const shopClock = () => `Édité le ${formatLocalDateTime(timeZone, new Date().toISOString())}`;
  expect(await print('a')).toMatchObject({ printed: true, copy: 'duplicate', drawerOpened: false });
  await print('a');
  const before = shopClock();
  await print('b');
  const papers = await printer.waitForTickets(2);
  expect(printer.connections).toBe(2);
  expect(printedLines(papers[1]!)).toContain('RELEVÉ DE COMPTE CLIENT');
  expect([before, shopClock()]).toContain(printedLines(papers[1]!).at(-1));

  // While the printer is off, the latest one takes the place of those before it.
  await printer.turnOff();
  await print('c');
  await print('d');
  await printer.turnOn();
  expect(await print('e')).toMatchObject({ jobId: 'e', printed: true });
  expect(shop.db.all("SELECT job_id FROM print_queue WHERE status = 'queued'")).toEqual([]);
});
