/*
 * Runs the sync loop for a linked shop against a scripted cloud and judges it by the push
 * summaries in `ticks`, the requests that the cloud saw and the events left in the outbox. `start`
 * launches the loop without waiting for it, and `ended` settles once the loop has stopped. Pauses
 * default to an hour or half of one, so a further round needs a nudge or a shorter pause chosen by
 * the test. The last table checks the retry delay by itself.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { JsonRecord } from '@kavru/domain/json-values';
import { type LinkedShop, openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import type { Answering } from '@kavru/tests/support/cloud/scripted-cloud';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { CatalogueSyncResult } from './catalogue-sync.ts';
import type { PushSummary } from './outbox-push.ts';
import { retryDelayMs, runSyncLoop, type SyncLoopOptions } from './sync-loop.ts';

const PUSH = 'POST /v1/sync/push';
const CATALOGUE = 'GET /v1/catalogue/changes';
const STAFF = 'GET /v1/staff/changes';
/** A pause that no test outlives: what happens in spite of it did not wait. */
const HOUR = 3_600_000;
/** Enough for several rounds that would not pause. */
const A_WHILE = 150;

let shop: LinkedShop;
let abort: AbortController;
let nudge: EventTarget;
let ticks: PushSummary[];
let ended: Promise<void>;

beforeEach(async () => {
  shop = await openLinkedShop();
  abort = new AbortController();
  nudge = new EventTarget();
  ticks = [];
  ended = Promise.resolve();
});

afterEach(async () => {
  // The abort has to come first: the loop is usually asleep for up to an hour, and awaiting it
  // before would hang the cleanup.
  abort.abort();
  await ended;
  vi.restoreAllMocks();
});

function start(options: SyncLoopOptions = {}): void {
  ended = runSyncLoop(shop.engine, shop.client, shop.config, {
    intervalMs: HOUR,
    retryBaseMs: HOUR,
    // Takes chance out: every retry pause is half of its exponential value, so the default after a
    // first failure is 30 minutes.
    random: () => 0,
    signal: abort.signal,
    nudge,
    onTick: (push) => ticks.push(push),
    ...options,
  });
}

function record(count = 1): void {
  for (let event = 0; event < count; event += 1) {
    shop.engine.enqueueOutboxEvent({
      tenantId: shop.tenantId,
      deviceId: shop.device.deviceId,
      aggregateId: `${event}`,
      eventType: 'test.happened',
      payload: {},
      occurredAt: '2026-01-15T11:00:00.000Z',
    });
  }
}

const wake = () => nudge.dispatchEvent(new Event('nudge'));
const until = (condition: () => boolean) =>
  vi.waitFor(() => expect(condition()).toBe(true), { timeout: 5000, interval: 5 });

const postponeAll: Answering = ({ body }) => ({
  body: {
    outcomes: (body.events as JsonRecord[]).map(({ eventId }) => ({ eventId, status: 'retry' })),
    eventSchemaMax: 3,
  },
});

// The last column is what the second push carries once two events wait: both when the first was
// postponed, but one after a 413.
it.each<[string, Answering, number]>([
  ['postpones', postponeAll, 2],
  ['refuses', () => ({ status: 413 }), 1],
])(
  'one event that the cloud %s for ever holds neither catalogue, staff nor new sales up',
  async (_, answering, next) => {
    record();
    shop.cloud.answer(PUSH, answering);
    start();
    await shop.cloud.waitForRequests(CATALOGUE, 1);
    await shop.cloud.waitForRequests(STAFF, 1);
    // Gives a premature retry time to show. A push whose events are all postponed counts as a
    // failure, so the loop should now sleep although the cloud answers.
    await pause(A_WHILE);
    expect(ticks).toMatchObject([{ pushed: 1, retryable: 1, transport: 'answered' }]);

    record();
    wake();
    await shop.cloud.waitForRequests(STAFF, 2);
    expect(ticks[1]).toMatchObject({ pushed: next, retryable: next });
  },
);

it('offers a postponed event again ever more rarely', async () => {
  record();
  shop.cloud.answer(PUSH, postponeAll);
  start({ retryBaseMs: 100, catalogue: false, multiTill: false });
  const started = performance.now();
  // Four ticks enclose three pauses of 50, 100 and 200 ms, together 350; the bound below leaves 10
  // ms for timer inaccuracy.
  await until(() => ticks.length === 4);
  // Half of 100, 200 and 400 ms.
  expect(performance.now() - started).toBeGreaterThan(340);
});

it('empties a long outbox before anything else, then rests', async () => {
  record(250);
  start({ audit: true });
  await shop.cloud.waitForRequests(STAFF, 1);
  await pause(A_WHILE);
  // After the first two pushes 150 and 50 events still wait, so the loop starts over before any
  // other step. The third leaves none and lets the catalogue go ahead.
  expect(ticks.map((push) => push.accepted)).toEqual([100, 100, 50]);
  const routes = shop.cloud.requests.map((request) => request.route);
  expect(routes.slice(0, 5)).toEqual([PUSH, PUSH, PUSH, 'POST /v1/catalogue/changes', CATALOGUE]);
  expect(routes.indexOf(STAFF)).toBeGreaterThan(4);
  expect(shop.cloud.events).toHaveLength(250);
});

it('sends the audit trail in the same round as the sales', async () => {
  shop.engine.setTipSetting({ ...shop.owner, enabled: true });
  record();
  start({ audit: true });
  await shop.cloud.waitForRequests(CATALOGUE, 1);
  // The audit batch goes out in a second push within the round, which `onTick` does not report.
  expect(ticks).toHaveLength(1);
  expect(shop.cloud.events.map((event) => event.eventType)).toContain('audit.batch');
  expect(shop.engine.countPendingOutbox()).toBe(0);
});

