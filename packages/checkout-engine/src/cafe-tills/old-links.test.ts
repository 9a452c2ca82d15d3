import { DAY_MS } from '@kavru/domain/time/spans';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { linkTill, openCafeTills, ordersAt } from '@kavru/tests/support/shop-network/cafe-tills';
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.useRealTimers();
});

/** The terrace has let go of an order, and leaves before the hub can hear of it. */
function leaveUnheard() {
  const { hub, terrace, bar, round, settle, requestOrder } = openCafeTills();
  const { orderId } = terrace.send().order;
  terrace.printTickets(orderId);
  settle();
  requestOrder(bar, orderId);
  round(bar);
  round(terrace);
  terrace.db.run("UPDATE cafe_link SET hub_cert_fp = 'pinned'");
  terrace.engine.removeCafeLink({ ...terrace.atTill, reason: 'left' });
  const links = () => terrace.engine.oldCafeLinks(terrace.tenantId);
  const { screenId } = links()[0]!;
  const hear = (ownOrders?: unknown) =>
    terrace.engine.hearUnpairingAnswer({ ...terrace.atTill, screenId, ownOrders });
  return { hub, terrace, orderId, links, hear };
}

test('an order that is on its way is in no list until the hub has said whose it is', () => {
  const { terrace, orderId, links, hear } = leaveUnheard();
  expect(ordersAt(terrace)).toEqual({});
  // A hub of an earlier version says nothing, or nothing yet.
  hear();
  expect([ordersAt(terrace), links().length]).toEqual([{}, 1]);
  hear([orderId]);
  expect([terrace.pay(orderId).total, links()]).toEqual(['84.00', []]);
  hear([orderId]);
  expect(terrace.detail(orderId).order.status).toBe('paid');
});

test('an order comes back also when the clock was put back meanwhile', () => {
  const { terrace, orderId, hear } = leaveUnheard();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - DAY_MS });
  // Or already before this till left.
  terrace.db.run('UPDATE cafe_old_link SET left_at = ?', new Date().toISOString());
  hear([orderId]);
  expect(terrace.detail(orderId).order.replicaOf).toBeUndefined();
});

test('an order that has another holder is forgotten', () => {
  const { terrace, links, hear } = leaveUnheard();
  hear([]);
  expect([ordersAt(terrace), links()]).toEqual([{}, []]);
});

test('a till hears its old hub also when it has joined another, and brings the order along', () => {
  const { hub, terrace, orderId, hear } = leaveUnheard();
  const next = openCafeShop({}, hub);
  next.engine.setKdsSetting({ ...next.atTill, enabled: true });
  const screenId = linkTill(next, terrace);
  hear([orderId]);
  const { body } = terrace.engine.cafeSyncRequest(terrace.config)!;
  next.engine.cafeHubSync({ ...next.atTill, screenId, body, hubName: 'Salle' });
  expect(ordersAt(next)[orderId]?.order.holder).toBe(terrace.device.deviceId);
});

test('a hub that stays away for a week is given up', () => {
  const { terrace, links } = leaveUnheard();
  const linksAfter = (days: number) => {
    terrace.engine.giveUpOldCafeLinks(Date.now() + days * DAY_MS);
    return links().length;
  };
  expect([linksAfter(6.9), linksAfter(7.1)]).toEqual([1, 0]);
});
