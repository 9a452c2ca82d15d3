/*
 * Exercises one till's share of customer credit through a test shop: granting, selling,
 * withdrawing, finding idle shares and reporting credit sold without a share. `sell` stands for
 * the whole posting, from sale row through charge to queued event. Whether a share is idle depends
 * on its own time, on recent sales and on events still pending, so the tests set the first and the
 * last by hand with `restSince` and `acceptEvents`.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { enqueueSale } from '../outbox.ts';
import {
  assertCreditAllowance,
  CreditAllowanceInsufficientError,
  chargeCreditAllowanceInTx,
} from './credit-share.ts';

const LONG_AGO = '2026-01-01T00:00:00.000Z';
/**
 * The start of the recent period, itself included: a sale posted at exactly this instant still
 * counts as recent.
 */
const SINCE = '2026-06-01T00:00:00.000Z';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const money = (text: string) => Fixed.fromString(text, 2);
const grant = (total: string, customerId = 'awa') =>
  shop.engine.setCreditAllowanceGranted(shop.tenantId, customerId, total);
const share = () => shop.engine.creditAllowance(shop.tenantId, 'awa');
/** Posts what matters of a credit sale; `charged` as on a tenant with several tills. */
const sell = (amount: string, { at = LONG_AGO, charged = true, customerId = 'awa' } = {}) => {
  const { db, engine, tenantId, device } = shop;
  const saleId = newId();
  insertRow(db, 'sale', {
    sale_id: saleId,
    tenant_id: tenantId,
    checkout_id: saleId,
    customer_id: customerId,
    receivable_amount: amount,
    posted_at: at,
  });
  // The check comes before the charge. A refused sale throws here, so it spends nothing and queues
  // no event.
  if (charged) {
    assertCreditAllowance(db, tenantId, customerId, money(amount));
    chargeCreditAllowanceInTx(db, { tenantId, customerId, amount: money(amount), saleId, at });
  }
  enqueueSale(engine.db, { scope: { tenantId }, deviceId: device.deviceId }, { saleId, postedAt: at });
};
const idle = (now?: string) =>
  shop.engine.idleCreditAllowances(shop.tenantId, SINCE, undefined, now).map((each) => each.customerId);
/**
 * A grant stamps the share with the real clock, which would make it look recently used. This moves
 * all shares back.
 */
const restSince = (at: string) => shop.db.run('UPDATE credit_allowance SET updated_at = ?', at);
const acceptEvents = () => shop.db.run("UPDATE outbox SET status = 'accepted'");

describe('a credit sale at one of several tills', () => {
  it('stays within the share that this till was granted', () => {
    // Without a grant the share counts as zero, so even 1.00 is too much.
    expect(() => sell('1.00')).toThrow(CreditAllowanceInsufficientError);
    grant('300');
    sell('250.00');
    let refusal: unknown;
    try {
      sell('60.00');
    } catch (error) {
      refusal = error;
    }
    // 300.00 less 250.00 leaves 50.00. The refused 60.00 spent none of it, so the next sale of
    // exactly 50.00 still fits.
    expect(refusal).toMatchObject({ remaining: '50.00', needed: '60.00' });
    sell('50.00');
    expect(share()).toEqual({ granted: '300.00', consumed: '300.00', remaining: '0.00' });
    grant('200.00');
    // The new total lies 100.00 below what was spent. The remainder is shown as zero, not as a
    // negative amount.
    expect(share()).toEqual({ granted: '200.00', consumed: '300.00', remaining: '0.00' });
  });

  it('takes no share that is no amount', () => {
    for (const total of ['', 'all', '1.005']) {
      expect(() => grant(total)).toThrow(new RangeError('grantedTotal must be a decimal string'));
    }
  });
});

it('where money has no decimals, the share comes with zeros behind the point', () => {
  shop.engine.applyJoinLocale(shop.tenantId, 'Africa/Dakar', 'XOF', 'SN');
  grant('5000.00');
  expect(share()).toEqual({ granted: '5000', consumed: '0', remaining: '5000' });
  // Zeros behind the point can be dropped, but half a unit cannot be stored in this currency.
  expect(() => grant('5000.50')).toThrow(RangeError);
});

describe('a share that nobody uses', () => {
  it('goes back, and the till then sells nothing on it', () => {
    grant('300');
    sell('120.00');
    acceptEvents();
    restSince(LONG_AGO);
    const { engine, tenantId } = shop;
    expect(engine.idleCreditAllowances(tenantId, SINCE)).toEqual([
      { customerId: 'awa', granted: '300.00', consumed: '120.00', headroom: '180.00', updatedAt: LONG_AGO },
    ]);
    expect(engine.withdrawCreditAllowance(tenantId, 'awa')).toEqual({
      consumed: '120.00',
      released: '180.00',
    });
    // The first withdrawal lowered the grant to the 120.00 spent, so a repeated one finds nothing
    // to release.
    expect(engine.withdrawCreditAllowance(tenantId, 'awa')).toEqual({ consumed: '120.00', released: '0.00' });
    expect(() => sell('0.01')).toThrow(CreditAllowanceInsufficientError);
    restSince(LONG_AGO);
    expect(idle()).toEqual([]);
  });

  it('is kept while a credit sale is on its way to the cloud, or was just made', () => {
    grant('300');
    grant('300', 'bintou');
    sell('10.00', { charged: false });
    restSince(LONG_AGO);
    // Awa's sale still waits in the outbox and keeps her share here, though it was never charged
    // to it.
    expect(idle()).toEqual(['bintou']);
    acceptEvents();
    expect(idle()).toEqual(['awa', 'bintou']);
    sell('10.00', { at: SINCE, customerId: 'bintou' });
    acceptEvents();
    // The share itself looks old again, so only the recorded use at `SINCE` can still hold
    // Bintou's back.
    restSince(LONG_AGO);
    expect(idle()).toEqual(['awa']);
  });

  it('goes back also when it was last used while the clock was ahead', () => {
    grant('300');
    sell('10.00', { at: '2030-01-01T00:00:00.000Z' });
    acceptEvents();
    expect(idle()).toEqual([]);
    // With `now` a day before the sale, the sale lies in the future and no longer counts as
    // recent. At the sale's own instant, below, it does again.
    expect(idle('2029-12-31T00:00:00.000Z')).toEqual(['awa']);
    expect(idle('2030-01-01T00:00:00.000Z')).toEqual([]);
  });
});

it('credit sold before there were several tills is reported until the cloud has it', () => {
  grant('300');
  sell('10.50', { charged: false });
  sell('5.25', { charged: false });
  sell('100.00');
  const unsynced = () => shop.engine.unsyncedUnallocatedReceivable(shop.tenantId, 'awa');
  // 10.50 and 5.25 make 15.75. The sale of 100.00 was charged to the share and is left out.
  expect(unsynced()).toBe('15.75');
  acceptEvents();
  expect(unsynced()).toBe('0.00');
});
