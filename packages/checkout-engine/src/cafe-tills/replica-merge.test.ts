import { everyRow } from '@kavru/tests/support/rows';
import { openCafeTills, ordersAt } from '@kavru/tests/support/shop-network/cafe-tills';
import { expect, test } from 'vitest';
import { engineContext } from '../contexts.ts';
import {
  type Replica,
  type ReplicaRevision,
  type ReplicaTicket,
  validateReplicaOrder,
} from './replica-format.ts';
import { applyCafeReplicas } from './replica-merge.ts';
import { mergeTicket } from './ticket-merge.ts';

const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();

/** The terrace has an order that the hub has not heard of. */
function beforePush() {
  const cafe = openCafeTills();
  const { hub, terrace } = cafe;
  const { orderId } = terrace.send().order;
  const push = (orders: unknown[], { deviceId, registerId } = terrace.device) =>
    applyCafeReplicas(engineContext(hub.engine), {
      ...hub.atTill,
      senderDeviceId: deviceId,
      senderRegisterId: registerId,
      senderIsHub: false,
      orders,
    });
  return { ...cafe, orderId, push, replica: ordersAt(terrace)[orderId]! };
}

const sample = beforePush();
const withOrder = (replica: Replica, order: object) => ({
  ...replica,
  order: { ...replica.order, ...order },
});
const ticket = sample.replica.tickets[0]!;
const revision = sample.replica.revisions[0]!;

const inTicket = (change: object) => ({
  tickets: [{ ...ticket, linesJson: changed(ticket.linesJson, change) }],
});
const inRevision = (change: object) => ({
  revisions: [{ ...revision, linesJson: changed(revision.linesJson, change) }],
});
function changed(json: string, change: object): string {
  return JSON.stringify({ ...JSON.parse(json), ...change });
}
const [dish] = JSON.parse(ticket.linesJson).lines;
const [line] = JSON.parse(revision.linesJson).lines;

test.each<[string, object, boolean]>([
  ['a label of 40 emoji', withOrder(sample.replica, { label: '🍵'.repeat(40), orderPrefix: 'T9' }), true],
  [
    'an unknown station, no recall count',
    { tickets: [{ ...ticket, station: 'grill', recallCount: undefined }] },
    true,
  ],
  ['an empty request id', { revisions: [{ ...revision, requestId: '' }] }, true],
  ['no request id', { revisions: [{ ...revision, requestId: null }] }, false],
  ['a label of 41', withOrder(sample.replica, { label: 'x'.repeat(41) }), false],
  ['a check without table', withOrder(sample.replica, { restaurant: { covers: 2 } }), false],
  ['fires of null', { fires: null }, false],
  ['201 revisions', { revisions: Array(201).fill(revision) }, false],
  ['a ticket without diff', { tickets: [{ ...ticket, linesJson: '{"mode":"emporter","lines":[]}' }] }, false],
  ['a ticket that is no object', { tickets: [7] }, false],
  [
    'a dish without options of its own',
    inTicket({ lines: [{ ...dish, nameAr: undefined, combo: undefined }] }),
    true,
  ],
  ['an empty dish', inTicket({ lines: [{}] }), false],
  ['a dish whose name is no text', inTicket({ lines: [{ ...dish, nameFr: {} }] }), false],
  ['an empty change', inTicket({ diff: [{}] }), false],
  [
    'a line from before courses and gifts',
    inRevision({ lines: [{ ...line, comp: undefined }], transfer: undefined }),
    true,
  ],
  ['an empty line', inRevision({ lines: [{}] }), false],
  ['half a quantity', inRevision({ lines: [{ ...line, input: { ...line.input, quantity: '1/2' } }] }), false],
  [
    'a discount without value',
    inRevision({ lines: [{ ...line, input: { ...line.input, discount: {} } }] }),
    false,
  ],
  [
    'a price that is no number',
    inRevision({ lines: [{ ...line, priced: { ...line.priced, lineGross: 'x' } }] }),
    false,
  ],
  ['moves that are no list', inRevision({ transfer: { out: null } }), false],
  ['a ticket of a revision to come', { tickets: [{ ...ticket, revision: 2 }] }, false],
])('a replica with %s', (_what, change, isSound) => {
  expect(validateReplicaOrder({ ...sample.replica, ...change }) !== null).toBe(isSound);
});

test.each<[string, object]>([
  ['held by another till', { holder: sample.bar.device.deviceId }],
  ['held by the hub', { holder: sample.hub.device.deviceId }],
  ['made by another till', { deviceId: 'other' }],
  ['of another register', { registerId: 'other' }],
  ['from the future', { updatedAt: inMinutes(15) }],
])('the hub takes no new order that is %s', (_what, change) => {
  const before = everyRow(sample.hub.db);
  expect(sample.push([withOrder(sample.replica, change)])).toMatchObject({
    conflicts: 1,
    refused: [sample.orderId],
  });
  expect(everyRow(sample.hub.db)).toEqual(before);
});

