import { b64 } from '@kavru/domain/shop-network/base64url';
import { afterEach, expect, test, vi } from 'vitest';
import {
  filled,
  HUB,
  SCREEN,
  VECTOR,
  vectorBy,
} from '../../../../tests/support/shop-network/channel-vector.ts';
import { channel, kdsCodeKey } from './ciphers.ts';
import { createKdsApiClient } from './hub-client.ts';
import { type KdsScreenRecord, readScreenRecord, writeScreenRecord } from './screen-record.ts';

type Reply = [status: number, body: unknown];

const ACTIVE = { ...SCREEN, status: 'active', verifyNumber: null } as const;
const SEALED: KdsScreenRecord = { ...ACTIVE, key: VECTOR.channelKey, hub: HUB };
const SID = b64(filled(0x51, 16));
const REPLIES: Record<string, Reply> = {
  hello: [200, { hub: HUB, ch: b64(filled(0x41, 16)) }],
  pair2: [200, { e: VECTOR.pairH, c: VECTOR.pairAnswer }],
  hs: [200, { sid: SID, e: VECTOR.eH, mac: VECTOR.handshakeAnswer }],
  s: [200, { n: 1, c: VECTOR.answer1 }],
  upgrade: [200, { e: VECTOR.eH, mac: VECTOR.upgradeAnswer }],
  move: [200, { e: VECTOR.eH, c: VECTOR.moveAnswer }],
};

afterEach(() => vi.restoreAllMocks());

/** A tablet that draws the known private key, and a hub that gives the known answers. */
function tablet(replies: Record<string, Reply> = {}, record = SEALED, privateKey = 0x31) {
  vi.spyOn(crypto, 'getRandomValues').mockImplementation(
    (bytes) => (bytes as Uint8Array).fill(privateKey) as never,
  );
  const sent: [string, unknown][] = [];
  const [onUnpaired, onSecured] = [vi.fn(), vi.fn()];
  const client = createKdsApiClient({
    screen: () => record,
    onUnpaired,
    onSecured,
    async fetch(path, init) {
      const route = String(path).replace('/kds/api/', '');
      sent.push([route, JSON.parse(String(init?.body ?? null))]);
      const [status, body] = replies[route] ?? REPLIES[route]!;
      return new Response(JSON.stringify(body), { status });
    },
  });
  const count = (route: string) => sent.filter(([name]) => name === route).length;
  return { client, sent, count, onUnpaired, onSecured };
}

test('the browser makes every key, proof and sealed message to the byte', async () => {
  expect(vectorBy(channel, await kdsCodeKey('abcd-2345', HUB))).toEqual(VECTOR);
});

test('pairing gives the channel key and the check number', async () => {
  const { client, sent } = tablet({}, SEALED, 0x21);
  expect(await client.pair('abcd-2345')).toEqual({
    screen: SCREEN,
    key: VECTOR.channelKey,
    hub: HUB,
    verifyNumber: 42,
  });
  expect(sent[1]).toEqual(['pair2', { v: 2, e: VECTOR.pairT, mac: VECTOR.pairProof }]);
});

test('a request goes sealed, and an answer that is played again is not believed', async () => {
  const { client, sent, count } = tablet();
  await expect(client.me()).rejects.toMatchObject({ status: 401, code: 'screen_pending', unpaired: false });
  expect(sent.slice(1)).toMatchObject([
    ['hs', { mac: VECTOR.handshakeProof }],
    ['s', { sid: SID, n: 1, c: VECTOR.request1 }],
  ]);
  await expect(client.me()).rejects.toThrow('hub_unauthenticated');
  expect(count('hs')).toBe(1);
});

test.each<[string, Reply, string]>([
  ['hs', [401, { error: 'screen_unauthorized', proof: VECTOR.revokedProof }], 'screen_unauthorized'],
  ['hs', [401, { error: 'screen_unauthorized', proof: VECTOR.moveProof }], 'hub_unauthenticated'],
  ['hs', [401, 'Login required'], 'hub_unauthenticated'],
  ['hs', [401, { error: 'screen_conflict' }], 'screen_conflict'],
  ['hs', [200, { sid: SID, e: VECTOR.eH, mac: VECTOR.moveProof }], 'hub_unauthenticated'],
  ['hello', [401, null], 'hub_unauthenticated'],
  ['s', [401, { error: 'screen_unauthorized' }], 'hub_unauthenticated'],
  ['s', [401, { error: 'session_unknown' }], 'network'],
  ['s', [503, []], 'http_503'],
])('only the hub can unpair a screen: %s answers %j', async (route, reply, code) => {
  const { client, count, onUnpaired } = tablet({ [route]: reply });
  const unpaired = code === 'screen_unauthorized';
  await expect(client.me()).rejects.toMatchObject({ code, unpaired });
  expect(onUnpaired).toHaveBeenCalledTimes(Number(unpaired));
  if (code === 'network') expect(count('hs')).toBe(2);
});

test('an old screen upgrades once for all its requests, and goes on by token while it cannot', async () => {
  const old = { ...ACTIVE, token: `kds1.${SCREEN.screenId}.${b64(filled(0x61))}` };
  const upgrading = tablet({}, old);
  await Promise.allSettled([upgrading.client.me(), upgrading.client.me()]);
  expect(upgrading.onSecured.mock.calls).toEqual([[{ key: VECTOR.upgradeKey, hub: HUB }]]);

  const { client, count } = tablet(
    { upgrade: [500, null], 'feed?since=0&epoch=e&visible=1': [200, { cursor: 4 }] },
    old,
  );
  for (let n = 0; n < 2; n++)
    expect(await client.feed({ since: 0, epoch: 'e', visible: true })).toEqual({ cursor: 4 });
  expect(count('upgrade')).toBe(1);
});

test('a move ticket gives a new key', async () => {
  const { client } = tablet();
  const redeem = (byte: number) =>
    client.redeemMove({ ...SCREEN, ticket: b64(filled(byte)) }, '192.168.1.5:4318');
  expect([await redeem(0x71), await redeem(0x72)]).toEqual([
    { screen: SCREEN, key: VECTOR.moveScreenKey, hub: HUB },
    null,
  ]);
});

test('an answer that stalls in its body times out', async () => {
  const fetch = async (_: unknown, init?: RequestInit) => {
    const text = () => new Promise((_, reject) => init?.signal?.addEventListener('abort', reject));
    return { status: 200, headers: new Headers(), text } as Response;
  };
  await expect(createKdsApiClient({ fetch, timeoutMs: 10 }).hello()).rejects.toThrow('timeout');
});

test('a stored record counts only with a credential', () => {
  writeScreenRecord(SEALED);
  expect(readScreenRecord()).toEqual(SEALED);
  writeScreenRecord({ ...ACTIVE, hub: HUB });
  expect(readScreenRecord()).toBeNull();
});
