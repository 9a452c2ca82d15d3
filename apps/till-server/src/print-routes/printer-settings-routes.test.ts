import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';
import { printerSettingsRoutes } from './printer-settings-routes.ts';

test('keeps the printer settings that a change does not name, and all of them when it is refused', async () => {
  const shop = openTestShop();
  const till = await openTill(shop, [printerSettingsRoutes]);
  const save = (body: object) => till.call(shop.owner, 'POST /api/settings/printer', body);

  await save({ host: '192.168.1.50', paperWidth: 58, header: { ids: { ice: '001234567000089' } } });
  const saved = await save({ autoPrint: true, header: { phone: '0522 00 00 00' } });
  expect(saved.body).toEqual({
    host: '192.168.1.50',
    port: 9100,
    paperWidth: 58,
    autoPrint: true,
    openDrawerOnCash: false,
    header: {
      address: null,
      phone: '0522 00 00 00',
      ids: { ice: '001234567000089', if: null },
      footer: null,
    },
  });

  const refused = await save({ host: 'not a host', autoPrint: false });
  expect([refused.status, refused.body.error]).toEqual([422, 'invalid_value']);
  expect((await till.call(shop.owner, 'GET /api/settings/printer')).body).toEqual(saved.body);
  expect(loadPrinterSettings(shop.path)).toEqual(saved.body);
  expect((await till.call(shop.cashier, 'GET /api/settings/printer')).status).toBe(403);
});
