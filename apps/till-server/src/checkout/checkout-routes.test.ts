import { newId } from '@kavru/domain/ids-and-hashes';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import {
  addCustomer,
  cash,
  credit,
  openSellingShop,
  points,
  usePoints,
} from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { describe, expect, test } from 'vitest';
import { checkoutRoutes } from './checkout-routes.ts';

const SOAP = [{ productId: 'savon', quantity: 2 }];

async function openShop() {
  const shop = openSellingShop({ savon: '25' });
  const till = await openTill(shop, [checkoutRoutes]);
  const pay = (body: object) =>
    till.call(shop.cashier, 'POST /api/checkout', { checkoutId: newId(), ...body });
  return { ...shop, till, pay };
}

const salesOf = ({ db }: { db: { all(sql: string): unknown[] } }) =>
  db.all('SELECT sale_id FROM sale').length;

test('a till that lost the answer gets the sale that it made, not a second one', async () => {
  const shop = await openShop();
  const payment = { checkoutId: newId(), lines: SOAP, tenders: [cash('50')] };
  const first = await shop.pay(payment);
  expect(first.body).toMatchObject({
    sale: {
      total: '50.00',
      staffId: shop.cashier.staffId,
      businessDate: shop.engine.businessDateNow(shop.tenantId),
    },
    receiptText: expect.stringContaining('TOTAL:'),
    receipt: { copy: 'original', saleNumber: 'T-000001' },
  });
  expect(shop.till.nudges).toBe(1);

  expect((await shop.pay({ ...payment, lines: [{ productId: 'savon', quantity: 1 }] })).body).toEqual(
    first.body,
  );
  // The request is read before the engine is asked, also when it is a repeated one.
  expect(await shop.pay({ ...payment, lines: [] })).toMatchObject({
    status: 400,
    body: { error: 'empty_basket' },
  });
  expect(salesOf(shop)).toBe(1);
});

test('a screen that lost the answer is told of the café order too', async () => {
  const shop = openCafeShop();
  const till = await openTill(shop, [checkoutRoutes]);
  const checkoutId = newId();
  const booked = async () => (await till.call(shop.cashier, `GET /api/checkouts/${checkoutId}`)).body.booked;
  expect(await booked()).toBeNull();

  const { order } = shop.send();
  const { body } = await till.call(shop.cashier, 'POST /api/checkout', {
    checkoutId,
    cafeOrderId: order.orderId,
    cafeOrderRevision: 1,
    tenders: [cash('84')],
  });
  const { kitchen: _kitchen, ...paid } = body;
  expect(paid.order).toMatchObject({ orderId: order.orderId, status: 'paid' });
  expect(await booked()).toEqual(paid);
});

test('a quote sells nothing, and does not guess whose prices are asked for', async () => {
  const shop = await openShop();
  const quote = (body: object) => shop.till.call(shop.cashier, 'POST /api/quote', { lines: SOAP, ...body });
  expect((await quote({ basketDiscount: { value: 10 } })).body).toMatchObject({
    total: '45.00',
    basketDiscountTotal: '5.00',
    promotionBasket: null,
  });
  expect(await quote({ priceCustomerId: 'nobody' })).toMatchObject({ status: 404 });
  expect(await quote({ basketDiscount: { kind: 'amount', value: '50.01' } })).toMatchObject({
    status: 422,
    body: { error: 'invalid_value', reason: 'discount_too_large' },
  });
  expect(salesOf(shop)).toBe(0);
});

test('planned prices come with the zone in which they take effect', async () => {
  const { till, cashier } = await openShop();
  const { body } = await till.call(cashier, 'GET /api/scheduled-prices');
  expect(body).toEqual({ scheduled: [], timeZone: 'Africa/Casablanca' });
});

