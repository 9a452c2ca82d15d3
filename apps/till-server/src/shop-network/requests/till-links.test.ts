import { newLanIdentity } from '@kavru/checkout-engine/kitchen/screens/till-certificate';
import { codeKeyOf, proof, step } from '@kavru/tests/support/shop-network/channel-by-hand';
import { pairingRequest } from '@kavru/tests/support/shop-network/sealed-tablet';
import { openShopNetwork, peerAt } from '@kavru/tests/support/shop-network/shop-network';
import { expect, test, vi } from 'vitest';
import { type PinnedRequest, tlsRequest } from '../network/pinned-request.ts';

const NONCE = 'oaGhoaGhoaGhoaGhoaGhoaGh';
const ROUND = { nonce: NONCE, text: 'thé' };

/** A hub whose exchange answers what it was sent, and a second till of the same café. */
async function openHub() {
  const network = await openShopNetwork();
  const { shop, port, hubId } = network;
  vi.spyOn(shop.engine, 'cafeHubSync').mockImplementation(
    ({ screenId, body }) => ({ screenId, heard: (body as typeof ROUND).text }) as never,
  );
  const identity = newLanIdentity(Date.now());
  const { tenantId, deviceId, registerId, outletId } = shop.addDevice();
  const pinned = { host: '127.0.0.1', port, identity, pin: hubId, timeoutMs: 5000, maxBytes: 65_536 };
  return {
    ...network,
    fingerprint: identity.fingerprint,
    second: { tenantId, deviceId, registerId, outletId, storeName: 'Terrasse' },
    overTls: (path: string, body: unknown, more: Partial<PinnedRequest> = {}) =>
      tlsRequest({ ...pinned, method: 'POST', path: `/kds/api/${path}`, body, ...more }),
    overPlain: (path: string, body: unknown, token: string) =>
      peerAt('127.0.0.1', port)(`POST /kds/api/${path}`, body, { authorization: `Bearer ${token}` }),
  };
}

test('a till pairs over pinned TLS, and its token is worth nothing without its certificate', async () => {
  const { hubId, fingerprint, second, overTls, overPlain, issueCode, manage, peer, till } = await openHub();
  const code = await issueCode('till');
  const codeKey = codeKeyOf(hubId, code);
  const request = { v: 2, till: second, mac: proof(codeKey, step('till-pair', hubId, fingerprint)) };
  const impostor = { identity: newLanIdentity(Date.now()) };
  expect((await overTls('till/pair', request, impostor)).json).toEqual({ error: 'pairing_code_invalid' });
  expect((await overTls('till/pair', { ...request, till: { ...second, outletId: 'other' } })).json).toEqual({
    error: 'till_refused',
    reason: 'outlet',
  });
  expect((await peer(21)('POST /kds/api/pair2', pairingRequest(hubId, code).body)).body).toEqual({
    error: 'pairing_kind_mismatch',
    kind: 'till',
  });

  const { token, macKey, screen, ...paired } = JSON.parse((await overTls('till/pair', request)).text);
  const { screenId } = screen;
  expect(paired).toMatchObject({
    status: 'pending',
    hub: { name: 'Épicerie du Port' },
    mac: proof(codeKey, step('till-pair-ans', hubId, fingerprint, screenId)),
  });
  expect((await overTls('till/sync', ROUND, { token })).json).toEqual({ error: 'screen_pending' });
  const { body: confirmed } = await manage(`POST /api/kds/screens/${screenId}/confirm`);
  expect(confirmed.screen.till).toEqual({ prefix: 'T2', name: 'Terrasse' });

  const round = await overTls('till/sync', { ...ROUND, padding: 'x'.repeat(1_000_000) }, { token });
  expect([round.json, round.mac]).toEqual([
    { screenId, heard: 'thé' },
    proof(macKey, `${NONCE}\n${round.text}`),
  ]);
  expect((await overTls('till/sync', { nonce: NONCE.slice(0, 15) }, { token })).status).toBe(400);
  expect((await overTls('till/sync', ROUND, { token, ...impostor })).status).toBe(401);
  expect((await overPlain('till/sync', ROUND, token)).status).toBe(401);
  expect((await overTls('feed', undefined, { token, method: 'GET' })).status).toBe(404);
  expect((await manage('GET /api/kds/screens')).body.screens).toMatchObject([
    { online: true, lastIp: '127.0.0.1' },
  ]);
  expect((await overTls('unpair', {}, { token })).json).toEqual({ ok: true });
  // Only the till itself hears that it has no orders here: to anybody else the hub says nothing of them.
  const letGo = { error: 'screen_unauthorized', ownOrders: [] };
  expect((await overTls('till/sync', ROUND, { token })).json).toEqual(letGo);
  expect((await overTls('unpair', {}, { token, ...impostor })).json).toEqual({ error: letGo.error });
  expect(till.errors).toEqual([]);
});

test('an old link whose upgrade was not heard keeps working, until the till itself comes over TLS', async () => {
  const { shop, hubId, fingerprint, second, overTls, overPlain, issueCode, manage } = await openHub();
  const code = await issueCode('till');
  const { screenId, token, macKey } = shop.engine.pairKdsScreen({ ...shop.atTill, code, till: second });
  await manage(`POST /api/kds/screens/${screenId}/confirm`);
  const upgrade = (key: string) =>
    overTls('till/secure', { v: 2, mac: proof(key, step('till-up', hubId, fingerprint)) }, { token });
  const plainRound = async () => (await overPlain('till/sync', ROUND, token)).status;

  expect((await upgrade('overheard the token only')).status).toBe(401);
  expect((await upgrade(macKey!)).json).toEqual({
    mac: proof(macKey!, step('till-up-ans', hubId, fingerprint)),
  });
  await overTls('till/sync', ROUND, { token, identity: newLanIdentity(Date.now()) });
  expect([await plainRound(), await plainRound(), (await upgrade(macKey!)).status]).toEqual([200, 200, 200]);
  expect([(await overTls('till/sync', ROUND, { token })).status, await plainRound()]).toEqual([200, 401]);
});
