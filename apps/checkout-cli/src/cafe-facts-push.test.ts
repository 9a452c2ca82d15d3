/*
 * Runs pushCafeFacts for a linked café against a scripted cloud, and checks when kitchen facts are
 * queued, in what portions, and when they have to wait. The push and backlog that openCafe returns
 * work on one engine, so successive rounds build on each other.
 */
import { recordsIn } from '@kavru/domain/json-values';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, test } from 'vitest';
import { pushCafeFacts } from './cafe-facts-push.ts';

const PUSH = 'POST /v1/sync/push';

/** A café with so many kitchen tickets to tell of, and an order that the cloud has not got yet. */
async function openCafe(tickets: number) {
  const cafe = openCafeShop();
  const { orderId } = cafe.send([of('coffee', '1')]).order;
  // Starts at 2 because the order above already brings one ticket: openCafe(550) inserts 549 rows,
  // and the backlog header still says 550.
  for (let revision = 2; revision <= tickets; revision += 1) {
    const ticket = { order_id: orderId, revision, station: 'bar', kind: 'modified', delivery: 'sent' };
    insertRow(cafe.db, 'kitchen_ticket', { tenant_id: cafe.tenantId, ...ticket });
  }
  const { engine, client, config, cloud } = await openLinkedShop(cafe);
  return {
    cloud,
    push: () => pushCafeFacts(engine, client, config),
    backlog: () => engine.cafeCloudFactsStatus(cafe.tenantId).backlog,
  };
}

test('facts follow the ordinary events, a hundred at a time and five hundred a round', async () => {
  const { cloud, push, backlog } = await openCafe(550);
  expect([await push(), await push(), await push(), backlog()]).toEqual([500, 50, 0, 0]);
  const pushes = cloud.requestsTo(PUSH);
  const sizes = pushes.map(({ body }) => recordsIn(body.events).length);
  // Size 0 is the question what the cloud reads, and the second push, left out here, is for the
  // ordinary events. Five hundreds fill the first round, 50 the second, and the third sends
  // nothing.
  expect([sizes[0], ...sizes.slice(2)]).toEqual([0, 100, 100, 100, 100, 100, 50]);
  expect(pushes[0]!.headers).toMatchObject({
    'x-kavru-cafe-backlog': '550',
    'x-kavru-cafe-since': expect.any(String),
  });
  expect(cloud.events.at(-1)).toMatchObject({ schemaVersion: 2, businessDate: '2026-01-15' });
});

// Schema 1 is below the 2 that facts need. Schema 3 would do, but without outcomes the order stays
// in line, and no fact is queued behind it.
test.each([
  ['does not read them', 1],
  ['has not taken the order yet', 3],
])('they stay marks while the cloud %s', async (_, eventSchemaMax) => {
  const { cloud, push, backlog } = await openCafe(2);
  cloud.answer(PUSH, () => ({ body: { outcomes: [], eventSchemaMax } }));
  expect([await push(), backlog()]).toEqual([0, 2]);
});

test('no more are queued once the cloud puts some off', async () => {
  const { cloud, push } = await openCafe(150);
  cloud.answer(PUSH, ({ body }) => {
    const outcomes = recordsIn(body.events).map(({ eventId, schemaVersion }) => ({
      eventId,
      status: schemaVersion === 2 ? 'deferred' : 'accepted',
    }));
    return { body: { outcomes, eventSchemaMax: 3 } };
  });
  // A portion that is put off ends the round after 100 of the 150, and the next round adds none.
  expect([await push(), await push()]).toEqual([100, 0]);
});
