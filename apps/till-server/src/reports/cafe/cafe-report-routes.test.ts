import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { restaurantReportRoutes } from '../restaurant/restaurant-report-routes.ts';
import { cafeReportRoutes } from './cafe-report-routes.ts';

async function reportsOf(shop: TestShop) {
  const till = await openTill(shop, [cafeReportRoutes, restaurantReportRoutes]);
  return (path: string) => till.call(shop.owner, `GET /api/reports/${path}`);
}

const restaurant = await reportsOf(openRestaurant());

test.each([
  ['cafe?from=2025-01-01&to=2026-01-01', 200, undefined],
  ['cafe?from=2025-01-01&to=2026-01-02', 400, 'invalid_range'],
  ['cafe?to=&sections=x', 400, 'invalid_range'],
  ['cafe?sections=margins,sales,margins', 200, undefined],
  ['cafe?sections=&compare=x', 400, 'invalid_sections'],
  ['cafe?sections=sales,%20kitchen', 400, 'invalid_sections'],
  ['cafe?compare=', 400, 'invalid_compare'],
  ['cafe/nothing.csv?to=2026-02-30', 400, 'invalid_range'],
  ['cafe/cafe-summary.txt?compare=x', 404, 'unknown_export'],
  ['cafe/constructor.csv', 404, 'unknown_export'],
  ['cafe/cafe-products.csv?compare=x', 400, 'invalid_compare'],
  ['restaurant?from=2025-01-01&to=2026-01-02', 400, 'invalid_range'],
  ['restaurant/cafe-summary.csv', 404, 'unknown_export'],
])('%s is answered %i', async (path, status, error) => {
  const answer = await restaurant(path);
  expect([answer.status, answer.body.error]).toEqual([status, error]);
});

test.each(['cafe', 'restaurant'])('a till that is no %s says so before all else', async (pack) => {
  const get = await reportsOf(openTestShop());
  for (const path of [`${pack}?to=x`, `${pack}/x?to=x`]) {
    expect(await get(path)).toMatchObject({ status: 409, body: { error: `${pack}_pack_disabled` } });
  }
});

test('the summary file sets each figure beside that of a week before', async () => {
  const shop = openCafeShop();
  shop.payNow([of('coffee', '4')], { businessDate: '2026-01-08' });
  shop.payNow([of('coffee', '3')], { tip: { amount: '2', method: 'cash' } });
  const get = await reportsOf(shop);
  const { body } = await get('cafe/cafe-summary.csv?to=2026-01-15&compare=previous&delimiter=comma');
  expect(body.split('\r\n')).toEqual(
    expect.arrayContaining([
      "ventes_ttc,36.00,48.00,'-12.00,'-25.0",
      'retours_ttc,0.00,0.00,0.00,',
      'nombre_ventes,1,1,0,0.0',
      'pourboires_especes,2.00,,,',
      'periode_du,2026-01-15,2026-01-08,,',
    ]),
  );
});

test('a station that was removed since is marked in files, and listed in the answer', async () => {
  const shop = openCafeShop();
  insertRow(shop.db, 'cafe_station', { tenant_id: shop.tenantId, station_id: 'grill', label_fr: 'Comptoir' });
  shop.db.run(`UPDATE cafe_product SET station = 'grill'`);
  shop.payNow([of('coffee', '1')]);
  shop.db.run(`UPDATE cafe_station SET archived_at = '2026-01-16T08:00:00.000Z'`);
  const get = await reportsOf(shop);
  expect((await get('cafe/cafe-stations.csv?to=2026-01-15')).body).toContain('Comptoir (supprimé);1.000;');
  expect((await get('cafe')).body).toMatchObject({
    stationLabels: { grill: 'Comptoir' },
    archivedStations: ['grill'],
  });
});
