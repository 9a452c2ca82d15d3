/*
 * Checks a till's share of loyalty points through the engine: granting, spending, finding idle
 * shares and handing them back. `spend` writes the sale, tender and outbox rows directly and then
 * charges the share, so a test can choose the event's status and whether a share was used. The
 * tests on time fake the date and edit stored times, because idleness depends on comparing those.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, it, vi } from 'vitest';
import { chargeLoyaltyAllowanceInTx } from './points-share.ts';

const LONG_AGO = '2026-03-02T10:00:00.000Z';
/**
 * Twenty minutes after `LONG_AGO`, so whatever happened then counts as idle since this moment.
 */
const SINCE = '2026-03-02T10:20:00.000Z';
const NEXT_YEAR = '2027-03-02T10:20:00.000Z';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  // Vitest runs a function returned from `beforeEach` after the test, so a faked date does not
  // leak into the next one.
  return () => vi.useRealTimers();
});

const allowance = (customerId: string) => shop.engine.loyaltyAllowance(shop.tenantId, customerId);
/**
 * The numbers are `unknown` so that tests can pass malformed ones, as the cloud might send.
 */
const grant = (customerId: string, total: unknown, cloudBalance?: unknown) =>
  shop.engine.setLoyaltyAllowanceGranted(shop.tenantId, customerId, total, cloudBalance);

/** A sale that spent points, charged to the share or not, with its event to the cloud. */
const spend = (saleId: string, points: number, eventStatus: string, { charged = true } = {}) => {
  const { db, tenantId } = shop;
  // Posted before `SINCE`, the sale is not recent, and only its event's status can hold the share
  // back.
  const sale = { sale_id: saleId, tenant_id: tenantId, checkout_id: saleId, posted_at: LONG_AGO };
  insertRow(db, 'sale', sale);
  insertRow(db, 'tender', { sale_id: saleId, method: 'loyalty', points, customer_id: 'awa' });
  insertRow(db, 'outbox', {
    tenant_id: tenantId,
    aggregate_id: saleId,
    event_type: 'sale.posted',
    status: eventStatus,
  });
  if (charged) {
    chargeLoyaltyAllowanceInTx(db, { tenantId, customerId: 'awa', points, saleId, at: LONG_AGO });
  }
};

it('replaces the total granted, keeps what was spent, and keeps the balance until the cloud says another', () => {
  vi.useFakeTimers({ now: new Date(LONG_AGO), toFake: ['Date'] });
  expect(allowance('awa')).toEqual({
    granted: 0,
    consumed: 0,
    remaining: 0,
    cloudBalance: null,
    cloudBalanceAt: null,
  });
  grant('awa', 300, 1200);
  spend('s1', 280, 'pending');
  vi.setSystemTime(SINCE);
  // 12.5 is not a whole number, so it is stored as no balance: 1200 stays, and so does its earlier
  // time, although the clock has moved on.
  grant('awa', 400, 12.5);
  expect(allowance('awa')).toEqual({
    granted: 400,
    consumed: 280,
    remaining: 120,
    cloudBalance: 1200,
    cloudBalanceAt: LONG_AGO,
  });
  grant('awa', 200);
  // 200 granted less 280 spent would be -80; the remainder stops at zero.
  expect(allowance('awa').remaining).toBe(0);
});

// The last value is one above the largest grant accepted.
it.each([12.5, -1, '300', 1e12 + 1])('refuses a grant of %j points', (total) => {
  expect(() => grant('awa', total)).toThrow(new RangeError('grantedTotal must be a whole number of points'));
});

it('hands back an idle share, but not before the cloud has every sale that used it', () => {
  vi.useFakeTimers({ now: new Date(LONG_AGO), toFake: ['Date'] });
  grant('awa', 500);
  grant('issa', 100);
  // With nothing granted there is nothing to give back, so this customer is in none of the lists
  // below.
  grant('spent', 0);
  spend('s1', 480, 'pending');
  const idle = (limit?: number, now?: string) =>
    shop.engine.idleLoyaltyAllowances(shop.tenantId, SINCE, limit, now).map(({ customerId }) => customerId);
  // 'awa' has 20 points left, but the pending event holds the share.
  expect(idle()).toEqual(['issa']);
  shop.db.run("UPDATE outbox SET status = 'accepted'");
  expect(idle()).toEqual(['awa', 'issa']);
  expect(idle(1)).toEqual(['awa']);

  // A clock that was set back may leave a use that is younger than the share's last change.
  shop.db.run('UPDATE sale SET posted_at = ?', SINCE);
  // The range includes its start, so a sale posted exactly at `SINCE` is recent.
  expect(idle()).toEqual(['issa']);
  // It does not hold the share until the day that the clock showed.
  shop.db.run('UPDATE sale SET posted_at = ?', NEXT_YEAR);
  shop.db.run("UPDATE loyalty_allowance SET updated_at = ? WHERE customer_id = 'awa'", NEXT_YEAR);
  // Without `now` the upper bound is '9999', and next year counts as recent. With `now` at `SINCE`
  // both times lie beyond it, so 'awa' is idle again, after 'issa' because its `updated_at` is
  // later.
  expect([idle(), idle(undefined, SINCE)]).toEqual([['issa'], ['issa', 'awa']]);

  const withdraw = () => shop.engine.withdrawLoyaltyAllowance(shop.tenantId, 'awa');
  expect(withdraw()).toEqual({ consumed: 480, released: 20 });
  // The first call lowered the grant from 500 to 480, so a repeat finds nothing to release.
  expect(withdraw()).toEqual({ consumed: 480, released: 0 });
  expect(allowance('awa')).toMatchObject({ granted: 480, remaining: 0 });
});

it('counts points spent without a share until the cloud has taken the sale in', () => {
  spend('s1', 10, 'pending', { charged: false });
  spend('s2', 20, 'quarantined', { charged: false });
  spend('s3', 40, 'already_accepted', { charged: false });
  // No share exists, so the charge changes no total, but it still records the use, and that keeps
  // these 80 points out of the sum.
  spend('s4', 80, 'pending');
  // 10 pending and 20 quarantined; the 40 are already with the cloud.
  expect(shop.engine.unsyncedLoyaltySpent(shop.tenantId, 'awa')).toBe(30);
  expect(shop.engine.unsyncedLoyaltySpent(shop.tenantId, 'issa')).toBe(0);
});