describe('without the cloud', () => {
  it('keeps trying, and says when events reach it again', async () => {
    const onReconnected = vi.fn();
    record();
    await shop.cloud.turnOff();
    start({ retryBaseMs: 10, onReconnected });
    await until(() => ticks.length >= 3);
    expect(ticks.every((push) => push.transport === 'unreachable')).toBe(true);
    await shop.cloud.turnOn();
    await until(() => onReconnected.mock.calls.length > 0);
    // Failed rounds tick too, so the number of ticks equals the round that got through. With the
    // outbox empty the loop then rests for an hour.
    expect(onReconnected).toHaveBeenCalledExactlyOnceWith(ticks.at(-1), ticks.length);
    expect(shop.cloud.events).toHaveLength(1);
  });

  it('asks nothing else of it, and waits as long as it was told', async () => {
    record();
    shop.cloud.next(PUSH, { status: 429, headers: { 'retry-after': '0.4' } });
    start({ retryBaseMs: 1 });
    const started = performance.now();
    await until(() => ticks.length === 1);
    await until(() => ticks.length === 2);
    // The loop takes the longer of its own delay, here 1 ms, and the 400 ms from the header.
    expect(performance.now() - started).toBeGreaterThan(390);
    expect(shop.cloud.requests.slice(0, 2).map((request) => request.route)).toEqual([PUSH, PUSH]);
  });
});

describe('a nudge', () => {
  it('ends the pause between rounds and after a failure', async () => {
    start({ catalogue: false, multiTill: false });
    await until(() => ticks.length === 1);
    record();
    shop.cloud.next(PUSH, { status: 500 });
    await pause(20);
    wake();
    await until(() => ticks.length === 2);
    // The tick comes before the sleep. A nudge that slips in between after a failed push is
    // ignored, and the third tick would then not come in time.
    await pause(20);
    wake();
    await until(() => ticks.length === 3);
    expect(ticks.map((push) => push.accepted)).toEqual([0, 0, 1]);
  });

  it('during a round starts the next one at once, unless nothing got through', async () => {
    shop.cloud.next(CATALOGUE, { delayMs: 50 });
    start();
    await shop.cloud.waitForRequests(CATALOGUE, 1);
    // Only noted while the round runs: the loop looks at it after the last step and then skips the
    // pause.
    wake();
    await until(() => ticks.length === 2);
    await shop.cloud.waitForRequests(STAFF, 2);

    record();
    await pause(50);
    shop.cloud.next(PUSH, { status: 500, delayMs: 50 });
    wake();
    await shop.cloud.waitForRequests(PUSH, 1);
    wake();
    await pause(A_WHILE);
    expect(ticks).toHaveLength(3);
  });
});

describe('stops at once', () => {
  it.each([
    ['between two rounds', undefined],
    ['after a failure', { status: 500 }],
    ['while the cloud keeps it away', { status: 429, headers: { 'retry-after': '3600' } }],
  ])('%s', async (_when, turn) => {
    if (turn) {
      record();
      shop.cloud.next(PUSH, turn);
    }
    start({ catalogue: false, multiTill: false });
    await until(() => ticks.length === 1);
    await pause(20);
    abort.abort();
    await ended;
    expect(ticks).toHaveLength(1);
  });

  it.each([
    [PUSH, 1],
    [CATALOGUE, 3],
  ])('when the answer to %s has come, without another request', async (route, requests) => {
    record();
    shop.cloud.next(route, { delayMs: 50 });
    start();
    await shop.cloud.waitForRequests(route, 1);
    abort.abort();
    await ended;
    // The push is the first request; the catalogue step then posts its changes and asks for new
    // ones, which makes three. The answer under way is still applied, as the empty outbox shows.
    expect(shop.cloud.requests).toHaveLength(requests);
    expect(shop.engine.countPendingOutbox()).toBe(0);
  });

  it('and does not begin when it was stopped before', async () => {
    abort.abort();
    start();
    await ended;
    expect(ticks).toEqual([]);
  });
});

it('survives what goes wrong around it', async () => {
  const shown = vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = () => {
    throw new Error('device.json cannot be written');
  };
  const results: CatalogueSyncResult[] = [];
  start({
    retryBaseMs: 20,
    onTick: broken,
    onCatalogue: (result) => {
      results.push(result);
      broken();
    },
  });
  await shop.cloud.waitForRequests(STAFF, 1);
  expect(results).toMatchObject([{ ok: true }]);

  // The store fails for a moment: the next push finds it sound again.
  shop.db.run('ALTER TABLE outbox RENAME TO outbox_away');
  wake();
  await until(() => shown.mock.calls.some(([message]) => message === '[sync] push failed:'));
  // The table must be back before `record` can write to it. The loop's own retries, 10 ms after
  // the first failure, then pick the event up.
  shop.db.run('ALTER TABLE outbox_away RENAME TO outbox');
  record();
  await shop.cloud.waitForRequests(PUSH, 1);
  await until(() => shop.engine.countPendingOutbox() === 0);
});

it.each([
  [0, 1, 2500],
  [0.5, 1, 3750],
  [0.9999, 1, 5000],
  [0, 2, 5000],
  [0, 6, 80_000],
  [0, 7, 150_000],
  [0, 5000, 150_000],
])('with a chance of %d waits after failure %d for %d ms', (chance, failures, ms) => {
  // Failure 6 gives 5000 × 32 = 160,000, halved to 80,000. Failure 7 would give 320,000, so the
  // cap of 300,000 applies and half of it remains. After 5000 failures the power is infinite and
  // the cap still holds.
  expect(retryDelayMs(failures, 5000, 300_000, () => chance)).toBe(ms);
});
