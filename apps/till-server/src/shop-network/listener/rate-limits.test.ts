import { beforeEach, expect, test } from 'vitest';
import { createKdsLimits, type KdsLimits } from './rate-limits.ts';
import { KDS_LIMIT_MAX_KEYS, TokenBuckets } from './token-buckets.ts';

let now: number;
let limits: KdsLimits;
beforeEach(() => {
  now = 0;
  limits = createKdsLimits(() => now);
});

test.each([
  ['screen', 240, 1],
  ['till', 120, 1],
  ['handshake', 30, 2],
  ['authFailure', 30, 60],
] as const)('%s lets %i through at once, and each key has its own count', (limit, burst, retryAfterS) => {
  for (let n = 0; n < burst; n++) expect(limits[limit]('a').ok).toBe(true);
  expect(limits[limit]('a')).toEqual({ ok: false, retryAfterS });
  expect(limits[limit]('b').ok).toBe(true);
  now += 60_000 / burst;
  expect([limits[limit]('a').ok, limits[limit]('a').ok]).toEqual([true, false]);
});

test.each([
  ['authFailure', 'lockedOut', 31],
  ['pairFailed', 'pairGate', 6],
] as const)('%s closes %s for a minute at failure %i', (fail, gate, last) => {
  for (let n = 1; n < last; n++) limits[fail]('a');
  expect(limits[gate]('a').ok).toBe(true);
  limits[fail]('a');
  now = 58_500;
  expect(limits[gate]('a')).toEqual({ ok: false, retryAfterS: 2 });
  now = 60_000;
  expect(limits[gate]('a').ok).toBe(true);
});

test('guessers at many addresses hold back themselves, not the next tablet', () => {
  for (let n = 0; n < 20; n++) limits.pairFailed(`guesser ${n}`);
  expect(limits.pairGate('guesser 7')).toEqual({ ok: false, retryAfterS: 3 });
  expect(limits.pairGate('tablet').ok).toBe(true);
});

test('a full table forgets a key with nothing against it before one that owes tokens', () => {
  const buckets = new TokenBuckets(5, () => now);
  for (let n = 0; n < 5; n++) buckets.take('guesser');
  for (let n = 1; n < KDS_LIMIT_MAX_KEYS; n++) buckets.take(`key ${n}`);
  now = 12_000;
  buckets.take('newcomer');
  expect(buckets.depleted('guesser')).toBe(true);
  for (let n = 0; n < KDS_LIMIT_MAX_KEYS; n++) buckets.take(`flood ${n}`);
  expect(buckets.depleted('guesser')).toBe(false);
});
