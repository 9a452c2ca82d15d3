import { linkToCloud } from '@kavru/tests/support/linked-till';
import { addProduct } from '@kavru/tests/support/priced-shop';
import { startTestTill } from '@kavru/tests/support/running-till';
import { refusal } from '@kavru/tests/support/scripted-cloud';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { ownerCodeRoutes } from './owner-codes.ts';

const LINK = 'POST /v1/owner/link-codes';
const RECOVERY = 'POST /v1/owner/recovery-codes';
const ISSUED = { code: 'ABCD-1234', expiresAt: '2026-01-15T12:00:00.000Z' };

async function openShop() {
  const shop = openTestShop();
  const { cloud } = await linkToCloud(shop);
  cloud.answer('POST /v1/devices/proof-key', () => ({}));
  cloud.answer(LINK, () => ({ body: ISSUED }));
  cloud.answer(RECOVERY, () => ({ body: ISSUED }));
  const till = await startTestTill(shop, [ownerCodeRoutes], { cloudUrl: cloud.url });
  const ask = async (kind: 'link' | 'recovery', body: object = { totpCode: '123456', email: 'a@b.ma' }) => {
    const answer = await till.call(shop.owner, `POST /api/owner/${kind}-code`, body);
    return { status: answer.status, ...answer.body };
  };
  return { ...shop, cloud, till, ask };
}

test('the cloud knows the owner and the key of the till before it is asked for a code', async () => {
  const { cloud, ask, engine, owner, device, ...shop } = await openShop();
  addProduct(shop as never, 'savon', { unitPrice: '5.00', active: 0 });
  const codes = { totpCode: ' 123456 ', email: ' awa@exemple.ma ' };
  expect(await ask('link', codes)).toEqual({ status: 200, ...ISSUED, labelsPushed: 1 });
  expect(await ask('recovery', codes)).toEqual({ status: 200, ...ISSUED });

  const labels = 'POST /v1/owner/catalogue-labels';
  const routes = cloud.requests.map((request) => request.route);
  expect(routes).toEqual(['POST /v1/staff/changes', 'POST /v1/devices/proof-key', LINK, labels, RECOVERY]);
  for (const { route, text, headers, body } of [...cloud.requestsTo(LINK), ...cloud.requestsTo(RECOVERY)]) {
    const proof = String(headers['x-kavru-device-proof']);
    const [method = '', path = ''] = route.split(' ');
    expect(proof).toBe(engine.signDeviceProof(device.deviceId, method, path, text, Number.parseInt(proof, 10)));
    expect(body).toMatchObject({ staffId: owner.staffId, totpCode: '123456' });
    expect(Object.keys(body).slice(0, 3)).toEqual(['tenantId', 'deviceId', 'deviceEpoch']);
  }
  expect(cloud.requestsTo(RECOVERY)[0]!.body.email).toBe('awa@exemple.ma');
  expect(cloud.requestsTo(labels)[0]!.headers).not.toHaveProperty('x-kavru-device-proof');
});
