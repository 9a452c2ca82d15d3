/*
 * Drives the outlet routes, with the staff routes beside them, against a scripted cloud. Two tills
 * serve the same shop: one has the cloud's address, the other has none and shows what still works
 * alone. Shop, tills and cloud are opened once, so accounts, prices, scripted answers and the
 * nudge count carry over from test to test, and only the log of cloud requests is emptied in
 * between. Tests therefore compare nudges with a count taken at their own start.
 */
import type { JsonRecord } from '@kavru/domain/json-values';
import { type LinkedShop, openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import { refusal, type Turn } from '@kavru/tests/support/cloud/scripted-cloud';
import { openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTestShop } from '@kavru/tests/support/shop';
import { openTill, type TestTill } from '@kavru/tests/support/till';
import { beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { staffRoutes } from '../staff/staff-routes.ts';
import { outletRoutes } from './outlet-routes.ts';

const OUTLETS = 'GET /v1/outlets';
const JOIN_CODE = 'POST /v1/devices/join-codes';
const OVERRIDES = 'POST /v1/catalogue/outlet-overrides';

let shop: LinkedShop;
let till: TestTill;
let offline: TestTill;
beforeAll(async () => {
  shop = await openLinkedShop(openSellingShop({ tea: '10.00' }));
  till = await openTill(shop, [outletRoutes, staffRoutes], { cloudUrl: shop.cloud.url });
  offline = await openTill(shop, [outletRoutes]);
});
beforeEach(() => {
  // Tests below read the requests by position or expect none at all, so those of the test before
  // must be gone.
  shop.cloud.requests.length = 0;
});

const ask = (route: string, body?: unknown) => till.call(shop.owner, route, body);

describe('the list of tills', () => {
  it('comes from the cloud', async () => {
    const outlets = [{ outletId: 'o', name: 'Port', registers: [] }];
    shop.cloud.next(OUTLETS, { body: { outlets } });
    const { outletId, registerId, deviceId } = shop.device;
    expect((await ask('GET /api/multi')).body).toEqual({
      outletId,
      registerId,
      deviceId,
      outletKind: 'store',
      state: { staffVersion: 0, directorySeq: '0', claimsCursor: '0', deviceCount: 1, updatedAt: null },
      online: true,
      outlets,
    });
  });

  it('wakes the sync loop when it shows a till that this one has not heard of', async () => {
    const before = till.nudges;
    // The shop itself knows of one till. With one of the two listed registers revoked the count is
    // 1, which is not above 1, so nothing is nudged; with both in use it is 2 and the loop is
    // woken once. The expected numbers are totals since `before`, not per round.
    for (const [revoked, nudges] of [
      [true, 0],
      [false, 1],
    ] as const) {
      shop.cloud.next(OUTLETS, {
        body: { outlets: [{ registers: [{ revoked: false }] }, { registers: [{ revoked }] }] },
      });
      await ask('GET /api/multi');
      expect(till.nudges - before).toBe(nudges);
    }
  });

  it('opens without it, and the prices as well', async () => {
    const away = { online: false, outlets: [] };
    expect((await offline.call(shop.owner, 'GET /api/multi')).body).toMatchObject(away);
    // A 500 and a lost answer are both treated as an outage, so the view opens with empty lists
    // instead of an error.
    for (const turn of [{ status: 500 }, { lost: 'answer' }] as const) {
      shop.cloud.next(OUTLETS, turn);
      expect((await ask('GET /api/multi')).body).toMatchObject(away);
    }
    // Products and tax rates come from the till's own engine, which is why they are there while
    // the lists from the cloud are empty.
    const prices = await offline.call(shop.owner, 'GET /api/outlet-prices');
    expect(prices.body).toMatchObject({
      ...away,
      overrides: [],
      currentOutletId: shop.device.outletId,
      products: [{ productId: 'tea', basePrice: '10.00', taxRatePercent: '20' }],
    });
  });

  it('says so when the cloud does not know this till', async () => {
    const stranger = openTestShop();
    const its = await openTill(stranger, [outletRoutes], { cloudUrl: shop.cloud.url });
    // The cloud does answer here, so this must surface as an error and not pass for an offline
    // view.
    const answer = await its.call(stranger.owner, 'GET /api/multi');
    expect([answer.status, answer.body.error]).toEqual([409, 'device_rejected']);
  });
});

describe('refuses what the cloud need not see', () => {
  // The entries are valid as they stand, so each case spoils just one thing: `changes({}, 501)`
  // fails by its length alone.
  const changes = (change: object, count = 1) => ({
    changes: Array(count).fill({ outletId: 'o', productId: 'p', ...change }),
  });
  // The values lie close to the limits: 121 characters against 120, three decimals against two,
  // and a `kind` of null, which is not the same as one left out. The search `%20123%20` is trimmed
  // to three characters before it is measured, so the blanks do not help it.
  it.each<[string, unknown, number, string]>([
    ['POST /api/multi/outlets', { name: '   ' }, 400, 'bad_field'],
    ['POST /api/multi/outlets', { name: 'x'.repeat(121) }, 400, 'bad_field'],
    ['POST /api/multi/outlets', { name: 'Port', kind: null }, 400, 'bad_field'],
    ['POST /api/multi/join-codes', { totpCode: ' ' }, 400, 'missing_field'],
    ['GET /api/multi/remote-sales?q=%20123%20', undefined, 400, 'bad_field'],
    ['POST /api/outlet-prices', {}, 400, 'bad_field'],
    ['POST /api/outlet-prices', changes({}, 501), 400, 'bad_field'],
    ['POST /api/outlet-prices', changes({ outletId: '' }), 400, 'bad_field'],
    ['POST /api/outlet-prices', changes({ unitPrice: '1.234' }), 400, 'bad_field'],
    ['POST /api/outlet-prices', changes({ unitPrice: '-1' }), 400, 'bad_field'],
  ])('%s %j', async (route, body, status, error) => {
    const answer = await ask(route, body);
    expect([answer.status, answer.body.error]).toEqual([status, error]);
    // The fields are read before a handler runs, so a refused request leaves no trace in the
    // cloud's log.
    expect(shop.cloud.requests).toEqual([]);
  });

  it('and leaves outlets and prices to the owner', async () => {
    const admin = shop.addStaff('admin');
    // The empty body would be refused with 400 by the field readers. Getting 403 shows that the
    // role is checked before them.
    for (const route of [
      'POST /api/multi/outlets',
      'POST /api/multi/join-codes',
      'POST /api/outlet-prices',
    ]) {
      expect((await till.call(admin, route, {})).status).toBe(403);
    }
  });
});

it('adds an outlet', async () => {
  // The cloud echoes what it was sent, so the expected name shows what the till made of it. With
  // its blanks the name has 122 characters, and it passes because the length is taken after
  // trimming.
  shop.cloud.answer('POST /v1/outlets', ({ body }) => ({ body: { outletId: 'new', ...body } }));
  const name = 'x'.repeat(120);
  expect((await ask('POST /api/multi/outlets', { name: ` ${name} ` })).body).toEqual({
    outletId: 'new',
    name,
  });
});

it('adds an outlet once when the cloud did, and could not say so', async () => {
  const outlets: JsonRecord[] = [];
  shop.cloud.answer(OUTLETS, () => ({ body: { outlets } }));
  shop.cloud.answer('POST /v1/outlets', ({ body }) => {
    outlets.push(body);
    return { body };
  });
  const add = () => ask('POST /api/multi/outlets', { name: 'Souk' });
  // The first call ends in 503 and the till remembers the name. The second call therefore looks
  // through the cloud's outlets before it creates anything, and after both there must be one Souk.
  shop.cloud.next('POST /v1/outlets', { lost: 'answer' });
  expect((await add()).status).toBe(503);
  expect((await add()).body).toEqual({ name: 'Souk' });
  expect(outlets).toHaveLength(1);
});

it('finds a sale of another till', async () => {
  // The echo shows the text as the cloud reads it: `%20T1%2F00%26` is decoded, trimmed to `T1/00&`
  // and encoded again on its way. Without that last step the `&` would end the parameter early.
  shop.cloud.answer('GET /v1/sales/lookup', ({ query }) => ({ body: { sales: [query.get('q')] } }));
  const { body } = await till.call(shop.cashier, 'GET /api/multi/remote-sales?q=%20T1%2F00%26');
  expect(body).toEqual({ sales: ['T1/00&'] });
});

describe('the code for a new till', () => {
  it('is asked for once the cloud knows the owner and this till’s key', async () => {
    shop.cloud.answer('POST /v1/devices/proof-key', () => ({}));
    shop.cloud.next(JOIN_CODE, { body: { code: 'ABC' } });
    const nudges = till.nudges;
    expect((await ask('POST /api/multi/join-codes', { totpCode: ' 123456 ' })).body).toEqual({ code: 'ABC' });
    expect(till.nudges).toBe(nudges + 1);
    // The order matters: the staff change and the proof key go out before the code is asked for,
    // since the cloud has to know both to judge the request.
    const [staff, key, request] = shop.cloud.requests;
    expect([staff?.route, key?.route]).toEqual(['POST /v1/staff/changes', 'POST /v1/devices/proof-key']);
    expect(request?.headers['x-kavru-device-proof']).toBeDefined();
    // No outlet was sent, so the till's own is filled in, and the second factor arrives without
    // its blanks.
    expect(request?.body).toMatchObject({
      outletId: shop.device.outletId,
      staffId: shop.owner.staffId,
      totpCode: '123456',
      bootstrap: {
        taxCategories: [{ taxCategoryId: 'vat20', ratePercent: '20' }],
        locale: { timeZone: 'Africa/Casablanca', currency: 'MAD' },
        receiptHeader: { address: null },
      },
    });
  });

  const trustedAt = '2026-01-16T08:00:00.000Z';
  // Each row pairs the cloud's turn with the status and body that the till makes of it. The status
  // is not simply copied: a 401 becomes 409, a bare 500 becomes 502 with `http_500`, and a 422
  // with a code of its own becomes 409 but keeps its message and limit.
  it.each<[string, Turn, number, object]>([
    ['no answer', { lost: 'answer' }, 503, { error: 'cloud_unreachable' }],
    [
      'a new second factor',
      { status: 403, body: { error: 'owner_factor_pending', trustedAt, more: 1 } },
      403,
      { error: 'owner_factor_pending', trustedAt, message: 'cloud call failed: 403 owner_factor_pending' },
    ],
    ['a disputed key', refusal(403, 'device_key_disputed'), 409, { error: 'device_key_conflict' }],
    [
      'a new key',
      { status: 403, body: { error: 'device_key_pending', trustedAt } },
      403,
      { error: 'device_key_pending', trustedAt },
    ],
    ['a wrong clock', refusal(401, 'device_proof_invalid'), 409, { error: 'device_key_invalid' }],
    ['a revoked till', refusal(401, 'device_revoked'), 409, { error: 'device_rejected' }],
    ['an unknown outlet', refusal(404, 'outlet_unknown'), 404, { error: 'outlet_unknown' }],
    ['a pause', refusal(503, 'maintenance'), 503, { error: 'maintenance' }],
    ['a fault', { status: 500 }, 502, { error: 'http_500' }],
    [
      'another refusal',
      { status: 422, body: { error: 'too_many_tills', message: 'limit reached', limit: 5 } },
      409,
      { error: 'too_many_tills', message: 'limit reached', limit: 5 },
    ],
  ])('is not given after %s', async (_, turn, status, body) => {
    shop.cloud.next(JOIN_CODE, turn);
    const answer = await ask('POST /api/multi/join-codes', { totpCode: '1' });
    expect(answer).toMatchObject({ status, body });
    // Only the pending second factor case sends `more`. It must be dropped there, although
    // `trustedAt` beside it is passed on.
    expect(answer.body).not.toHaveProperty('more');
  });
});

describe('prices of an outlet', () => {
  it('change in the cloud, and here at once', async () => {
    const { outletId } = shop.device;
    // Echoing the changes makes visible how the till filled them in before sending.
    shop.cloud.answer(OVERRIDES, ({ body }) => ({
      body: {
        changed: 1,
        overrides: (body.changes as object[]).map((change) => ({ ...change, version: 1 })),
      },
    }));
    const answer = await ask('POST /api/outlet-prices', {
      changes: [
        { outletId, productId: 'tea', unitPrice: '12.5' },
        { outletId: 'other', productId: 'tea', unitPrice: '', listed: false },
      ],
    });
    // The first change names no `listed` and goes out as true; the empty price of the second goes
    // out as null.
    expect(answer.body).toMatchObject({ changed: 1, overrides: [{ listed: true }, { unitPrice: null }] });
    expect(shop.cloud.requests[0]?.body.changedBy).toBe('Test owner');
    // The price was 10.00 and no sync round has run. The change for the other outlet must not
    // touch the product here.
    expect(shop.engine.getProduct('tea', shop.tenantId).unitPrice).toBe('12.50');
  });

  // The cloud's code is `stale` in each row, so the status alone decides: 404 and 400 get codes of
  // the till's own, while 409 keeps the one from the cloud.
  it.each([
    [404, 404, 'outlet_product_not_found'],
    [400, 422, 'invalid_value'],
    [409, 409, 'stale'],
  ])('answer %d of the cloud is %d %s', async (cloudStatus, status, error) => {
    shop.cloud.next(OVERRIDES, refusal(cloudStatus, 'stale'));
    const answer = await ask('POST /api/outlet-prices', { changes: [{ outletId: 'o', productId: 'p' }] });
    expect([answer.status, answer.body.error]).toEqual([status, error]);
  });
});

it('changes an account only where it is asked to, and tells the other tills at once', async () => {
  const { staffId } = shop.addStaff('cashier');
  const before = till.nudges;
  const { outletId } = shop.device;
  const change = (body: object) => ask(`POST /api/staff/${staffId}`, body);
  const account = { staffId, role: 'cashier', active: true, outletIds: [outletId] };
  expect((await change({ outletIds: [outletId] })).body).toMatchObject(account);
  // Values of the wrong type leave the account as it was, yet the call succeeds and nudges like
  // the others. Null, in contrast, is a real value for `outletIds` and is stored.
  expect((await change({ active: 'no', outletIds: 'all' })).body).toMatchObject(account);
  expect((await change({ role: 'admin', outletIds: null })).body).toMatchObject({
    role: 'admin',
    outletIds: null,
  });
  expect(till.nudges).toBe(before + 3);
  // A refused change must not nudge, so the total stays at three.
  expect((await change({ role: '' })).status).toBe(422);
  expect(till.nudges).toBe(before + 3);
});
