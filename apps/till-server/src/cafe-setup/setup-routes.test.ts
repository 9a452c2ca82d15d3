/*
 * Sets up a café through its HTTP routes and checks that the rest of the till follows: the session
 * info, quotes, checkout, kitchen port and station list. The setup, menu and checkout routes run
 * on one till, so what one writes the next one reads. Some tests prepare state below the routes,
 * straight in the database, the printer settings or the engine, and then look at the answers.
 */
import type { CafeProductSettings } from '@kavru/checkout-engine/cafe-menu/product-settings';
import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openShopNetwork } from '@kavru/tests/support/shop-network/shop-network';
import { openTill } from '@kavru/tests/support/till';
import { expect, it } from 'vitest';
import { cafeMenuRoutes } from '../cafe-menu/menu-routes.ts';
import { checkoutRoutes } from '../checkout/checkout-routes.ts';
import { loadKitchenSettings, saveKitchenSettings } from '../printing/settings/kitchen-settings.ts';
import type { TillApi } from '../till-api.ts';
import { cafeSetupRoutes, type StationsView } from './setup-routes.ts';

const ROUTES = [cafeSetupRoutes, cafeMenuRoutes, checkoutRoutes];

/**
 * Looks up the type of a route's answer by its key, so that the posts below are typed by the
 * till's own API.
 */
type Answer<Key extends keyof TillApi> = TillApi[Key]['answer'];

it('makes a shop a café, gives it a menu, and sells from that', async () => {
  const shop = openSellingShop({ coffee: '10.00', cake: '20.00' });
  insertRow(shop.db, 'category', { category_id: 'drinks', tenant_id: shop.tenantId });
  const till = await openTill(shop, ROUTES);
  const owner = await till.signIn(shop.owner);
  const cashier = await till.signIn(shop.cashier);

  // The cashier signed in before the switch and still sees it, so the flag is not fixed at
  // sign-in.
  expect(await cashier.get('/api/me')).toMatchObject({ cafe: { enabled: false } });
  await owner.post('/api/cafe', { enabled: true });
  expect(await cashier.get('/api/me')).toMatchObject({ cafe: { enabled: true } });

  const { saved: oven } = await owner.post<{ saved: string }>('/api/cafe/stations', { labelFr: 'Four' });
  // Filled in as a form might send it: numbers as text, a decimal comma, an empty id for a new
  // option. The group still counts as active in the menu check below, despite the 0.
  const extras = await owner.post<Answer<'POST /api/cafe/modifier-groups'>>('/api/cafe/modifier-groups', {
    nameFr: 'Extras',
    minChoices: '0',
    maxChoices: 2,
    active: 0,
    options: [{ optionId: '', nameFr: 'Dose', priceDelta: '1,50', maxQuantity: '3' }],
  });
  const breakfast = await owner.post<Answer<'POST /api/cafe/combos'>>('/api/cafe/combos', {
    nameFr: 'Matin',
    price: '24,5',
    slots: [
      { nameFr: 'Boisson', choices: [{ productId: 'coffee', upcharge: '' }] },
      { nameFr: 'Douceur', choices: [{ productId: 'cake', upcharge: '0,5' }] },
    ],
  });
  const coffee = await owner.post<CafeProductSettings>('/api/cafe/products/coffee', {
    groupIds: [extras.groupId],
  });
  await owner.post('/api/cafe/products/cake', { allergensFr: 'gluten', station: oven });
  await owner.post('/api/cafe/categories/drinks/station', { station: 'bar' });

  const { comboId } = breakfast;
  // The shared instanceId ties the two lines into one formule, each line filling one of its slots.
  const [drink, sweet] = breakfast.slots.map(({ slotId }) => ({ comboId, slotId, instanceId: 'i1' }));
  const modifiers = [{ optionId: extras.options[0]!.optionId, quantity: 2 }];
  const lines = [of('coffee', '1', { modifiers, combo: drink! }), of('cake', '1', { combo: sweet! })];
  // 24.50 for the formule, 2 x 1.50 for the doses and 0.50 for the cake make 28.00. The products'
  // own prices of 10.00 and 20.00 do not count.
  expect(await cashier.post('/api/quote', { lines })).toMatchObject({ total: '28.00' });
  const paid = await cashier.post<Answer<'POST /api/checkout'>>('/api/checkout', {
    checkoutId: 'c1',
    lines,
    tenders: [cash('28.00')],
  });
  expect(paid.sale).toMatchObject({
    total: '28.00',
    lines: [
      { modifiers: [{ nameFr: 'Dose', quantity: 2 }], combo: { nameFr: 'Matin' } },
      { combo: { upcharge: '0.50' } },
    ],
  });

  await cashier.post('/api/cafe/products/cake/sold-out', { soldOut: true });
  // The oven's id turns out to be poste_c. Coffee must equal what its own save returned, so the
  // later edits left it alone.
  expect(await cashier.get('/api/cafe/menu')).toMatchObject({
    defaultStation: 'cuisine',
    groups: [{ ...extras, active: true }],
    combos: [breakfast],
    products: [coffee, { productId: 'cake', allergensFr: 'gluten', station: 'poste_c', soldOut: true }],
    categoryStations: [{ categoryId: 'drinks', station: 'bar' }],
  });
  // The very lines that were sold a moment ago are now refused, because one of them is the cake.
  expect(await till.call(shop.cashier, 'POST /api/quote', { lines })).toMatchObject({
    status: 409,
    body: { error: 'product_sold_out' },
  });
  expect(till.errors).toEqual([]);
});

