import { beforeEach, expect, test } from 'vitest';
import { SESSIONS_MAX, SessionStore } from './channel-sessions.ts';

const KEYS = { c2s: new Uint8Array(32), s2c: new Uint8Array(32) };
let now: number;
let store: SessionStore;
beforeEach(() => {
  now = 0;
  store = new SessionStore(() => now);
});

test('each counter opens once, in any order within the window', () => {
  const session = store.create('a', KEYS);
  const opens = (n: unknown): boolean => {
    if (!store.fresh(session, n)) return false;
    store.commit(session, n);
    return true;
  };
  const counters = [0, 1, 1, 2000, 977, 977, 976, 1, 1999, -1, 2000.5, '2001', 2 ** 48, 5_000_000, 2001];
  expect(counters.filter(opens)).toEqual([1, 2000, 977, 1999, 5_000_000]);
  expect(session.seen.size).toBe(1);
});

test('a fifth session replaces one that was never used, else the one used longest ago', () => {
  const sessions = [1, 2, 3, 4].map(() => store.create('a', KEYS));
  const alive = () => sessions.map(({ sid }) => store.get(sid) !== undefined);
  for (const index of [1, 0, 3]) store.commit(sessions[index]!, 1);
  store.commit(store.create('a', KEYS), 1);
  expect(alive()).toEqual([true, true, false, true]);
  store.create('a', KEYS);
  expect(alive()).toEqual([true, false, false, true]);
});

test('the store has a limit, and keeps the session that is at work', () => {
  const working = store.create('a', KEYS);
  store.commit(working, 1);
  for (let n = 0; n < 2 * SESSIONS_MAX; n++) store.create(`screen ${n}`, KEYS);
  expect([store.size, store.get(working.sid)]).toEqual([SESSIONS_MAX, working]);
});

test('a session lives thirty idle minutes, however often it is looked at', () => {
  const { sid } = store.create('a', KEYS);
  now = 30 * 60_000;
  expect(store.get(sid)).toBeDefined();
  now += 1;
  expect([store.get(sid), store.size]).toEqual([undefined, 0]);
});

test('a move ticket lasts a minute, until the next one or the end of the pairing', () => {
  store.issueTicket('a', 'old');
  const ticket = store.issueTicket('a', 'new');
  store.issueTicket('b', 'new');
  store.dropScreen('b');
  now = 60_000;
  expect([store.ticketOf('a'), store.ticketOf('b')]).toMatchObject([{ ticket, dest: 'new' }, undefined]);
  now += 1;
  expect(store.ticketOf('a')).toBeUndefined();
});
