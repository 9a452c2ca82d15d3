/*
 * Runs the life of a cross-till return against a test shop's database: the cloud's answer is
 * stored through the engine, then a return is checked against what was stored. The first group
 * covers copying the foreign sale and refusing sales that can't be copied; the second covers when
 * a stored reservation lets a return through. The helpers build valid input by default, so each
 * test passes only the fields it wants to differ.
 */
import { countRows } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { postedDocumentCount } from '../lookups.ts';
import { CafeSaleUseCafeRefundError } from '../order-book/order-errors.ts';
import type { Sale } from '../sales/sale-types.ts';
import { remoteReturnsForLine } from '../shared-tills/return-claims.ts';
import {
  type CrossTillReservation,
  CrossTillReturnNotAllowedError,
  CrossTillReturnRequiresCloudError,
  requireCrossTillReservation,
} from './cross-till-returns.ts';

/**
 * Far enough ahead that a reservation stays in force even when a test moves the clock forward.
 */
const SOON = '2999-01-01T00:00:00.000Z';

/**
 * Replaced before each test. The helpers read it when called, so they can't be used while the
 * describe blocks are still being collected.
 */
let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});
// Some tests fake the date; left in place, it would shift the expiry checks of the tests that
// follow.
afterEach(() => {
  vi.useRealTimers();
});

/** Three teas sold at another till of the shop. */
const foreignSale = (change: Record<string, unknown> = {}) =>
  ({
    saleId: 'sale',
    checkoutId: 'checkout',
    scope: { tenantId: shop.tenantId, legalEntityId: 'entity', outletId: 'outlet', registerId: 'register' },
    deviceId: 'device',
    deviceEpoch: 'epoch',
    staffId: 'staff',
    businessDate: '2026-02-01',
    postedAt: '2026-02-01T10:00:00.000Z',
    calculationVersion: '1',
    subtotal: '25.00',
    taxTotal: '5.00',
    total: '30.00',
    cashTendered: '30.00',
    changeGiven: '0.00',
    receivableAmount: '0.00',
    receiptNumber: 'T-000001',
    tenders: [{ method: 'cash' }],
    lines: [
      {
        lineId: 'line',
        productId: 'tea',
        quantity: '3.000',
        unitPrice: '10.00',
        lineSubtotal: '25.00',
        taxCategoryId: 'vat',
        taxRatePercent: '20',
        taxAmount: '5.00',
        lineTotal: '30.00',
      },
    ],
    ...change,
  }) as unknown as Sale;

/**
 * Each key given replaces the whole default value, so passing lines drops the 1.5 reserved here.
 */
const reserve = (change: Partial<CrossTillReservation> = {}) =>
  shop.engine.acceptCrossTillReservation({
    tenantId: shop.tenantId,
    returnId: 'return',
    reservationId: 'first',
    expiresAt: SOON,
    lines: [{ originalLineId: 'line', quantity: '1.5' }],
    sale: foreignSale(),
    priorReturns: [],
    ...change,
  });
/**
 * Calls the check directly on the shop's database. It stores nothing, so a test can repeat it and
 * see only the effect of the clock or of a new reservation.
 */
const giveBack = (change: Partial<Parameters<typeof requireCrossTillReservation>[1]> = {}) =>
  requireCrossTillReservation(shop.db, {
    tenantId: shop.tenantId,
    returnId: 'return',
    originalSaleId: 'sale',
    lines: [{ originalLineId: 'line', quantity: '1' }],
    receivableAmount: '0.00',
    refundMobileMoney: false,
    ...change,
  });