it('closes the port of the kitchen screens with the café, and opens it again, before it answers', async () => {
  const { manage, peer } = await openShopNetwork();
  // A new request each time, since the answer lies in whether the port accepts a connection at
  // all.
  const knock = () => peer(21)('GET /');
  await manage('POST /api/cafe', { enabled: false });
  // There is no wait after the switch, so the port must be shut by the time the answer arrives.
  await expect(knock()).rejects.toThrow('ECONNREFUSED');
  await manage('POST /api/cafe', { enabled: true });
  await expect(knock()).resolves.toHaveProperty('status');
});

it('says that the till is no café before it looks at what was sent', async () => {
  const shop = openSellingShop();
  const till = await openTill(shop, ROUTES);
  // Reading still works with the pack off; only the changes below are refused.
  for (const path of ['', '/stations', '/menu']) {
    expect((await till.call(shop.cashier, `GET /api/cafe${path}`)).status).toBe(200);
  }
  for (const path of ['stations', 'modifier-groups', 'combos', 'products/x', 'products/x/sold-out']) {
    // Both fields have the wrong type and product x does not exist, yet the answer is about the
    // pack. So that check runs before the body is read.
    expect(await till.call(shop.owner, `POST /api/cafe/${path}`, { output: 1, groupIds: 1 })).toMatchObject({
      status: 409,
      body: { error: 'cafe_pack_disabled' },
    });
  }
});

it('shows the stations under the names of their printers, and keeps the default one', async () => {
  const shop = openBreakfastCafe();
  const { dbPath } = shop.config;
  const kitchen = loadKitchenSettings(dbPath);
  // This label lives in the printer settings, not with the café's stations, and is saved before
  // the till opens.
  const bar = { ...kitchen.stations.bar!, label: 'Comptoir' };
  saveKitchenSettings(dbPath, { ...kitchen, stations: { ...kitchen.stations, bar } });
  const till = await openTill(shop, ROUTES);
  const post = (path: string, body = {}) => till.call(shop.owner, `POST /api/cafe/stations${path}`, body);
  const outputs = async (path: string, body = {}) =>
    ((await post(path, body)).body as StationsView).stations.map((station) => station.output);

  // A leading space and capitals make no difference: this is taken as the bar's Comptoir.
  expect(await post('', { labelFr: ' COMPTOIR' })).toMatchObject({
    status: 409,
    body: { error: 'kitchen_station_label_taken', stationId: 'bar' },
  });
  // The same label is fine when the bar itself sends it, as a station does not clash with its own
  // name.
  expect((await post('', { stationId: 'bar', labelFr: 'Comptoir' })).status).toBe(200);
  expect(await post('/cuisine/archive')).toMatchObject({
    status: 409,
    body: { error: 'kitchen_station_in_use', uses: [{ reason: 'default_station' }] },
  });
  // The new station comes third, after the two with a printer, and has the id poste_c.
  expect(await outputs('', { labelFr: 'Four', output: 'both' })).toEqual(['printer', 'printer', 'both']);
  expect(await outputs('/poste_c/archive')).toEqual(['printer', 'printer', null]);
  // Archiving leaves the station in the list with a null output, and restoring brings back both,
  // so the setting was kept.
  expect(await outputs('/poste_c/restore')).toEqual(['printer', 'printer', 'both']);
});

it('quotes the order of a table that ate the last cake, but no second cake', async () => {
  const shop = openBreakfastCafe();
  const { engine, owner, device, cashier } = shop;
  const till = await openTill(shop, ROUTES);
  // Sent through the engine while cake is still on sale. The order of these steps matters, as the
  // cake is marked sold out only afterwards.
  const { order, revision } = engine.sendCafeOrder({
    ...owner,
    deviceEpoch: device.deviceEpoch,
    requestId: 'r1',
    businessDate: '2026-01-15',
    defaultStation: 'none',
    mode: 'sur_place',
    lines: [of('cake', '1')],
  });
  await till.call(cashier, 'POST /api/cafe/products/cake/sold-out', { soldOut: true });
  // Reuses the line's input as the order stored it and changes only the quantity. Without an order
  // id it is an ordinary basket.
  const quote = (quantity: string, cafeOrderId?: string) =>
    till.call(cashier, 'POST /api/quote', {
      cafeOrderId,
      lines: [{ ...revision.lines[0]!.input, quantity }],
    });

  expect(await quote('1', order.orderId)).toMatchObject({ status: 200, body: { total: '20.00' } });
  // One cake is covered by the order, so only the second one meets the sold-out mark. Without the
  // order even the first is refused, and an unknown order gives 404.
  expect((await quote('2', order.orderId)).status).toBe(409);
  expect((await quote('1')).status).toBe(409);
  expect((await quote('1', 'nobody')).status).toBe(404);
});
