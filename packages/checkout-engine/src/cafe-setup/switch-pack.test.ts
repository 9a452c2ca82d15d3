import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { refusalOf } from '@kavru/tests/support/refusals';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { stationUses } from './station-uses.ts';
import { cafeBusyCounts, RestaurantPackOnError } from './switch-pack.ts';

const paperOwed = { route: 'screen', fallback_at: 'x', delivery: 'shown', delivered_via: 'kds' };

it.each([
  ['an open order', { status: 'open' }, { delivery: 'sent' }, [1, 0]],
  ['a failed ticket of a paid order', {}, { delivery: 'failed' }, [0, 1]],
  ['paper that is owed', {}, paperOwed, [0, 1]],
  ['that paper once printed', {}, { ...paperOwed, print_count: 1 }, null],
  ['that ticket once acknowledged', {}, { ...paperOwed, acknowledged_at: 'x' }, null],
  ["another till's order", { status: 'open', replica_of: 'terrace' }, { delivery: 'failed' }, null],
])('keeps the café on only for work in flight: %s', (_case, order, ticket, busy) => {
  const { engine, db, owner, tenantId } = openTestShop();
  engine.setCafeSetting({ ...owner, enabled: true });
  const ids = { tenant_id: tenantId, order_id: 'o1' };
  insertRow(db, 'cafe_order', { ...ids, mode: 'emporter', payment: 'pickup', status: 'paid', ...order });
  insertRow(db, 'kitchen_ticket', { ...ids, kind: 'new', ...ticket });

  const switchOff = () => engine.setCafeSetting({ ...owner, enabled: false });
  if (busy) expect(refusalOf(switchOff)).toMatchObject({ openOrders: busy[0], undeliveredTickets: busy[1] });
  else switchOff();
  expect(engine.getCafeSetting(tenantId).enabled).toBe(busy !== null);
});

it('keeps the café on under a restaurant', () => {
  const { engine, db, owner, tenantId } = openTestShop();
  insertRow(db, 'restaurant_setting', { tenant_id: tenantId, enabled: 1 });
  expect(() => engine.setCafeSetting({ ...owner, enabled: false })).toThrow(RestaurantPackOnError);
});

it('finds the work in flight without reading the orders and tickets of the past', () => {
  const { engine, tenantId } = openTestShop();
  const plans = queryPlansOf(engine, (db) => [
    cafeBusyCounts(db, tenantId),
    stationUses(db, tenantId, 'bar'),
  ]);
  const ofHistory = plans.filter((step) => /\b(o|t|cafe_order)\b/.test(step));
  expect(ofHistory.filter((step) => /^SCAN|\(tenant_id=\?\)/.test(step))).toEqual([]);
});