describe('a sale of another till', () => {
  it('is copied once, apart from the sales of this till', () => {
    const { engine, tenantId, db } = shop;
    const prior = { returnId: 'earlier', originalLineId: 'line', originalSaleId: 'sale', deviceId: 'device' };
    const priorReturns = [{ ...prior, quantity: '1.000', lineTotal: '10.00', taxAmount: '1.67' }];
    reserve({ priorReturns });
    // Same sale id under another return, with a different total. The existing copy is found first,
    // so the 99 is never written and the total read back below is still 30.00.
    reserve({
      priorReturns,
      returnId: 'second',
      reservationId: 'second',
      sale: foreignSale({ total: '99' }),
    });
    expect([
      countRows(shop.db, 'sale'),
      countRows(shop.db, 'sale_line'),
      countRows(shop.db, 'cross_till_reservation'),
    ]).toEqual([1, 1, 2]);
    // The same earlier return arrived with both answers but counts as one claim; counted twice, it
    // would use up more of the line than was really returned.
    expect(remoteReturnsForLine(db, 'line').claims).toHaveLength(1);
    expect(engine.isLocalSale(tenantId, 'sale')).toBe(false);
    // The copy is stored under a separate reference tenant id, so looking up this shop's own
    // tenant finds no sale.
    expect(postedDocumentCount(engine.db, tenantId)).toBe(0);
    expect(engine.getReferenceSale(tenantId, 'sale')).toMatchObject({
      receiptNumber: 'T-000001',
      total: '30.00',
      lines: [{ lineId: 'line', quantity: '3.000', lineTotal: '30.00' }],
    });
    expect(engine.getReferenceSale(tenantId, 'unknown')).toBeNull();
  });

  const scope = { tenantId: 'other' };
  // The rows hold only the changed fields, because this table is built before any shop exists. The
  // last row's line can lack everything but its serials, as the refusal comes before other line
  // fields are read.
  it.each<[string, Record<string, unknown>, unknown]>([
    ['of another shop', { scope }, CrossTillReturnNotAllowedError],
    ['of a café order', { cafeOrderId: 'order' }, CafeSaleUseCafeRefundError],
    ['paid with points', { tenders: [{ method: 'loyalty' }] }, CrossTillReturnNotAllowedError],
    ['of a phone', { lines: [{ serials: [{ serial: '35' }] }] }, CrossTillReturnNotAllowedError],
  ])('%s is not taken back here', (_case, change, error) => {
    expect(() => reserve({ sale: foreignSale(change) })).toThrow(error as typeof Error);
    // The sale is checked before the transaction begins, so a refusal leaves neither a copy nor a
    // reservation.
    expect([countRows(shop.db, 'sale'), countRows(shop.db, 'cross_till_reservation')]).toEqual([0, 0]);
  });

  it('that this till posted itself is returned as its own', () => {
    reserve();
    // Only one sale is stored, so no WHERE is needed. Under the shop's own tenant id the row looks
    // like a sale posted here.
    shop.db.run('UPDATE sale SET tenant_id = ?', shop.tenantId);
    expect(() => reserve({ returnId: 'second', reservationId: 'second' })).toThrow(
      'this sale was posted on this till: return it locally',
    );
    // Now the owner is neither this tenant nor its reference tenant, so the id belongs to some
    // unrelated sale and must not be reused.
    shop.db.run("UPDATE sale SET tenant_id = 'other'");
    expect(() => reserve({ returnId: 'second', reservationId: 'second' })).toThrow('sale id collision');
    expect(countRows(shop.db, 'cross_till_reservation')).toBe(1);
  });
});

describe('a return of it', () => {
  it('is covered by the reservation, line by line', () => {
    reserve();
    expect(giveBack()).toBe('first');
    const part = { originalLineId: 'line', quantity: '1' };
    // Parts of the same line are added up before comparing: 1 + 1 = 2.000 exceeds the reserved
    // 1.500, though each part alone would fit.
    expect(() => giveBack({ lines: [part, part] })).toThrow(
      new CrossTillReturnRequiresCloudError('line line: the cloud reserved 1.500, the return asks for 2.000'),
    );
    // The first line is covered, so the error has to come from the second, which was never
    // reserved and counts as 0.000.
    expect(() => giveBack({ lines: [part, { ...part, originalLineId: 'x' }] })).toThrow(
      'line x: the cloud reserved 0.000, the return asks for 1.000',
    );
  });

  it('needs a reservation for this return of this sale', () => {
    reserve();
    // The reservation is looked up by return and tenant, and its sale is compared afterwards; a
    // mismatch in any of the three counts as having no reservation.
    for (const other of [{ returnId: 'other' }, { originalSaleId: 'other' }, { tenantId: 'other' }]) {
      expect(() => giveBack(other)).toThrow(CrossTillReturnRequiresCloudError);
    }
  });

  it('can be asked again after the reservation ran out', () => {
    reserve({ expiresAt: new Date().toISOString() });
    // Expiry alone isn't enough to refuse: an answer less than a minute old still counts. A full
    // minute later that grace is over too.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
    expect(() => giveBack()).toThrow("the cloud's confirmation for this return has expired: ask again");
    // A new reservation id for the same return overwrites the stored row, which is why one row
    // remains at the end.
    reserve({ reservationId: 'second', lines: [{ originalLineId: 'line', quantity: '1' }] });
    expect(giveBack()).toBe('second');
    // The same answer once more changes nothing.
    reserve({ reservationId: 'second', lines: [], expiresAt: '2026-01-01T00:00:00.000Z' });
    // Repeating a known reservation id refreshes only the time of the answer. Had the empty lines
    // or the past expiry been stored, this return would be refused or rest on the grace minute
    // alone.
    expect(giveBack()).toBe('second');
    expect(countRows(shop.db, 'cross_till_reservation')).toBe(1);
  });

  it('goes through on a till whose clock is ahead, as often as the cloud confirms it', () => {
    // Already two minutes past by this till's clock, so only the recent arrival of the answer can
    // let the return through.
    const expiresAt = new Date(Date.now() - 120_000).toISOString();
    reserve({ expiresAt });
    expect(giveBack()).toBe('first');
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 300_000 });
    expect(() => giveBack()).toThrow(CrossTillReturnRequiresCloudError);
    // The expiry is unchanged and still past; confirming again resets the time of arrival, which
    // opens a new minute.
    reserve({ expiresAt });
    expect(giveBack()).toBe('first');
  });

  it('is refused when part of the refund belongs to the till that sold', () => {
    // With a valid reservation in place, the refusals below can come only from the way the refund
    // is paid.
    reserve();
    expect(() => giveBack({ receivableAmount: '0.01' })).toThrow(CrossTillReturnNotAllowedError);
    expect(() => giveBack({ refundMobileMoney: true })).toThrow(CrossTillReturnNotAllowedError);
  });
});
