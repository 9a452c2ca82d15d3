import { pairTablet } from '@kavru/tests/support/shop-network/sealed-tablet';
import { openShopNetwork } from '@kavru/tests/support/shop-network/shop-network';
import { expect, test } from 'vitest';

test('a bad value is answered 400 with its reason, and a missing screen 404', async () => {
  const { manage } = await openShopNetwork();
  const cases: [route: string, body: object, status: number, message: string][] = [
    ['settings', { port: 80 }, 400, 'port must be an integer from 1024 to 65535'],
    ['security', { requireSecure: 1 }, 400, 'requireSecure must be true or false'],
    ['routes', { station: 'cuisine', route: 'pigeon' }, 400, 'unknown kitchen route'],
    ['pairing-codes', { kind: 'kitchen', stations: 'bar', label: 'Bar' }, 400, 'stations must be a list'],
    ['pairing-codes', { kind: 'customer_display', label: 'Client' }, 409, 'not enabled'],
    ['screens/nobody/confirm', {}, 404, 'not found'],
  ];
  for (const [route, body, status, message] of cases) {
    expect(await manage(`POST /api/kds/${route}`, body)).toMatchObject({
      status,
      body: { message: expect.stringContaining(message) },
    });
  }
});

test('without the café pack the listener closes, and the routes say so after the permission', async () => {
  const { shop, till, manage, shopNetwork } = await openShopNetwork();
  await manage('POST /api/cafe', { enabled: false });
  expect([shopNetwork.listening, shopNetwork.watchdog.running]).toEqual([false, false]);
  expect((await manage('POST /api/kds/security', {})).body.error).toBe('cafe_pack_disabled');
  expect((await till.call(shop.cashier, 'GET /api/kds/status')).body.error).toBe('permission_denied');
});

test('a code is shown once, and a refused tablet is gone', async () => {
  const { manage, peer, port, hubId } = await openShopNetwork();
  const { body: issued } = await manage('POST /api/kds/pairing-codes', {
    kind: 'ready_display',
    label: 'Salle',
  });
  expect(issued).toMatchObject({ addresses: ['127.0.0.1'], port });
  const { screenId } = await pairTablet(peer(21), issued.code);
  expect((await manage('DELETE /api/kds/pairing-codes/live')).body).toEqual({
    cancelled: false,
    codeId: null,
  });
  expect((await manage(`POST /api/kds/screens/${screenId}/refuse`)).body).toEqual({ ok: true });

  const { body: listed } = await manage('GET /api/kds/screens');
  expect(listed).toMatchObject({ screens: [], code: { codeId: issued.codeId, usedByScreenId: screenId } });
  expect(JSON.stringify(listed)).not.toContain(issued.code);
  expect((await manage('GET /api/kds/security')).body).toMatchObject({
    hubId,
    advertised: false,
    legacyDevices: 0,
  });
});
