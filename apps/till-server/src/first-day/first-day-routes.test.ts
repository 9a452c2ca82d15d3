import { writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createSampleCatalogue } from '@kavru/checkout-cli/provisioning/starter-catalogue';
import { addProduct } from '@kavru/tests/support/catalogue';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import type { TestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, it } from 'vitest';
import { DEFAULT_PRINTER_SETTINGS, savePrinterSettings } from '../printing/settings/printer-settings.ts';
import { recordPrinterTest } from './first-day-record.ts';
import { firstDayRoutes, onboardingRoutes } from './first-day-routes.ts';
import { ONBOARDING_STEPS } from './onboarding.ts';

async function tillOf(shop: TestShop) {
  const till = await openTill(shop, [firstDayRoutes, onboardingRoutes]);
  const ask = async (route: string, body?: object) => (await till.call(shop.owner, route, body)).body;
  const step = async (id: string) =>
    (await ask('GET /api/first-day')).steps.find((one: { id: string }) => one.id === id);
  const setUp = (ids: Record<string, string>, host: string | null = null) => {
    const header = { address: '1 rue du Port', phone: null, footer: null, ids };
    savePrinterSettings(shop.config.dbPath, { ...DEFAULT_PRINTER_SETTINGS, host, header });
  };
  return { ask, step, setUp };
}

it('opens the guide by itself until somebody has seen it, and remembers its marks', async () => {
  const shop = openSellingShop();
  const { ask } = await tillOf(shop);
  expect((await ask('POST /api/onboarding/steps/lunch', {})).error).toBe('unknown_step');
  expect((await ask('POST /api/onboarding/steps/float', { status: 'later' })).message).toBe(
    'status must be done or skipped',
  );
  expect((await ask('GET /api/onboarding')).autoStart).toBe(true);
  writeFileSync(join(dirname(shop.config.dbPath), 'onboarding.json'), '{"steps');
  expect(await ask('GET /api/onboarding')).toMatchObject({ autoStart: false, startedAt: null });

  const marks = [];
  for (const step of [...ONBOARDING_STEPS.toReversed(), 'taxes']) {
    marks.push((await ask(`POST /api/onboarding/steps/${step}`, { status: 'skipped' })).completedAt);
  }
  expect(marks.slice(5)).toEqual([null, expect.any(String), marks[6]]);
  expect((await ask('POST /api/onboarding/dismiss', {})).dismissedAt).toEqual(expect.any(String));
  expect(await ask('POST /api/onboarding/reset', {})).toMatchObject({
    steps: ONBOARDING_STEPS.map((id) => ({ id, status: null, at: null })),
    completedAt: null,
    dismissedAt: null,
  });
});

it('ticks the first day as the shop gets under way, and for good', async () => {
  const shop = openSellingShop({ a: '1.00', b: '1.00', c: '1.00', d: '1.00' });
  const { engine, db, owner, tenantId, config } = shop;
  const { ask, step, setUp } = await tillOf(shop);
  createSampleCatalogue(engine, tenantId, 'placeholder');
  expect(await ask('GET /api/first-day')).toMatchObject({
    hidden: null,
    done: 0,
    steps: [
      { missing: ['address', 'ice', 'taxId', 'rc'] },
      { own: 4 },
      { active: 7, onPlaceholderRate: 3 },
      { how: 'none' },
      {},
      {},
    ],
  });

  setUp({ ice: '12345678901234', if: '1' }, 'one');
  recordPrinterTest(
    config.dbPath,
    { host: 'one', port: 9100, staffId: owner.staffId },
    '2026-01-01T00:00:00.000Z',
  );
  expect([await step('identity'), await step('printer')]).toMatchObject([
    { iceInvalid: true },
    { how: 'tested' },
  ]);
  setUp({ ice: '12345 67890 12345', if: '1' }, 'another');
  expect(await step('printer')).toMatchObject({ how: 'untested', done: false });
  await ask('POST /api/first-day/no-printer', { noPrinter: true });
  expect(await step('printer')).toMatchObject({
    how: 'no_printer',
    noPrinter: { staffName: expect.any(String) },
  });

  engine.setDocumentSettings({ ...owner, settings: { rc: '123' } });
  addProduct(shop, 'e', { unitPrice: '1.00' });
  db.run("UPDATE product SET active = 0 WHERE tax_category_id = 'placeholder'");
  for (const count of [1, 2]) {
    shop.sell([{ productId: 'a', quantity: '1' }], [cash('1')]);
    expect(await step('sale')).toMatchObject({ count });
  }
  expect((await ask('GET /api/onboarding')).autoStart).toBe(false);
  db.run("UPDATE register_shift SET status = 'closed'");
  const { completedAt, done } = await ask('GET /api/first-day');
  expect([done, completedAt]).toEqual([6, expect.any(String)]);
  expect(await ask('POST /api/first-day/no-printer', { noPrinter: false })).toMatchObject({
    done: 5,
    complete: true,
    completedAt,
  });
});

it('asks a shop in Senegal for its own numbers', async () => {
  const { step, setUp } = await tillOf(openSellingShop({}, 'XOF'));
  setUp({ ninea: '12' });
  expect(await step('identity')).toMatchObject({
    ids: ['ninea', 'rccm'],
    missing: ['rccm'],
    invalid: ['ninea'],
  });
  setUp({ ninea: '123 4567', rccm: 'SN DKR 1' });
  expect((await step('identity')).done).toBe(true);
});
