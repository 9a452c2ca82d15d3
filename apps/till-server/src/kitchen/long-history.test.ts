import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { expect, it } from 'vitest';
import { createPrintQueue } from '../background-services.ts';
import { reconcile } from './reconciliation.ts';

const OLD_ORDERS = 30_000;

/** Orders of long ago, whose tickets were printed, shown on a screen, or failed with nobody minding. */
function oldCafe() {
  const shop = openCafeShop();
  const { orderId } = shop.send().order;
  shop.db.run(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${OLD_ORDERS})
    INSERT INTO cafe_order (order_id, tenant_id, device_id, register_id, business_date, order_number, mode, payment,
      status, current_revision, created_by_staff_id, created_at, updated_at, handed_over_at)
    SELECT 'old' || i, tenant_id, device_id, register_id, '2020-01-01', i, mode, 'now', 'paid', 1, '', '2020', '2020', '2020'
    FROM n, cafe_order`);
  shop.db.run(`INSERT INTO kitchen_ticket (ticket_id, tenant_id, order_id, revision, station, kind, lines_json,
      delivery, delivered_via, route, acknowledged_at, ready_at, change_seq, created_at)
    SELECT order_id, tenant_id, order_id, 1, 'bar', 'new', '{}',
      CASE order_number % 3 WHEN 0 THEN 'sent' WHEN 1 THEN 'shown' ELSE 'failed' END, 'kds',
      iif(order_number % 3 = 1, 'screen', 'printer'), '2020', '2020', 0, '2020'
    FROM cafe_order WHERE status = 'paid'`);
  shop.engine.setKdsSetting({ ...shop.atTill, enabled: true });
  return { ...shop, orderId };
}

it('asks of an old café no more than of a new one', () => {
  const { engine, tenantId, config, orderId } = oldCafe();
  const plans = queryPlansOf(engine, (db) => {
    const watched = new CheckoutEngine(db);
    expect(watched.listKitchenAttention(tenantId)).toHaveLength(200);
    watched.kitchenTotals(tenantId);
    watched.kdsReadyBoard({ tenantId });
    watched.kitchenStatusOf(tenantId, orderId);
    watched.listScreenFallbackCandidates(tenantId);
    watched.openOrdersOfTill(tenantId, 'other');
    watched.dueNotifications({ tenantId });
    watched.purgeNotifyData({ tenantId });
    const printQueue = createPrintQueue({ engine: watched, config });
    reconcile({ engine: watched, config, printQueue, storeName: '' });
  });
  expect(
    plans.filter((step) =>
      /^SCAN (t|u|o|kitchen_ticket|cafe_order|print_queue|notification_outbox)\b(?!.*notify_phone)/.test(
        step,
      ),
    ),
  ).toEqual([]);
  // An index that holds only what is still open may be read by tenant alone.
  const byTenantAlone = plans.filter((step) =>
    /(kitchen_ticket|cafe_order|print_queue|notification)\w* \(tenant_id=\?\)/.test(step),
  );
  expect(byTenantAlone.filter((step) => !/screen_open|recipient/.test(step))).toEqual([]);
  expect(plans.filter((step) => /kitchen_ticket\w* \(tenant_id=\? AND delivery/.test(step))).toEqual([]);
  expect(plans.some((step) => step.includes('idx_kitchen_ticket_undelivered'))).toBe(true);
});

it('misses no ticket that somebody may be waiting for, however many fail after it', () => {
  const shop = oldCafe();
  const { engine, db, tenantId, config, orderId } = shop;
  const paid = shop.payNow([of('tajine', '1')]).cafeOrderId!;
  db.run("UPDATE kitchen_ticket SET created_at = '2019' WHERE order_id = ?", orderId);
  db.run("UPDATE kitchen_ticket SET delivery = 'failed' WHERE order_id IN (?, ?)", orderId, paid);
  const lost = shop.send([of('tajine', '1')]).tickets[0]!.ticketId;
  // A busy day at a bar without a printer, and another till's tickets that still wait.
  db.run(
    "UPDATE cafe_order SET replica_of = 'other' WHERE order_id LIKE 'old%' AND order_number BETWEEN 501 AND 1000",
  );
  db.run(
    `INSERT INTO kitchen_ticket (ticket_id, tenant_id, order_id, revision, station, kind, lines_json, delivery, change_seq, created_at)
      SELECT 'new' || order_number, tenant_id, order_id, 2, 'bar', 'new', '{}', iif(replica_of IS NULL, 'failed', 'pending'), 0, ?
      FROM cafe_order WHERE order_id LIKE 'old%' AND order_number <= 1000`,
    new Date().toISOString(),
  );

  const printQueue = createPrintQueue({ engine, config });
  reconcile({ engine, config, printQueue, storeName: '' });
  expect(printQueue.get(lost)).not.toBeNull();
  const listed = engine.listKitchenAttention(tenantId);
  expect(listed.map((item) => item.orderId)).toEqual(expect.arrayContaining([orderId, paid]));
  expect(listed.filter(({ ticketId }) => ticketId.startsWith('new'))).toHaveLength(500);
});
