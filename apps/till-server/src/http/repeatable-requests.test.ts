/*
 * Checks that a POST sent again under the same `x-request-id` is booked once and answered from the
 * stored answer. The routes here write their text into a `note` table, so the notes show how often
 * a handler really ran, and the `x-recorded-earlier` header shows whether an answer was a repeat.
 * The tests share one shop and one till; `requestId` is shared too, and `post` reads it at each
 * call, so a test repeats a request by leaving it alone and starts a new one by replacing it.
 */
import { findStoredAnswer } from '@kavru/checkout-engine/store/stored-answers';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { newId } from '@kavru/domain/ids-and-hashes';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { openTill, type TestTill } from '@kavru/tests/support/till';
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { badInputAs400 } from './bad-input.ts';
import { unread } from './declared-fields.ts';
import { HttpError } from './http-error.ts';
import { route } from './route.ts';
import type { Till } from './route-context.ts';

interface Note {
  text: string;
  refused?: boolean;
}

/** In place of the real ones, which need a shop. Each writes a note. */
const noteRoutes = ({ engine: { db } }: Till) => [
  route('POST /api/suppliers', 'auth', { body: unread<Note>() }, ({ body: { text, refused } }) => {
    // Stored before the refusal below, so that a test can see what becomes of a change when its
    // request is refused afterwards.
    withTransaction(db, () => db.run('INSERT INTO note VALUES (?)', String(text)));
    if (refused) throw new HttpError(409, 'wrong_pin');
    return { text };
  }),
  route('POST /api/families', 'auth', { body: unread<Note>() }, async ({ body: { text } }) => {
    // Holds the request open until the test resolves `cloud`; where a test has not set it, this
    // goes on at once.
    await cloud;
    withTransaction(db, () => db.run('INSERT INTO note VALUES (?)', String(text)));
    return { text };
  }),
  route('POST /api/notes', 'auth', () => {}),
  ...badInputAs400([
    route('POST /api/categories', 'auth', { body: unread<Note>() }, ({ body: { text } }) => {
      withTransaction(db, () => db.run('INSERT INTO note VALUES (?)', String(text)));
      return { text };
    }),
  ]),
];

let shop: TestShop;
let till: TestTill;
let cloud: Promise<void>;
let requestId: string;

beforeAll(async () => {
  shop = openTestShop();
  shop.db.exec('CREATE TABLE note (text TEXT)');
  till = await openTill(shop, [noteRoutes]);
});
// Stored answers stay from test to test; the new id keeps them from being found.
beforeEach(() => {
  shop.db.exec('DELETE FROM note');
  requestId = newId();
});

async function post(text: string, { path = '/api/suppliers', by = shop.cashier, refused = false } = {}) {
  const headers = {
    'content-type': 'application/json',
    cookie: `kavru_sid=${by.sessionId}`,
    'x-request-id': requestId,
  };
  const answer = await till.send('POST', path, headers, JSON.stringify({ text, refused }));
  // The third is undefined unless the answer is a repeat.
  return [answer.status, answer.body.text ?? answer.body.error, answer.headers['x-recorded-earlier']];
}

const notes = () => shop.db.all<{ text: string }>('SELECT text FROM note').map(({ text }) => text);

it('does once what is sent again, and says whether the first attempt had said the same', async () => {
  expect(await post('tea')).toEqual([200, 'tea', undefined]);
  expect(await post('tea')).toEqual([200, 'tea', 'same']);
  // Other content under a known id is not booked: the first text comes back, marked "other".
  expect(await post('coffee')).toEqual([200, 'tea', 'other']);
  expect(notes()).toEqual(['tea']);
});

it('does once what a colleague sends again, and takes the id for a new one elsewhere', async () => {
  await post('tea');
  expect(await post('tea', { by: shop.owner })).toEqual([200, 'tea', 'same']);
  expect(await post('tea', { path: '/api/families' })).toEqual([200, 'tea', undefined]);
  expect(notes()).toHaveLength(2);
});

it('keeps what a refused request had stored, and does it when it is sent again', async () => {
  expect(await post('a wrong PIN', { refused: true })).toEqual([409, 'wrong_pin', undefined]);
  // The refusal was not kept as the answer to this id, so the handler runs again.
  expect(await post('a right one')).toEqual([200, 'a right one', undefined]);
  expect(notes()).toEqual(['a wrong PIN', 'a right one']);
});

it('lets a repeat wait for a request that waits for the cloud', async () => {
  let answers = () => {};
  cloud = new Promise((resolve) => {
    answers = resolve;
  });
  const both = [post('Souk', { path: '/api/families' }), post('Souk', { path: '/api/families' })];
  // Both requests have taken the old id by now. The new one lets a third through while they wait.
  requestId = newId();
  await post('meanwhile');
  answers();
  expect((await Promise.all(both)).map(([, , earlier]) => earlier).sort()).toEqual(['same', undefined]);
  expect(notes()).toEqual(['meanwhile', 'Souk']);
});

// One id is too short, the other a valid one with a character too many.
it.each(['1', `${newId()}0`])('refuses "%s" as an id', async (id) => {
  requestId = id;
  expect(await post('tea')).toEqual([400, 'bad_request_id', undefined]);
  expect(notes()).toEqual([]);
});

it('refuses an id where nothing is booked', async () => {
  expect(await post('tea', { path: '/api/notes' })).toEqual([400, 'bad_request_id', undefined]);
});

it('stores nothing, neither change nor answer, on a full disk', async () => {
  const { page_count: pages } = shop.db.get<{ page_count: number }>('PRAGMA page_count')!;
  // The database may not grow beyond its present size, so the long text finds no room.
  shop.db.exec(`PRAGMA max_page_count = ${pages}`);
  const long = 'x'.repeat(200_000);
  expect(await post(long)).toEqual([507, 'storage_full', undefined]);
  shop.db.exec('PRAGMA max_page_count = 1000000');
  expect(notes()).toEqual([]);
  expect(await post(long)).toEqual([200, long, undefined]);
});

it.each(['/api/suppliers', '/api/categories'])(
  'books nothing at %s without storing its answer',
  async (path) => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    // Makes storing the answer fail after the handler has written its note. The note must then be
    // gone as well.
    shop.db.exec(
      `CREATE TRIGGER torn BEFORE INSERT ON stored_answer BEGIN SELECT RAISE(ABORT, 'power cut'); END`,
    );
    expect(await post('tea', { path })).toEqual([500, 'internal', undefined]);
    // The next path creates the trigger under the same name, which fails while this one exists.
    shop.db.exec('DROP TRIGGER torn');
    expect(notes()).toEqual([]);
  },
);

it('keeps answers for a day', async () => {
  await post('tea');
  // The empty content differs from what was sent, hence `isSameContent` is false below.
  const request = { requestId, address: '/api/suppliers', content: {} };
  expect(findStoredAnswer(shop.db, request)).toEqual({ answer: { text: 'tea' }, isSameContent: false });
  // A day has 86,400,000 ms, so this answer is one second too old.
  shop.db.run('UPDATE stored_answer SET answered_at = ?', new Date(Date.now() - 86_401_000).toISOString());
  requestId = newId();
  await post('coffee');
  expect(findStoredAnswer(shop.db, request)).toBeUndefined();
});
