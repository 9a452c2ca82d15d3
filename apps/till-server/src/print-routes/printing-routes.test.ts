import { randomUUID } from 'node:crypto';
import { printedLines } from '@kavru/tests/support/printed-text';
import { type ReceiptPrinter, startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { card, cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { afterEach, expect, test } from 'vitest';
import {
  loadPrinterSettings,
  type PrinterSettings,
  savePrinterSettings,
} from '../printing/settings/printer-settings.ts';
import { readSettingsFile } from '../printing/settings/settings-file.ts';
import { printJobRoutes } from './print-job-routes.ts';
import { printingRoutes } from './printing-routes.ts';

const MINUTE = 60_000;
const OPEN_DRAWER = Buffer.from([0x1b, 0x70, 0, 25, 250]);

const closing: (() => unknown)[] = [];
afterEach(async () => {
  for (const close of closing.splice(0)) await close();
});

async function openShop(printing: Partial<PrinterSettings> | null = {}, currency?: string) {
  const shop = openSellingShop({ savon: '25' }, currency);
  const till = await openTill(shop, [printingRoutes, printJobRoutes]);
  const printer = await startReceiptPrinter();
  closing.push(printer.turnOff);
  if (printing) {
    const { host, port } = printer;
    savePrinterSettings(shop.path, { ...loadPrinterSettings(shop.path), host, port, ...printing });
  }
  const postedAgo = (table: 'sale' | 'return', id: string, ms: number) => {
    const at = new Date(Date.now() - ms).toISOString();
    shop.db.run(`UPDATE "${table}" SET posted_at = ? WHERE ${table}_id = ?`, at, id);
  };
  return { ...shop, till, printer, postedAgo, sellSoap: (tender = cash('30')) => shop.sell(SOAP, [tender]) };
}

const SOAP = [{ productId: 'savon', quantity: '1' }];

async function lastTicket(printer: ReceiptPrinter, count: number): Promise<Buffer> {
  return (await printer.waitForTickets(count))[count - 1]!;
}

test('the first receipt after a sale is the original and opens the drawer, the next are duplicates', async () => {
  const { till, cashier, printer, sellSoap, postedAgo } = await openShop({ openDrawerOnCash: true });
  const { saleId, receiptNumber } = sellSoap();
  const print = async (body = {}) => (await till.call(cashier, `POST /api/sales/${saleId}/print`, body)).body;

  const original = await print({ copy: 'original', jobId: 'first' });
  expect(original).toEqual({
    jobId: 'first',
    status: 'printed',
    printed: true,
    copy: 'original',
    drawerOpened: true,
    error: null,
  });
  const receipt = await lastTicket(printer, 1);
  expect(receipt.includes(OPEN_DRAWER)).toBe(true);
  expect(printedLines(receipt)).toEqual(
    expect.arrayContaining(['Épicerie du Port', 'Caissier : Test owner']),
  );
  expect(printedLines(receipt).join('\n')).toContain(receiptNumber);

  expect(await print({ copy: 'original' })).toMatchObject({ copy: 'duplicate', drawerOpened: false });
  expect((await lastTicket(printer, 2)).includes(OPEN_DRAWER)).toBe(false);
  expect(await print({ copy: 'original', jobId: 'first' })).toEqual(original);
  expect(printer.connections).toBe(2);

  const { saleId: olderId } = sellSoap();
  postedAgo('sale', olderId, 10 * MINUTE);
  const older = await till.call(cashier, `POST /api/sales/${olderId}/print`, { copy: 'original' });
  expect(older.body.copy).toBe('duplicate');
});

test('the receipt of a sale of another till is a duplicate here, and its cash is not in this drawer', async () => {
  const { till, cashier, db, sellSoap } = await openShop({ openDrawerOnCash: true });
  const { saleId } = sellSoap();
  db.run("UPDATE sale SET tenant_id = tenant_id || '#ref' WHERE sale_id = ?", saleId);
  const { body } = await till.call(cashier, `POST /api/sales/${saleId}/print`, { copy: 'original' });
  expect(body).toMatchObject({ printed: true, copy: 'duplicate', drawerOpened: false });
  expect((await till.call(cashier, 'POST /api/drawer/open', { saleId })).status).toBe(403);
});

test('a receipt paid without cash leaves the drawer closed, in every currency', async () => {
  for (const currency of ['MAD', 'XOF']) {
    const { till, cashier, sellSoap } = await openShop({ openDrawerOnCash: true }, currency);
    const sale = sellSoap(card('25'));
    const { body } = await till.call(cashier, `POST /api/sales/${sale.saleId}/print`, { copy: 'original' });
    expect(body).toMatchObject({ printed: true, copy: 'original', drawerOpened: false });
  }
});

test('a credit note is printed once as the original', async () => {
  const { till, cashier, printer, takeBack, sellSoap } = await openShop({ paperWidth: 58 });
  const posted = takeBack(sellSoap(), [[0, '1']]);
  const print = () => till.call(cashier, `POST /api/returns/${posted.returnId}/print`, { copy: 'original' });

  expect((await print()).body).toMatchObject({ printed: true, copy: 'original', drawerOpened: false });
  expect((await print()).body.copy).toBe('duplicate');
  const [original, duplicate] = (await printer.waitForTickets(2)).map(printedLines);
  expect(original).toEqual(expect.arrayContaining(['AVOIR', 'savon', 'Motif : trop petit', '-'.repeat(32)]));
  expect(duplicate!.join()).toContain('DUPLICATA');
});

test('a receipt for a printer that is off waits, and a person can retry or cancel it', async () => {
  const { till, cashier, printer, sellSoap } = await openShop();
  await printer.turnOff();
  const print = async () =>
    (await till.call(cashier, `POST /api/sales/${sellSoap().saleId}/print`, { copy: 'original' })).body;

  const waiting = await print();
  expect(waiting).toMatchObject({ status: 'queued', printed: false, error: 'printer_unreachable' });
  const unwanted = await print();
  const cancel = `POST /api/print-jobs/${unwanted.jobId}/cancel`;
  expect((await till.call(cashier, cancel)).body).toMatchObject({
    status: 'cancelled',
    cancelReason: 'user',
  });

  await printer.turnOn();
  const retried = await till.call(cashier, `POST /api/print-jobs/${waiting.jobId}/retry`);
  expect(retried.body).toMatchObject({ jobId: waiting.jobId, status: 'printed', copy: 'original' });
  expect((await till.call(cashier, cancel.replace('cancel', 'retry'))).body.status).toBe('cancelled');
  expect(await printer.waitForTickets(1)).toHaveLength(1);

  const { jobs } = (await till.call(cashier, 'GET /api/print-jobs?kind=&destination=receipt')).body;
  expect(jobs.map((job: { jobId: string }) => job.jobId)).toEqual([unwanted.jobId, waiting.jobId]);
  expect((await till.call(cashier, 'POST /api/print-jobs/unknown/retry')).status).toBe(404);
  expect((await till.call(cashier, 'POST /api/print-jobs/unknown/cancel')).status).toBe(404);
});

test('however often a receipt is asked for while the printer is off, one comes out', async () => {
  const { till, cashier, printer, sellSoap, takeBack } = await openShop({ openDrawerOnCash: true });
  const sale = sellSoap();
  const { returnId } = takeBack(sale, [[0, '1']]);
  await printer.turnOff();
  const print = async (document: string, copy?: string) =>
    (await till.call(cashier, `POST /api/${document}/print`, { copy, jobId: randomUUID() })).body;
  const receipt = `sales/${sale.saleId}`;
  const first = await print(receipt, 'original');
  for (const copy of ['duplicate', 'duplicate', undefined]) {
    expect(await print(receipt, copy)).toMatchObject({
      jobId: first.jobId,
      copy: 'original',
      printed: false,
    });
  }
  await print(`returns/${returnId}`, 'original');
  await print(`returns/${returnId}`);

  await printer.turnOn();
  expect(await print(receipt)).toMatchObject({ jobId: first.jobId, printed: true, drawerOpened: true });
  await print(`returns/${returnId}`);
  expect(printer.connections).toBe(2);
  expect(await print(receipt)).toMatchObject({ copy: 'duplicate', printed: true });
  expect(await printer.waitForTickets(3)).toHaveLength(3);
});

test('a receipt that comes out late leaves the drawer shut', async () => {
  const { till, cashier, printer, sellSoap, db } = await openShop({ openDrawerOnCash: true });
  await printer.turnOff();
  const late = async (ms: number) => {
    const path = `POST /api/sales/${sellSoap().saleId}/print`;
    const { jobId } = (await till.call(cashier, path, { copy: 'original' })).body;
    db.run(
      'UPDATE print_queue SET created_at = ? WHERE job_id = ?',
      new Date(Date.now() - ms).toISOString(),
      jobId,
    );
    return () => till.call(cashier, `POST /api/print-jobs/${jobId}/retry`);
  };
  const retries = [await late(9 * MINUTE), await late(10 * MINUTE)];

  await printer.turnOn();
  const jobs = [];
  for (const retry of retries) jobs.push((await retry()).body);
  expect(jobs.map(({ status, drawer }) => [status, drawer])).toEqual([
    ['printed', true],
    ['printed', false],
  ]);
  const papers = await printer.waitForTickets(2);
  expect(papers.map((paper) => paper.includes(OPEN_DRAWER))).toEqual([true, false]);
  expect(printedLines(papers[1]!)[0]).toBe(printedLines(papers[0]!)[0]);
});

test('without a receipt printer nothing is queued', async () => {
  const { till, cashier, owner, sellSoap } = await openShop(null);
  const { saleId } = sellSoap();
  for (const [caller, route] of [
    [cashier, `POST /api/sales/${saleId}/print`],
    [owner, 'POST /api/drawer/open'],
    [owner, 'POST /api/printer/test'],
  ] as const) {
    const { status, body } = await till.call(caller, route);
    expect([status, body.error]).toEqual([409, 'printer_not_configured']);
  }
  expect((await till.call(cashier, 'GET /api/print-jobs')).body).toEqual({ jobs: [] });
  expect((await till.call(cashier, 'POST /api/sales/unknown/print')).body.error).toBe('sale_not_found');
  expect((await till.call(cashier, 'POST /api/returns/unknown/print')).body.error).toBe('return_not_found');
});

test('a cashier opens the drawer only for a cash sale of the last two minutes', async () => {
  const { till, cashier, owner, printer, sellSoap, postedAgo } = await openShop();
  const [recent, old] = [sellSoap(), sellSoap()];
  postedAgo('sale', recent.saleId, 1.5 * MINUTE);
  postedAgo('sale', old.saleId, 2 * MINUTE);

  const open = async (caller: typeof cashier, saleId?: string) =>
    (await till.call(caller, 'POST /api/drawer/open', { saleId })).status;
  expect(await open(cashier, recent.saleId)).toBe(200);
  expect(await open(owner)).toBe(200);
  const beforeClockWasSetBack = sellSoap();
  postedAgo('sale', beforeClockWasSetBack.saleId, -60 * MINUTE);
  expect(await open(cashier, beforeClockWasSetBack.saleId)).toBe(403);
  for (const saleId of [old.saleId, sellSoap(card('25')).saleId, 'unknown', undefined]) {
    expect(await open(cashier, saleId)).toBe(403);
  }
  const pulse = Buffer.concat([Buffer.from([0x1b, 0x40, 0x1b, 0x74, 19]), OPEN_DRAWER]);
  expect(await printer.waitForTickets(2)).toEqual([pulse, pulse]);
});

test('the test page shows the paper width, and remembers which printer was seen to work', async () => {
  const { till, owner, cashier, printer, path } = await openShop({ paperWidth: 58, autoPrint: true });
  expect((await till.call(cashier, 'GET /api/printer')).body).toEqual({
    configured: true,
    paperWidth: 58,
    autoPrint: true,
    openDrawerOnCash: false,
  });

  expect((await till.call(owner, 'POST /api/printer/test')).body).toEqual({ printed: true });
  expect(printedLines(await lastTicket(printer, 1))).toEqual([
    'Épicerie du Port',
    "Test d'impression Kavru",
    'éèêàçù ÉÈÀÇ « » € °',
    '-'.repeat(32),
    'Largeur : 58 mm (32 caractères)',
  ]);
  const tested = { host: printer.host, port: printer.port, staffId: owner.staffId, at: expect.any(String) };
  expect(readSettingsFile(path).firstDay).toEqual({
    printerTest: tested,
    noPrinter: null,
    completedAt: null,
  });

  await printer.turnOff();
  const failed = await till.call(owner, 'POST /api/printer/test');
  expect(failed.status).toBe(502);
  expect(failed.body).toMatchObject({ error: 'printer_unreachable', reason: 'test_page' });
});