test('an order of another version, which names no promotion, is paid as one without', () => {
  const { hub, orderId, replica, push } = beforePush();
  const [{ linesJson, ...sent }] = replica.revisions as [ReplicaRevision];
  push([
    { ...replica, revisions: [{ ...sent, linesJson: changed(linesJson, { pricedBasket: undefined }) }] },
  ]);
  hub.db.run('UPDATE cafe_order SET replica_of = NULL');
  expect(hub.pay(orderId).total).toBe('84.00');
});

test('an order that clashes halfway leaves nothing and holds up no other; any other failure undoes all', () => {
  const { hub, terrace, orderId, replica, push } = beforePush();
  const [second, third] = [terrace.send(), terrace.send()].map(
    ({ order }) => ordersAt(terrace)[order.orderId]!,
  );
  const batch = [replica, { ...second, revisions: replica.revisions }, { order: { orderId: 'junk' } }, third];

  hub.db.exec(
    "CREATE TRIGGER broken BEFORE INSERT ON cafe_order WHEN NEW.order_number = 3 BEGIN SELECT RAISE(ABORT, 'broken'); END",
  );
  expect(() => push(batch)).toThrow('broken');
  expect(ordersAt(hub)).toEqual({});
  hub.db.exec('DROP TRIGGER broken');
  const changed = [orderId, third!.order.orderId];
  expect(push(batch)).toEqual({
    changed,
    takenOver: [],
    rejected: 1,
    conflicts: 1,
    refused: [second!.order.orderId, 'junk'],
  });
  expect(hub.db.all('SELECT order_id FROM cafe_order')).toHaveLength(2);
  expect(hub.db.all('SELECT * FROM cafe_cloud_dirty')).toEqual([]);
});

test('only its holder changes an order, and it gives it only to a till that asked', () => {
  const { hub, bar, orderId, replica, push } = beforePush();
  push([replica]);
  const claim = withOrder(replica, { holder: bar.device.deviceId, holderSeq: 1, status: 'cancelled' });
  expect([push([claim]).changed, push([claim], bar.device).changed]).toEqual([[], []]);

  const handedOverAt = inMinutes(0);
  push([withOrder(claim, { handedOverAt })], bar.device);
  expect(ordersAt(hub)[orderId]?.order).toEqual({ ...replica.order, handedOverAt });
});

test('one till cannot fill the hub with open orders', () => {
  const { replica, push } = beforePush();
  const bare = { ...replica, revisions: [], tickets: [] };
  const orders = Array.from({ length: 201 }, (_, index) =>
    withOrder(bare, { orderId: `o${index}`, orderNumber: index + 1 }),
  );
  expect(push(orders).refused).toEqual(['o200']);
  expect(push([withOrder(orders[0]!, { label: 'Nadia' })]).changed).toEqual(['o0']);
});

const [EARLY, LATE] = ['2026-01-15T10:00:00.000Z', '2026-01-15T10:05:00.000Z'];
type Facts = Partial<ReplicaTicket>;

test.each<[winner: Facts, loser: Facts, kept?: Facts]>([
  [{ delivery: 'shown' }, { delivery: 'sent' }],
  [{ delivery: 'superseded', supersededByRevision: 2 }, { delivery: 'sent' }],
  [{ delivery: 'failed', printCount: 2 }, { printCount: 3 }, { printCount: 3 }],
  [
    { recallCount: 1, recalledAt: LATE },
    { readyAt: EARLY, readyByScreenId: 's' },
  ],
  [
    { readyAt: EARLY, readyByStaffId: 'z' },
    { readyAt: LATE, readyByScreenId: 'a' },
  ],
  [
    { acknowledgedAt: EARLY, ackSource: 'kds' },
    { acknowledgedAt: EARLY, ackSource: 'till', ackStaffId: 'a' },
  ],
  [
    { fallbackAt: EARLY, fallbackReason: 'no_screen' },
    { fallbackAt: LATE, fallbackReason: 'hub_offline' },
  ],
])('both tills come to one ticket: %j over %j', (winner, loser, kept) => {
  const [one, other] = [
    { ...ticket, ...winner },
    { ...ticket, ...loser },
  ];
  const merged = { ...one, ...kept };
  expect([
    { ...one, ...mergeTicket(one, other, false) },
    { ...other, ...mergeTicket(other, one, false) },
  ]).toEqual([merged, merged]);
});

test.each<[Facts, Facts, boolean]>([
  [{}, { acknowledgedAt: LATE, ackSource: 'till', ackStaffId: 'a' }, true],
  [{}, { acknowledgedAt: LATE, ackSource: 'kds' }, false],
  [{}, { readyAt: LATE, readyByStaffId: 'a' }, true],
  [{ route: 'screen' }, { readyAt: LATE, readyByStaffId: 'a' }, false],
  [{}, { delivery: 'superseded' }, false],
])('a till that does not hold the order, on %j says %j', (local, sent, isBelieved) => {
  expect(mergeTicket({ ...ticket, ...local }, { ...ticket, ...sent }, true)).toEqual(
    isBelieved ? sent : null,
  );
});
