import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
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
  expect(plans.join()).toContain('idx_kitchen_ticket_paper_owed');
});