test.each([
  [{ tenders: [{ method: 'gold' }], checkoutId: null }, 400, 'bad_field'],
  [{ checkoutId: '', cafeOrder: { restaurant: {} } }, 400, 'missing_field'],
  [{ cafeOrder: { restaurant: { tableId: 't1' } } }, 400, 'bad_field'],
  [{ cafeOrderId: 'o1' }, 400, 'cafe_order_lines_not_allowed'],
  [{ cafeOrderId: 'o1', lines: [] }, 422, 'invalid_value'],
  [{ cafeOrderId: 'o1', cafeOrderRevision: 1, lines: [] }, 404, 'cafe_order_not_found'],
  [{ cafeOrder: { mode: 'emporter' } }, 400, 'missing_field'],
  [{ cafeOrder: { mode: 'emporter', requestId: 'r1' } }, 409, 'cafe_pack_disabled'],
  [{ cafeAddition: { orderId: 'o1', baseRevision: 1 } }, 409, 'cafe_pack_disabled'],
  [{ tip: {} }, 400, 'missing_field'],
  [{ customerId: 'awa', tenders: [credit('100.005')] }, 422, 'invalid_value'],
])('%o is refused, and nothing is sold', async (different, status, error) => {
  const shop = await openShop();
  const answer = await shop.pay({ lines: SOAP, tenders: [cash('50')], ...different });
  expect(answer).toMatchObject({ status, body: { error } });
  expect(salesOf(shop)).toBe(0);
});

describe('with several tills', () => {
  const CREDIT = 'POST /v1/credit/allowance';
  const POINTS = 'POST /v1/loyalty/allowance';
  const POINTS_BACK = 'POST /v1/loyalty/allowance/release';

  async function openSharingShop(currency?: string) {
    const shop = openSellingShop({ savon: '25' }, currency);
    const { cloud } = await openLinkedShop(shop);
    shop.engine.setTenantDeviceCount(shop.tenantId, 2);
    addCustomer(shop, 'awa', { credit_ceiling: '1000' });
    const till = await openTill(shop, [checkoutRoutes], { cloudUrl: cloud.url });
    const pay = (body: object) =>
      till.call(shop.cashier, 'POST /api/checkout', { checkoutId: newId(), ...body });
    return { ...shop, cloud, pay };
  }

  test('credit is reserved once for a sale, however often its payment is sent', async () => {
    const { cloud, pay } = await openSharingShop('XOF');
    cloud.answer(CREDIT, ({ body }) => ({ body: { grantedTotal: body.minimum } }));
    const payment = {
      checkoutId: newId(),
      lines: SOAP,
      tenders: [credit('20'), credit('30')],
      customerId: 'awa',
    };
    const first = await pay(payment);
    expect(first).toMatchObject({ status: 200, body: { sale: { receivableAmount: '50' } } });
    expect(await pay(payment)).toMatchObject({ status: 200, body: { sale: first.body.sale } });
    expect(cloud.requestsTo(CREDIT).map(({ body }) => body.minimum)).toEqual(['50.00']);
  });

  test('a refused credit says whether the customer is at their ceiling or the cloud is away', async () => {
    const { cloud, pay } = await openSharingShop();
    cloud.next(CREDIT, { status: 409, body: { error: 'credit_ceiling_exhausted' } }, { lost: 'request' });
    for (const reason of ['credit_ceiling_exhausted', 'unreachable']) {
      const refused = await pay({ lines: SOAP, tenders: [credit('50')], customerId: 'awa' });
      expect(refused).toMatchObject({
        status: 422,
        body: { error: 'credit_allowance_insufficient', reason },
      });
    }
  });

  test.each([
    ['the engine refuses', { lines: SOAP, tenders: [points('10')] }],
    ['the request cannot be read', { lines: [], tenders: [points('10')] }],
  ])('points reserved for a sale that %s go back to the other tills', async (_, body) => {
    const shop = await openSharingShop();
    const { cloud, pay } = shop;
    usePoints(shop, 'awa', 500);
    cloud.answer(POINTS, (request) => ({ body: { grantedTotal: request.body.minimum, balance: 500 } }));
    cloud.answer(POINTS_BACK, () => ({ body: { grantedTotal: 0 } }));
    expect((await pay({ ...body, loyaltyCustomerId: 'awa' })).status).toBeGreaterThanOrEqual(400);
    expect(cloud.requestsTo(POINTS).map((request) => request.body.minimum)).toEqual([100]);
    await cloud.waitForRequests(POINTS_BACK, 1);
  });
});
