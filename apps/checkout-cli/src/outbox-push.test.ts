import { rmSync, writeFileSync } from 'node:fs';
import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { JsonRecord } from '@kavru/domain/json-values';
import { type LinkedShop, openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { credentialPathFor } from './device-credential.ts';
import { pushPendingOutbox } from './outbox-push.ts';

const PUSH = 'POST /v1/sync/push';

let shop: LinkedShop;
beforeEach(async () => {
  shop = await openLinkedShop();
});

const push = () => pushPendingOutbox(shop.engine, shop.client, shop.config);

/** Something that happened at the till, named so that the order can be followed. */
function record(name: string, payload: object = {}, eventType = 'test.happened', on: TestShop = shop): void {
  on.engine.enqueueOutboxEvent({
    tenantId: on.tenantId,
    deviceId: on.device.deviceId,
    aggregateId: name,
    eventType,
    payload,
    occurredAt: '2026-01-15T23:30:00.000Z',
  });
}

const pending = () => shop.engine.listPendingOutbox().map((event) => event.aggregateId);
const arrived = () => shop.cloud.events.map((event) => event.aggregateId);

describe('every event reaches the cloud once and in order', () => {
  it('when the answers are lost after the cloud took them in', async () => {
    for (const name of ['a', 'b', 'c']) record(name);
    shop.cloud.next(PUSH, { lost: 'answer' }, { body: '{"outcomes":' });
    expect(await push()).toMatchObject({
      pushed: 3,
      retryable: 3,
      transport: 'unreachable',
      delivered: false,
    });
    record('d');
    await push();
    expect(pending()).toEqual(['a', 'b', 'c', 'd']);

    expect(await push()).toMatchObject({ accepted: 1, alreadyAccepted: 3, retryable: 0, delivered: true });
    expect(arrived()).toEqual(['a', 'b', 'c', 'd']);
    expect(pending()).toEqual([]);
    expect(await push()).toMatchObject({ pushed: 0 });
    expect(shop.cloud.requestsTo(PUSH)).toHaveLength(3);
  });

  it('when the till dies before it has noted the answer', async () => {
    record('a');
    shop.cloud.next(PUSH, { delayMs: 100 });
    const dying = push();
    await shop.cloud.waitForRequests(PUSH, 1);
    shop.db.close();
    await expect(dying).rejects.toThrow();

    const db = openDatabase(shop.path);
    shop.engine = new CheckoutEngine(db);
    expect(pending()).toEqual(['a']);
    expect(await push()).toMatchObject({ alreadyAccepted: 1 });
    expect([arrived(), pending()]).toEqual([['a'], []]);
    db.close();
  });

  it('and leaves the outbox only by a verdict on itself', async () => {
    for (const name of ['a', 'b', 'c', 'd']) record(name);
    const [a, b, c, d] = shop.engine.listPendingOutbox().map((event) => event.eventId);
    shop.cloud.answer(PUSH, () => {
      // Recorded while the others are under way, so the cloud cannot know it.
      record('e');
      const e = shop.engine.listPendingOutbox().at(-1)?.eventId;
      const outcomes = [
        { eventId: a, status: 'accepted' },
        { eventId: b, status: 'quarantined' },
        { eventId: c, status: 'later', reason: { text: 'no text' } },
        { eventId: c, status: 'accepted' },
        null,
        { eventId: e, status: 'accepted' },
        { eventId: d, status: 'constructor', reason: 'order_unknown' },
      ];
      return { body: { outcomes } };
    });
    expect(await push()).toMatchObject({
      pushed: 4,
      accepted: 1,
      quarantined: 1,
      retryable: 2,
      retryableReason: 'order_unknown',
      transport: 'answered',
    });
    expect(pending()).toEqual(['c', 'd', 'e']);

    shop.cloud.answer(PUSH, () => ({ body: {} }));
    expect(await push()).toMatchObject({ retryable: 3, retryableReason: 'no_outcome', delivered: true });
    expect(pending()).toEqual(['c', 'd', 'e']);
  });
});

describe('a push that does not get through says why', () => {
  it.each([
    ['throttled', { status: 429, headers: { 'retry-after': '600' } }, { retryAfterMs: 600_000 }],
    ['answered', { status: 403, body: { error: 'device_revoked' } }, { retryableReason: 'device_revoked' }],
    ['unreachable', { status: 500 }, {}],
  ])('%s', async (transport, turn, more) => {
    record('a');
    shop.cloud.next(PUSH, turn);
    expect(await push()).toMatchObject({ pushed: 1, retryable: 1, transport, delivered: false, ...more });
    expect(pending()).toEqual(['a']);
  });

  it('because the till has no credential, or none that it can read', async () => {
    for (const [content, requests, reason] of [
      [null, 1, 'device_auth_required'],
      ['{"v":1', 1, 'credential_unavailable'],
    ] as const) {
      // The process keeps a credential that it has read, so each till is a new one.
      const till = openTestShop();
      record('a', {}, 'test.happened', till);
      const path = credentialPathFor(till.path);
      if (content === null) rmSync(path, { force: true });
      else writeFileSync(path, content);
      const summary = await pushPendingOutbox(till.engine, shop.client, till.config);
      expect(summary).toMatchObject({ retryable: 1, transport: 'answered', retryableReason: reason });
      expect(shop.cloud.requestsTo(PUSH)).toHaveLength(requests);
      expect(till.engine.countPendingOutbox()).toBe(1);
    }
    expect(shop.cloud.requests[0]?.headers).not.toHaveProperty('authorization');
  });
});

describe('what the cloud never takes holds nothing else up:', () => {
  /** The cloud takes every push whose events it can read, but postpones some of them. */
  function cloudThat(finds: { fault?: (names: unknown[]) => number | undefined; postpones?: RegExp }): void {
    shop.cloud.answer(PUSH, ({ body }) => {
      const events = body.events as JsonRecord[];
      const status = finds.fault?.(events.map((event) => event.aggregateId));
      if (status) return { status };
      const outcomes = events.map(({ eventId, aggregateId }) => {
        const isPostponed = finds.postpones?.test(String(aggregateId));
        if (!isPostponed) taken.push(aggregateId);
        return { eventId, status: isPostponed ? 'later' : 'accepted' };
      });
      return { body: { outcomes } };
    });
  }
  let taken: unknown[];
  beforeEach(() => {
    taken = [];
  });
  const sales = Array.from({ length: 150 }, (_, number) => `sale ${number}`);
  const pushTimes = async (times: number) => {
    for (let time = 0; time < times; time += 1) await push();
  };

  it.each([400, 413, 422])('an event for which it refuses the whole push with %d', async (status) => {
    cloudThat({ fault: (names) => (names.includes('unreadable') ? status : undefined) });
    for (const name of sales.slice(0, 70)) record(name);
    record('unreadable');
    for (const name of sales.slice(70)) record(name);
    await pushTimes(20);
    expect(taken).toEqual(sales);
    expect(pending()).toEqual(['unreadable']);
    const reason = `http_${status}`;
    expect(await push()).toMatchObject({ pushed: 1, retryable: 1, retryableReason: reason, delivered: true });

    record('next');
    await push();
    expect(pending()).toEqual(['unreadable']);
  });

  it('an event over which it fails every time', async () => {
    cloudThat({ fault: (names) => (names.includes('indigestible') ? 500 : undefined) });
    record('indigestible');
    for (const name of sales) record(name);
    await pushTimes(5);
    expect(shop.cloud.requestsTo(PUSH)).toHaveLength(5);
    await pushTimes(10);
    expect(taken).toEqual(sales);
    expect(pending()).toEqual(['indigestible']);
  });

  it.each([
    ['postpones everything', { postpones: /./ }],
    ['refuses every push', { fault: () => 400 }],
    ['fails for hours', { fault: () => 500 }],
  ])('and nothing changes its place while the cloud %s', async (_, fault) => {
    const all = Array.from({ length: 252 }, (_, number) => `sale ${number}`);
    for (const name of all) record(name);
    cloudThat(fault);
    await pushTimes(12);
    cloudThat({});
    await pushTimes(3);
    expect(taken).toEqual(all);
  });

  it('but for what refers to it', async () => {
    cloudThat({ fault: (names) => (names.includes('unreadable') ? 400 : undefined) });
    record('unreadable');
    record('its return', { return: { originalSaleId: 'unreadable' } });
    record('their serials', { serialEvents: [{ returnId: 'its return' }] });
    for (const name of sales) record(name);
    await pushTimes(12);
    expect(taken).toEqual(sales);
    cloudThat({});
    await pushTimes(2);
    expect(taken.slice(sales.length)).toEqual(['unreadable', 'its return', 'their serials']);
  });

  it('a sale that it postpones while it takes the return from the same push', async () => {
    cloudThat({ postpones: /sale/ });
    record('sale');
    record('its return', { return: { originalSaleId: 'sale' } });
    await pushTimes(6);
    expect(pending()).toEqual(['sale']);
    cloudThat({});
    await push();
    expect(taken).toEqual(['its return', 'sale']);
  });

  it('a long run of events that it cannot read', async () => {
    cloudThat({
      fault: (names) => (names.some((name) => /unreadable/.test(String(name))) ? 400 : undefined),
    });
    for (let number = 0; number < 15; number += 1) record(`unreadable ${number}`);
    for (const name of sales.slice(0, 5)) record(name);
    await pushTimes(12);
    expect(taken.toSorted()).toEqual(sales.slice(0, 5));
  });

  it('pushes that are larger than it allows', async () => {
    cloudThat({ fault: (names) => (names.length > 30 ? 413 : undefined) });
    for (const name of sales) record(name);
    await pushTimes(6);
    expect(taken).toEqual(sales);
  });

  it('more events than go into one push', async () => {
    cloudThat({ postpones: /stuck/ });
    for (let number = 0; number < 250; number += 1) record(`stuck ${number}`);
    for (const name of sales) record(name);
    await pushTimes(12);
    expect(taken).toEqual(sales);

    // Each of them still gets its turn.
    shop.cloud.requests.length = 0;
    record('next');
    await pushTimes(3);
    expect(taken.at(-1)).toBe('next');
    const offered = shop.cloud.requests.flatMap(({ body }) => body.events as JsonRecord[]);
    expect(new Set(offered.map((event) => event.aggregateId)).size).toBe(251);
    cloudThat({});
    await pushTimes(3);
    expect(pending()).toEqual([]);
  });
});

it('sends less at a time over a slow line', async () => {
  for (let sale = 0; sale < 20; sale += 1) record(`sale ${sale}`, { text: 'x'.repeat(9000) });
  shop.client.pushShare = 1 / 32;
  const sizes: number[] = [];
  while (shop.engine.countPendingOutbox() > 0) sizes.push((await push()).pushed);
  expect(sizes).toEqual([3, 7, 10]);
});

it('never lets a large event stop the others, nor a small one pass it', async () => {
  const bytes = (count: number) => ({ text: 'é'.repeat((count - '{"text":""}'.length) / 2) });
  record('small');
  record('huge', bytes(2_000_001));
  for (let sale = 0; sale < 100; sale += 1) record(`sale ${sale}`, bytes(20_001));
  const sizes: number[] = [];
  while (shop.engine.countPendingOutbox() > 0) sizes.push((await push()).pushed);
  expect(sizes).toEqual([1, 1, 57, 43]);
  expect(arrived().slice(0, 3)).toEqual(['small', 'huge', 'sale 0']);
  expect(shop.cloud.requests.map((request) => request.headers['x-kavru-pending'])).toEqual([
    '102',
    '101',
    '100',
    '43',
  ]);
});

it('sends every event with its place in the shop and the authority behind it', async () => {
  const { db, tenantId, owner, config } = shop;
  const roleOf = (status: string) => {
    const roleId = newId();
    insertRow(db, 'staff_role', { role_id: roleId, tenant_id: tenantId, name: status, status });
    const { staffId } = shop.addStaff('cashier');
    db.run('UPDATE staff SET role_id = ? WHERE staff_id = ?', roleId, staffId);
    return { staffId, roleId };
  };
  const live = roleOf('active');
  const deleted = roleOf('deleted');
  const calculationVersion = 'kavru-calc-2026.2';
  record('1', { sale: { staffId: live.staffId, businessDate: '2026-01-16', calculationVersion } });
  record('2', { tipReversal: { staffId: deleted.staffId }, order: null });
  record('3', { customer: { staffId: 'nobody' } });
  record('4', { return: { staffId: 'stranger' }, sale: undefined });
  await push();

  const { legalEntityId: entityId, outletId, registerId, deviceId, deviceEpoch } = config;
  const first = '2026-01-15';
  const oldest = 'kavru-calc-2026.1';
  expect(shop.cloud.events).toMatchObject([
    { businessDate: '2026-01-16', calculationVersion, authorizationContext: { ...live, role: 'cashier' } },
    { businessDate: first, calculationVersion: oldest, authorizationContext: { staffId: deleted.staffId } },
    { businessDate: first, authorizationContext: { staffId: owner.staffId, role: 'owner' } },
    { businessDate: first, authorizationContext: { staffId: 'stranger', role: 'cashier' } },
  ]);
  expect(shop.cloud.events[1]?.authorizationContext).not.toHaveProperty('roleId');
  const place = { tenantId, entityId, outletId, registerId, deviceId, deviceEpoch, schemaVersion: 1 };
  for (const event of shop.cloud.events) expect(event).toMatchObject(place);
});

it('keeps café events until the cloud has said that it reads them', async () => {
  const facts = 'cafe_sale.costed';
  const station = 'cafe_station.defined';
  const refuse = () => {
    shop.cloud.answer(PUSH, ({ body }) => ({
      body: {
        outcomes: (body.events as { eventId: string }[]).map(({ eventId }) => ({ eventId, status: 'later' })),
        eventSchemaMax: 2,
      },
    }));
  };
  record('label', {}, station);
  record('fact', {}, facts);
  expect(await push()).toMatchObject({ pushed: 0 });
  record('sale');
  await push();
  expect(arrived()).toEqual(['sale']);
  shop.client.eventSchemaMax = 2;
  refuse();
  expect(await push()).toMatchObject({ pushed: 1, cafeDeferred: 1, retryable: 0 });
  expect(pending()).toEqual(['fact', 'label']);
});
