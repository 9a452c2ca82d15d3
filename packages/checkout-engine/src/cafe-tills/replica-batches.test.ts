import { DAY_MS } from '@kavru/domain/time/spans';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { openCafeTills, ordersAt } from '@kavru/tests/support/shop-network/cafe-tills';
import { expect, test } from 'vitest';
import type { SaleLineRequest } from '../basket/requests.ts';
import { buildReplicaBatch } from './replica-batches.ts';
import { cafeSyncRequest } from './secondary-exchange.ts';

test.each([0, 100_000])('pages leave nothing out, %i changes behind', (behind) => {
  const shop = openCafeShop();
  const sent = Array.from({ length: 41 }, () => shop.send().order.orderId);
  shop.cancel(sent[0]!);
  shop.db.run('UPDATE cafe_change_counter SET last_seq = last_seq + ?', behind);
  const page = (since: number, maxBytes?: number) =>
    buildReplicaBatch(shop.db, { tenantId: shop.tenantId, myDeviceId: 'me', since, maxBytes });

  const first = page(0);
  const second = page(first.cursor);
  expect([...first.orders, ...second.orders].map(({ order }) => order.orderId)).toEqual([
    ...sent.slice(1),
    sent[0],
  ]);
  expect([first.more, second.more, second.cursor]).toEqual([true, false, second.lastSeq]);
  expect([page(second.cursor).orders, page(second.cursor + 1)]).toEqual([[], first]);
  expect(page(0, 1)).toMatchObject({ orders: [first.orders[0]], more: true });
});

test("Saturday's forgotten order, paid on Tuesday, is closed on every till", () => {
  const { hub, terrace, bar, settle } = openCafeTills();
  const { orderId } = terrace.send().order;
  const saturday = new Date(Date.now() - 3 * DAY_MS).toISOString();
  terrace.db.run('UPDATE cafe_order SET created_at = @saturday, updated_at = @saturday', { saturday });
  settle();
  terrace.pay(orderId);
  settle();
  expect([hub, bar].map((till) => till.detail(orderId).order.status)).toEqual(['paid', 'paid']);
  const later = { ...hub.config, myDeviceId: 'me', since: 0, now: Date.now() + 49 * 3_600_000 };
  expect(buildReplicaBatch(hub.db, later).orders).toEqual([]);
});

test.each([0, 100_000])(
  'an order paid while its till was away for days is closed on every till, %i changes later',
  (behind) => {
    const { hub, terrace, bar, settle } = openCafeTills();
    const { orderId } = terrace.send().order;
    settle();
    terrace.pay(orderId);
    for (const { db } of [hub, terrace]) {
      db.run('UPDATE cafe_change_counter SET last_seq = last_seq + ?', behind);
    }
    settle(Date.now() + 5 * DAY_MS);
    expect([hub, bar].map((till) => till.detail(orderId).order.status)).toEqual(['paid', 'paid']);
  },
);

test('neither a long tab nor a long complaint of a printer cuts the link', () => {
  const { hub, terrace, ask, round } = openCafeTills();
  const { orderId } = terrace.send().order;
  for (let added = 0; added < 100; added += 1) {
    terrace.printTickets(orderId);
    terrace.revise(orderId, [...terrace.linesOf(orderId), of('tea', '1')]);
    if (added % 25 === 0) round(terrace);
  }
  terrace.db.run('UPDATE kitchen_ticket SET last_error = ?', 'x'.repeat(300));

  const [replica] = ask(terrace).body.orders;
  expect(Buffer.byteLength(JSON.stringify(replica))).toBeLessThanOrEqual(614_400);
  expect([replica?.revisions.map(({ revision }) => revision), replica?.tickets.at(-1)?.revision]).toEqual([
    [100, 101],
    101,
  ]);
  expect([ordersAt(hub)[orderId]?.order.currentRevision, hub.detail(orderId).tickets.length]).toEqual([
    101, 102,
  ]);
});

test('an order of thousands of lines stays where it is, and holds up none of the others', () => {
  const { hub, terrace, ask, round } = openCafeTills();
  const { orderId: endless } = terrace.send(Array<SaleLineRequest>(2500).fill(of('tea', '1'))).order;
  const { orderId: usual } = terrace.send().order;
  expect(ask(terrace).body.orders.map(({ order }) => order.orderId)).toEqual([usual]);
  round(terrace);
  expect([endless, usual].map((orderId) => orderId in ordersAt(hub))).toEqual([false, true]);
  expect(ask(terrace).body.orders).toEqual([]);
});

test.each([0, 100_000])("a round does not read the café's history, %i changes behind", (behind) => {
  const { terrace } = openCafeTills();
  terrace.send();
  terrace.db.run('UPDATE cafe_change_counter SET last_seq = last_seq + ?', behind);
  const plans = queryPlansOf(terrace.engine, (db) => cafeSyncRequest(db, terrace.config));
  const walksHistory =
    /^SCAN (o|cafe_order|kitchen|restaurant_course)|(cafe_order\w*|kitchen_ticket|_fire) .*\(tenant_id=\?\)$/;
  expect(plans.filter((step) => walksHistory.test(step))).toEqual([]);
});
