/*
 * Checks the loyalty routes against a shop with one product at 500 and one customer, awa, who
 * holds 95 points. The tests follow the points from the offer on the payment screen to a real
 * sale, then through the settings, and last to a shop that shares points with a cloud. The amounts
 * expected here all follow from ten points being worth one unit of currency.
 */
import { openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { addCustomer, card, openSellingShop, points, usePoints } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { loyaltyRoutes } from './loyalty-routes.ts';

const SOAP = [{ productId: 'savon', quantity: '1' }];

async function openShop(currency?: string) {
  const shop = openSellingShop({ savon: '500' }, currency);
  addCustomer(shop, 'awa');
  usePoints(shop, 'awa', 95);
  return shop;
}

// 95 points are worth 9.5. XOF has no decimals, so the offer is cut down to 9, while MAD keeps
// 9.50. The amount due is sent in the form that the currency itself would not use, to show that
// both forms are read.
test.each([
  ['XOF', '500.00', '9'],
  ['MAD', '500', '9.50'],
])('in %s, the sale takes what the screen offers to pay with points', async (currency, due, offered) => {
  const shop = await openShop(currency);
  const till = await openTill(shop, [loyaltyRoutes]);
  const { body } = await till.call(shop.cashier, `GET /api/customers/awa/loyalty?due=${due}`);
  expect(body).toMatchObject({ balance: 95, spendable: { points: 95 }, maxAmount: offered });

  // The card pays what the points leave: 500 - 9 = 491, or 500 - 9.50 = 490.50. The sale would not
  // add up if the offer were rounded another way.
  const rest = currency === 'XOF' ? '491' : '490.50';
  const sale = shop.sell(SOAP, [points(offered), card(rest)], { loyaltyCustomerId: 'awa' });
  expect(sale.total).toMatch(/^500/);
});

test('nothing is offered without an amount to pay, nor while points cannot be spent', async () => {
  const shop = await openShop();
  const till = await openTill(shop, [loyaltyRoutes]);
  const offer = async (due: string) =>
    (await till.call(shop.cashier, `GET /api/customers/awa/loyalty?due=${due}`)).body.maxAmount;
  // The points could pay 9.50, but the offer never exceeds what is due.
  expect(await offer('5.5')).toBe('5.50');
  // None of these is a plain amount, so the answer has no maxAmount at all, which differs from an
  // offer of zero.
  for (const due of ['', '25.555', '-3', '1234567890']) expect(await offer(due)).toBeUndefined();

  // On this route the text 'true' does not count as true, so it switches spending off. A valid
  // amount then gets an offer of 0.00.
  await till.call(shop.owner, 'POST /api/loyalty/redemption', { enabled: 'true' });
  expect(await offer('25.5')).toBe('0.00');
});

test('settings may be typed with a comma, and left empty', async () => {
  const shop = await openShop();
  const till = await openTill(shop, [loyaltyRoutes]);
  const save = async (route: string, body: object) =>
    (await till.call(shop.owner, `POST ${route}`, body)).body;
  // A rate that is left out becomes 1.
  expect(await save('/api/loyalty', { enabled: true })).toEqual({ enabled: true, pointsPerMad: '1' });
  // Leaving out enabled switches the program off; it does not keep the earlier value.
  expect(await save('/api/loyalty', { pointsPerMad: '1,5' })).toEqual({
    enabled: false,
    pointsPerMad: '1.5',
  });
  // Empty means something different for each field: the minimum becomes 0, and the approval limit
  // becomes null, which is no limit.
  const spending = {
    enabled: true,
    pointsPerMad: null,
    minPoints: '',
    maxPerSale: '50,5',
    approvalAbove: '',
  };
  expect(await save('/api/loyalty/redemption', spending)).toMatchObject({
    enabled: true,
    minPoints: 0,
    maxPerSale: '50.50',
    approvalAbove: null,
  });
  expect(await save('/api/loyalty/redemption', { minPoints: 'few' })).toMatchObject({
    error: 'invalid_value',
  });
});

test('with several tills, the points that the cloud can still grant count as well', async () => {
  const shop = await openShop();
  insertRow(shop.db, 'multi_till_state', { tenant_id: shop.tenantId, device_count: 2 });
  const { cloud } = await openLinkedShop(shop);
  const till = await openTill(shop, [loyaltyRoutes], { cloudUrl: cloud.url });
  cloud.answer('POST /v1/loyalty/allowance', () => ({
    body: { grantedTotal: 30, balance: 95, available: 40 },
  }));
  // Of the balance of 95, this till may spend 30 by itself. The cloud could grant 40 more, so 70
  // points are offered, worth 7.00.
  shop.engine.setLoyaltyAllowanceGranted(shop.tenantId, 'awa', 30);
  const prepare = async () =>
    (await till.call(shop.cashier, 'POST /api/customers/awa/loyalty/prepare', { due: 500 })).body;

  expect(await prepare()).toMatchObject({
    spendable: { points: 70, shared: true, cloudBalance: 95 },
    maxAmount: '7.00',
  });
  // One request with a minimum of 0: preparing asks what is available without demanding any
  // points.
  expect(cloud.requests).toMatchObject([{ body: { minimum: 0 } }]);
  await cloud.turnOff();
  // Without the cloud, only the 30 points already granted count, although the balance is still 95.
  expect(await prepare()).toMatchObject({ spendable: { points: 30 }, maxAmount: '3.00' });
});
