import { createHash } from 'node:crypto';
import {
  bytesOf,
  derive,
  ephemeral,
  openAnswer,
  proof,
  step,
  text,
} from '@kavru/tests/support/shop-network/channel-by-hand';
import { Tablet } from '@kavru/tests/support/shop-network/sealed-tablet';
import { openShopNetwork } from '@kavru/tests/support/shop-network/shop-network';
import { expect, test } from 'vitest';

const LOW_ORDER_KEY = text(new Uint8Array(32));

test('an old tablet trades its token for a key, and the token ends with its first handshake', async () => {
  const { shop, hubId, peer, issueCode, manage } = await openShopNetwork();
  const ask = peer(21);
  const { screenId, token } = shop.engine.pairKdsScreen({ ...shop.atTill, code: await issueCode('kitchen') });
  await manage(`POST /api/kds/screens/${screenId}/confirm`);
  const bearer = { authorization: `Bearer ${token}` };
  const tokenGets = async () => (await ask('GET /kds/api/feed', '', bearer)).status;

  await manage('POST /api/kds/security', { requireSecure: true });
  expect(await tokenGets()).toBe(401);
  await manage('POST /api/kds/security', { requireSecure: false });
  expect((await ask('POST /kds/api/upgrade', { v: 2, e: LOW_ORDER_KEY }, bearer)).status).toBe(400);

  const { e, agree } = ephemeral();
  const { body } = await ask('POST /kds/api/upgrade', { v: 2, e }, bearer);
  const salt = createHash('sha256').update(token.split('.')[2]!).digest();
  const channelKey = derive(agree(body.e), salt, step('upgrade', hubId, screenId, e, body.e));
  expect(body.mac).toBe(proof(channelKey, step('upgrade-ans', hubId, screenId, e, body.e)));
  expect(await tokenGets()).toBe(200);

  expect((await new Tablet(ask, { hubId, screenId, channelKey }).call('GET /kds/api/feed')).status).toBe(200);
  await manage('POST /api/kds/security', { requireSecure: false });
  expect(await tokenGets()).toBe(401);
});

test('a tablet moves with a ticket: once, and only through the address that it names', async () => {
  const { hubId, port, peer, addTablet } = await openShopNetwork();
  const tablet = await addTablet();
  const { screenId: s } = tablet;
  const to = `127.0.0.1:${port}`;
  const ticketFor = async (body: object) => (await tablet.call('POST /kds/api/move-ticket', body)).body;
  expect(await ticketFor({})).toEqual({ addrs: [to] });
  expect(await ticketFor({ to: '192.168.1.66:80' })).toEqual({ error: 'invalid_value' });

  const ticket = bytesOf((await ticketFor({ to })).ticket);
  const { e, agree } = ephemeral();
  const request = { v: 2, s, e, mac: proof(ticket, step('move', hubId, s, to, e)) };
  const move = (body: object, host = to, from = 21) => peer(from)('POST /kds/api/move', body, { host });
  expect((await move(request, '127.0.0.1')).status).toBe(401);
  expect((await move({ ...request, e: ephemeral().e })).status).toBe(401);
  expect((await move(request, to, 66)).body).toEqual({ error: 'screen_conflict' });

  const { body } = await move(request);
  const keyOf = (word: string) => derive(agree(body.e), ticket, step(word, hubId, s, e, body.e));
  expect(openAnswer(keyOf('move-ans'), 0, step('move-ans', hubId, s), body.c)).toEqual({
    screenId: s,
    kind: 'kitchen',
    stations: ['cuisine'],
    label: 'Chaud',
  });
  expect((await move(request)).status).toBe(401);
  expect([(await tablet.call('GET /kds/api/me')).status, (await tablet.handshake()).status]).toEqual([
    401, 401,
  ]);
  const moved = new Tablet(peer(21), { hubId, screenId: s, channelKey: keyOf('move-key') });
  expect((await moved.call('GET /kds/api/me')).status).toBe(200);
});
