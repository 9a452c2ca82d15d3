import { createHash } from 'node:crypto';
import { saveDeviceCredential } from '@kavru/checkout-cli/device-credential';
import { atOnce } from '@kavru/checkout-engine/slices';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { startScriptedCloud } from '@kavru/tests/support/cloud/scripted-cloud';
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { insertRow } from '@kavru/tests/support/rows';
import { addCustomer, cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import type { TestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { afterAll, expect, it } from 'vitest';
import { writeBackupSet } from '../backups/backup-sets.ts';
import type { Till } from '../http/route-context.ts';
import {
  DEFAULT_KITCHEN_SETTINGS,
  newStationSettings,
  saveKitchenSettings,
} from '../printing/settings/kitchen-settings.ts';
import { DEFAULT_PRINTER_SETTINGS, savePrinterSettings } from '../printing/settings/printer-settings.ts';
import { buildDiagnosticBundle } from './bundle.ts';
import { diagnosticRoutes } from './diagnostic-routes.ts';
import { recordError } from './error-log.ts';
import { healthSnapshot } from './health.ts';
import { cloudDateProbe, defaultProbes } from './health-probes.ts';
import { printErrorCode } from './kitchen-figures.ts';

const HOUR_MS = 3_600_000;
const UPLOAD = 'POST /v1/support/bundles';
const cloud = await startScriptedCloud();
const printer = await startReceiptPrinter();
afterAll(() => Promise.all([cloud.turnOff(), printer.turnOff()]));

async function tillOf(shop: TestShop) {
  const world = { now: Date.now(), cloudNow: null as number | null, freeDisk: null as number | null };
  const probes = {
    ...defaultProbes(''),
    now: () => world.now,
    freeDisk: () => world.freeDisk,
    cloudDate: async () => world.cloudNow,
  };
  let running: Till;
  const routes = (till: Till) => {
    running = till;
    return diagnosticRoutes(till, probes);
  };
  const till = await openTill(shop, [routes], { cloudUrl: cloud.url });
  const ask = async (route: string, body?: object) => (await till.call(shop.owner, route, body)).body;
  return { world, probes, ask, running: running! };
}

it('gives each area its level', async () => {
  const shop = openSellingShop({ tea: '10.00' });
  const { world, ask, running } = await tillOf(shop);
  const levels = async () => {
    const health = await ask('GET /api/health');
    return ['storage', 'backup', 'sync', 'printer', 'clock'].map((area) => health[area].level).join(' ');
  };
  expect(await levels()).toBe('ok warn ok unknown unknown');
  expect(await ask('GET /api/health')).not.toHaveProperty('kds');

  shop.sell([{ productId: 'tea', quantity: '1' }], [cash('10')]);
  await writeBackupSet(shop.config, running.backupsFolder);
  savePrinterSettings(shop.config.dbPath, {
    ...DEFAULT_PRINTER_SETTINGS,
    host: printer.host,
    port: printer.port,
  });
  running.sync.connection = 'offline';
  world.now += 23 * HOUR_MS;
  world.cloudNow = world.now + 120_000;
  expect(await levels()).toBe('ok ok warn ok ok');

  savePrinterSettings(shop.config.dbPath, { ...DEFAULT_PRINTER_SETTINGS, host: printer.host, port: 1 });
  running.sync.connection = 'rejected';
  world.now += 2 * HOUR_MS;
  world.cloudNow = world.now + 120_001;
  world.freeDisk = 1000;
  expect(await levels()).toBe('warn warn bad bad warn');
});

it('asks the cloud for its time once a minute, whatever it answers', async () => {
  let elapsed = 0;
  const probe = cloudDateProbe(cloud.url, () => elapsed);
  const date = 'Thu, 15 Jan 2026 11:00:00 GMT';
  cloud.next('GET /v1/health', { status: 404, headers: { date } }, { lost: 'answer' });
  const seen = [];
  for (elapsed of [0, 30_000, 60_000, 90_000]) seen.push(await probe());
  expect(seen).toEqual([Date.parse(date), Date.parse(date) + 30_000, null, null]);
  expect(cloud.requestsTo('GET /v1/health')).toHaveLength(2);
});

it('tells support about the kitchen, and nothing about people and addresses', async () => {
  const shop = openCafeShop();
  const { db, tenantId, config } = shop;
  const { ask, probes, running } = await tillOf(shop);
  const cuisine = {
    ...newStationSettings('cuisine'),
    enabled: true,
    label: 'CHEZ ZOHRA',
    host: printer.host,
    port: printer.port,
  };
  const bar = { ...newStationSettings('bar'), enabled: true };
  saveKitchenSettings(config.dbPath, { ...DEFAULT_KITCHEN_SETTINGS, stations: { cuisine, bar } });
  expect((await ask('GET /api/health')).stations).toMatchObject([
    { label: 'CHEZ ZOHRA', reachable: true, route: 'printer', level: 'ok' },
    { configured: false, reachable: null, level: 'bad' },
  ]);

  addCustomer(shop, 'c1', { display_name: 'Nadia "Tazi"' });
  const { orderId } = shop.send().order;
  recordError('POST /api/x', new Error(`nadia "tazi" of ${tenantId}`));
  db.run('UPDATE outbox SET last_error = ?', `Nadia "Tazi" in ${orderId}`);
  const failed = {
    status: 'failed',
    document_kind: 'receipt',
    copy: 'duplicate',
    last_error: 'printer 10.0.0.9: ECONNREFUSED',
  };
  insertRow(db, 'print_queue', { ...failed, tenant_id: tenantId, created_at: new Date().toISOString() });
  const { content, sha256 } = await ask('POST /api/diagnostics', {});
  expect(createHash('sha256').update(content).digest('hex')).toBe(sha256);
  for (const secret of ['tazi', 'zohra', printer.host, tenantId, config.deviceId]) {
    expect(content.toLowerCase()).not.toContain(secret);
  }
  const bundle = JSON.parse(content);
  expect(bundle.outbox.recent[0].lastError).toBe(`[nom] in ${orderId}`);
  expect(bundle.kds.routes).toEqual({ cuisine: 'printer', bar: 'printer' });
  expect(bundle.kitchenQueue).toMatchObject({
    undelivered: expect.arrayContaining([expect.objectContaining({ station: 'cuisine', count: 1 })]),
    printQueue: { receipt: { queued: 0, failed24h: 1, errors: { ECONNREFUSED: 1 } } },
    openOrders: { count: 1 },
  });

  const ofDigits = { ...running, config: { ...config, deviceId: '12345678-aaaa' } };
  const device = { deviceId: '12345678…' };
  const health = await healthSnapshot(ofDigits, probes);
  expect(atOnce(buildDiagnosticBundle(ofDigits, health, 0))).toMatchObject({ device, health: { device } });
});

it.each([
  [' printer_timeout ', 'printer_timeout'],
  ['interrupted while recording the print outcome', 'outcome_not_recorded'],
  ['interrupted while printing — check', 'interrupted'],
  ['no receipt printer configured', 'autre'],
])('counts "%s" as %s', (message, code) => {
  expect(printErrorCode(message)).toBe(code);
});

it('sends exactly what the owner agreed to, and keeps it until the cloud has it', async () => {
  const shop = openSellingShop();
  const { ask, world } = await tillOf(shop);
  const { id, sha256, content } = await ask('POST /api/diagnostics', {});
  const upload = (body: object = { consent: true, sha256 }, of = id) =>
    ask(`POST /api/diagnostics/${of}/upload`, body);
  expect((await upload({ consent: 'true', sha256 }, 'unknown')).error).toBe('consent_required');
  expect((await upload({ consent: true, sha256: 'other' })).error).toBe('diagnostic_changed');
  expect((await upload()).error).toBe('device_rejected');
  expect(cloud.requestsTo(UPLOAD)).toEqual([]);

  saveDeviceCredential(shop.config.dbPath, { deviceId: 'd', secret: 's' });
  const receipt = { bundleId: 'b1', expiresAt: '2026-02-01T00:00:00.000Z' };
  cloud.next(
    UPLOAD,
    { status: 403 },
    { status: 500 },
    { body: '<html>' },
    { lost: 'request' },
    { body: receipt },
  );
  for (const error of ['device_rejected', 'cloud_error', 'cloud_error', 'cloud_unreachable']) {
    expect((await upload()).error).toBe(error);
  }
  expect(await ask(`GET /api/diagnostics/${id}/download`)).toEqual(JSON.parse(content));
  expect(await upload()).toEqual({ uploaded: true, ...receipt });
  expect(cloud.requestsTo(UPLOAD).at(-1)).toMatchObject({
    headers: { authorization: 'Bearer d.s' },
    body: { sha256, bundle: content },
  });
  expect((await ask(`GET /api/diagnostics/${id}/download`)).error).toBe('diagnostic_expired');

  const later = await ask('POST /api/diagnostics', {});
  world.now += 31 * 60_000;
  expect((await upload({ consent: true, sha256: later.sha256 }, later.id)).error).toBe('diagnostic_expired');
});
