import { addProduct } from '@kavru/tests/support/catalogue';
import { openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import { refusal } from '@kavru/tests/support/cloud/scripted-cloud';
import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { ownerCodeRoutes } from './owner-code-routes.ts';

const LINK = 'POST /v1/owner/link-codes';
const RECOVERY = 'POST /v1/owner/recovery-codes';
const LABELS = 'POST /v1/owner/catalogue-labels';
const STAFF = 'POST /v1/staff/changes';
const KEY = 'POST /v1/devices/proof-key';
const ISSUED = { code: 'ABCD-1234', expiresAt: '2026-01-15T12:00:00.000Z' };

async function openShop() {
  const shop = openTestShop();
  const { cloud } = await openLinkedShop(shop);
  cloud.answer(KEY, () => ({}));
  cloud.answer(LINK, () => ({ body: ISSUED }));
  cloud.answer(RECOVERY, () => ({ body: ISSUED }));
  const till = await openTill(shop, [ownerCodeRoutes], { cloudUrl: cloud.url });
  const ask = async (kind: 'link' | 'recovery', body: object = { totpCode: '123456', email: 'a@b.ma' }) => {
    const answer = await till.call(shop.owner, `POST /api/owner/${kind}-code`, body);
    return { status: answer.status, ...answer.body };
  };
  return { ...shop, cloud, till, ask };
}

test('the cloud knows the owner and the key of the till before it is asked for a code', async () => {
  const shop = await openShop();
  const { cloud, ask, engine, owner, device } = shop;
  addProduct(shop, 'savon', { unitPrice: '5.00', active: 0 });
  cloud.answer(LABELS, () => ({}));
  const codes = { totpCode: ' 123456 ', email: ' awa@exemple.ma ' };
  expect(await ask('link', codes)).toEqual({ status: 200, ...ISSUED, labelsPushed: 1 });
  expect(await ask('recovery', codes)).toEqual({ status: 200, ...ISSUED });

  const routes = cloud.requests.map((request) => request.route);
  expect(routes).toEqual([STAFF, KEY, LINK, LABELS, RECOVERY]);
  for (const { route, text, headers, body } of [...cloud.requestsTo(LINK), ...cloud.requestsTo(RECOVERY)]) {
    const proof = String(headers['x-kavru-device-proof']);
    const [method = '', path = ''] = route.split(' ');
    expect(proof).toBe(
      engine.signDeviceProof(device.deviceId, method, path, text, Number.parseInt(proof, 10)),
    );
    expect(body).toMatchObject({ staffId: owner.staffId, totpCode: '123456' });
    expect(Object.keys(body).slice(0, 3)).toEqual(['tenantId', 'deviceId', 'deviceEpoch']);
  }
  expect(cloud.requestsTo(RECOVERY)[0]!.body.email).toBe('awa@exemple.ma');
  expect(cloud.requestsTo(LABELS)[0]!.headers).not.toHaveProperty('x-kavru-device-proof');
});

test('the code counts also when the names of the products get lost', async () => {
  const { cloud, ask } = await openShop();
  cloud.next(LABELS, { lost: 'request' });
  expect(await ask('link')).toEqual({ status: 200, ...ISSUED, labelsPushed: 0 });
});

test.each([
  [KEY, refusal(409, 'device_key_conflict'), 409, 'device_key_conflict'],
  [KEY, refusal(401, 'device_auth_required'), 409, 'device_rejected'],
  [KEY, refusal(400, 'bad_key'), 502, 'cloud_error'],
  [STAFF, { lost: 'request' }, 503, 'cloud_unreachable'],
  [RECOVERY, refusal(401, 'invalid_mfa_code'), 401, 'invalid_mfa_code'],
  [RECOVERY, refusal(404, 'owner_not_synced'), 409, 'owner_not_synced'],
  [RECOVERY, refusal(400, 'device_proof_invalid'), 409, 'device_key_invalid'],
  [RECOVERY, refusal(409, 'device_key_disputed'), 409, 'device_key_conflict'],
  [RECOVERY, refusal(404, 'not_found'), 404, 'owner_not_found'],
  [RECOVERY, refusal(429, 'slow_down'), 429, 'rate_limited'],
  [RECOVERY, refusal(403, 'revoked'), 409, 'device_rejected'],
  [RECOVERY, refusal(500, 'internal'), 502, 'cloud_error'],
  [RECOVERY, { status: 200, body: '<html>' }, 422, 'invalid_value'],
] as const)('%s with %j is answered %i %s', async (route, turn, status, error) => {
  const { cloud, ask } = await openShop();
  cloud.next(route, turn);
  expect(await ask('recovery')).toMatchObject({ status, error });
});

test('the owner learns from when a new key or authenticator gives codes', async () => {
  const { cloud, ask } = await openShop();
  const trustedAt = '2026-01-16T08:00:00.000Z';
  cloud.next(LINK, { status: 403, body: { error: 'device_key_pending', trustedAt } });
  cloud.next(LINK, { status: 403, body: { error: 'owner_factor_pending', trustedAt } });
  cloud.next(LINK, { status: 403, body: { error: 'owner_factor_pending', trustedAt: 5 } });
  expect(await ask('link')).toMatchObject({ status: 403, error: 'device_key_pending', trustedAt });
  expect(await ask('link')).toMatchObject({ status: 403, error: 'owner_factor_pending', trustedAt });
  expect(await ask('link')).not.toHaveProperty('trustedAt');
});

test('the cloud is not asked without an address, a credential or what a code needs', async () => {
  const { cloud, ask } = await openShop();
  expect(await ask('recovery', { totpCode: '123456' })).toMatchObject({ message: 'email is required' });
  expect(await ask('link', {})).toMatchObject({ message: 'totpCode is required' });
  expect(cloud.requests).toEqual([]);

  const unlinked = openTestShop();
  for (const [cloudUrl, status, message] of [
    ['', 503, 'no cloud configured'],
    [cloud.url, 409, 'this till has no cloud credential; re-enroll it'],
  ] as const) {
    const till = await openTill(unlinked, [ownerCodeRoutes], { cloudUrl });
    const answer = await till.call(unlinked.owner, 'POST /api/owner/link-code', { totpCode: '1' });
    expect(answer).toMatchObject({ status, body: { message } });
  }
});
