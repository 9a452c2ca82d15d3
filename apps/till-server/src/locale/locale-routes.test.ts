/*
 * Runs the locale and tip routes against a test shop, writing as the owner and reading back as the
 * cashier, so that it sees what was stored and not just what was answered.
 */
import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { tipRoutes } from '../sales/tip-routes.ts';
import { localeRoutes } from './locale-routes.ts';

test('changes the locale and the tips only as asked', async () => {
  const shop = openTestShop();
  const till = await openTill(shop, [localeRoutes, tipRoutes]);

  const moved = await till.call(shop.owner, 'POST /api/settings/locale', {
    timeZone: 'Africa/Dakar',
    currency: '',
  });
  // The empty currency counts as not given, so MAD stays while the zone moves.
  expect(moved.body).toMatchObject({ timeZone: 'Africa/Dakar', currency: 'MAD', moneyScale: 2 });
  expect((await till.call(shop.cashier, 'GET /api/settings/locale')).body).toEqual(moved.body);

  // The text 'true' is refused here rather than read as a yes or a no.
  const unclear = await till.call(shop.owner, 'POST /api/settings/tips', { enabled: 'true' });
  expect([unclear.status, unclear.body.message]).toEqual([400, 'enabled must be true or false']);
  expect((await till.call(shop.owner, 'POST /api/settings/tips', { enabled: true })).body).toEqual({
    enabled: true,
  });
  expect((await till.call(shop.cashier, 'GET /api/settings/tips')).body).toEqual({ enabled: true });
});
