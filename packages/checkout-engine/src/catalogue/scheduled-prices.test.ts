/*
 * Checks when a price change planned in the cloud takes hold at the till, which of several wins,
 * and what ends it. Changes come in as the cloud sends them, inside a transaction, and are read
 * back as due prices at a chosen instant, as a list with history, or through the product's own
 * price. The shop is set to Paris time first, because planned times are local and become instants
 * only on reading. The last tests depend on the real clock and so use years far in the past and
 * future.
 */
import { addTax, editProduct } from '@kavru/tests/support/catalogue';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { withTransaction } from '../store/transaction.ts';
import type { CloudScheduledPrice } from './scheduled-prices.ts';
import { applyScheduledPricesInTx, dueScheduledPrices } from './scheduled-prices.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  inZone('Europe/Paris');
});

function inZone(timeZone: string) {
  shop.db.run(
    `INSERT INTO locale_setting (tenant_id, time_zone, currency, updated_at) VALUES (?, ?, 'MAD', '2026-01-01')
      ON CONFLICT (tenant_id) DO UPDATE SET time_zone = excluded.time_zone`,
    shop.tenantId,
    timeZone,
  );
}
/**
 * By default a change of the base price, since `outletId` is null. The price 12 comes back as
 * 12.00, in the two decimals of the currency.
 */
const change = (more: Partial<CloudScheduledPrice> = {}): CloudScheduledPrice => ({
  scheduleId: 's1',
  productId: 'A',
  outletId: null,
  unitPrice: '12',
  effectiveLocal: '2026-06-01T08:00',
  status: 'scheduled',
  version: 1,
  ...more,
});
/**
 * The function writes entry by entry and leaves the transaction to its caller. Without one, a
 * malformed second entry would leave the first one stored.
 */
const receive = (...entries: unknown[]) =>
  withTransaction(shop.db, () =>
    applyScheduledPricesInTx(shop.engine.db, shop.tenantId, shop.device.deviceId, entries),
  );
const due = (at: string) => dueScheduledPrices(shop.engine.db, shop.tenantId, Date.parse(at)).get('A');
const history = () => shop.engine.listScheduledPrices(shop.tenantId, { includeHistory: true });

describe('a planned price', () => {
  it.each([
    // On 25 October the clock shows 02:30 twice, on 29 March it skips it.
    ['2026-10-25T02:30', '2026-10-25T00:30:00Z'],
    ['2026-03-29T02:30', '2026-03-29T01:00:00Z'],
  ])('for %s holds from %s on', (effectiveLocal, from) => {
    // Of the two 02:30 in October the first counts, still in summer time: 00:30 UTC. The skipped
    // 02:30 in March becomes the moment of the jump, 01:00 UTC. One millisecond earlier nothing is
    // due, and the instant itself is included.
    receive(change({ effectiveLocal }));
    expect(due(new Date(Date.parse(from) - 1).toISOString())).toBeUndefined();
    expect(due(from)).toEqual({ base: '12.00' });
  });

  // Version 9 of the earlier change does not help it on 2 June: time is compared first, and the
  // version decides only between changes of the same instant. The entries arrive out of order, so
  // the result cannot rest on the order of receipt.
  it('gives way to a later one, and at the same time to the higher version', () => {
    receive(
      change({ scheduleId: 'b', unitPrice: '14', effectiveLocal: '2026-06-02T08:00', version: 2 }),
      change({ scheduleId: 'c', unitPrice: '13', effectiveLocal: '2026-06-02T08:00' }),
      change({ scheduleId: 'a', unitPrice: '15', version: 9 }),
    );
    expect(due('2026-06-01T12:00Z')).toEqual({ base: '15.00' });
    expect(due('2026-06-02T12:00Z')).toEqual({ base: '14.00' });
  });

  it('changes only in whether it still holds', () => {
    expect(receive(change({ outletId: shop.device.outletId.toUpperCase() }))).toBe(1);
    // The version is still 1, so the cancellation is not newer and is ignored. With version 2 it
    // counts, but the price, product and outlet sent along are not taken over: the history keeps
    // product A at 12.00.
    expect(receive(change({ status: 'cancelled' }))).toBe(0);
    expect(due('2026-07-01T00:00Z')).toEqual({ outlet: { unitPrice: '12.00' } });
    expect(receive(change({ status: 'cancelled', version: 2, unitPrice: '1', productId: 'B' }))).toBe(1);
    expect(due('2026-07-01T00:00Z')).toBeUndefined();
    expect(shop.engine.listScheduledPrices(shop.tenantId)).toEqual([]);
    expect(history()).toMatchObject([
      {
        productId: 'A',
        outletId: shop.device.outletId,
        unitPrice: '12.00',
        effectiveAt: '2026-06-01T06:00:00.000Z',
        status: 'cancelled',
        inForce: false,
        createdBy: 'cloud',
      },
    ]);
    // Newest first. Two events for three receipts: the ignored one leaves no trace.
    expect(shop.engine.listAuditEvents(shop.tenantId).map((event) => event.detail)).toMatchObject([
      { status: 'cancelled', previousStatus: 'scheduled', scope: 'outlet', unitPrice: '12.00' },
      { status: 'scheduled', previousStatus: null },
    ]);
  });

  it.each<[string, Record<string, unknown>]>([
    ['a base price that is missing', { unitPrice: null }],
    ['a price with three decimals', { unitPrice: '1.234' }],
    ['a day that does not exist', { effectiveLocal: '2026-02-30T08:00' }],
    ['an unknown status', { status: 'paused' }],
    ['no version', { version: 0 }],
    ['an endless id', { scheduleId: 'x'.repeat(65) }],
    ['a malformed entry of another outlet', { outletId: 'elsewhere', unitPrice: '-1' }],
  ])('refuses the whole page for %s', (_, wrong) => {
    // The first entry is well formed and already written when the second one throws, so the empty
    // history shows the rollback. The last row shows that the form is checked before entries of
    // other outlets are skipped.
    expect(() => receive(change(), { ...change({ scheduleId: 's2' }), ...wrong })).toThrow(
      /^malformed scheduled price "/,
    );
    expect(history()).toEqual([]);
  });

  it('of another outlet is not this till’s business', () => {
    // A well-formed entry for another outlet is passed over without an error and does not count as
    // stored.
    expect(receive(change({ outletId: 'elsewhere' }))).toBe(0);
    expect(history()).toEqual([]);
  });

  // Both ways of setting a price must end the planned one. The import is asynchronous and the form
  // is not; awaiting the result serves both.
  it.each([
    ['typed into its form', (unitPrice: string) => void editProduct(shop, 'THE', { unitPrice })],
    [
      'imported from a file',
      async (unitPrice: string) => {
        const csvText = `sku,nameFr,unit,unitPrice,taxCategory\nTHE,Thé,piece,${unitPrice},vat20`;
        const { batchId } = await shop.engine.previewProductImport({ ...shop.owner, csvText });
        shop.engine.postProductImport({ ...shop.owner, batchId });
      },
    ],
  ])('gives way to a price that is %s after it came into force', async (_, setPrice) => {
    addTax(shop, 'vat20', '20', true);
    const productId = editProduct(shop, 'THE', { unitPrice: '10' });
    const price = () => shop.engine.getProduct(productId, shop.tenantId).unitPrice;
    // The change of 2020 is in force by the real clock and covers the base price of 10; the one of
    // 2199 is not due yet.
    receive(
      change({ productId, effectiveLocal: '2020-06-01T08:00' }),
      change({ productId, scheduleId: 's2', effectiveLocal: '2199-06-01T08:00' }),
    );
    expect(price()).toBe('12.00');
    await setPrice('13.00');
    expect(price()).toBe('13.00');
    // Setting the price ended the change in force. The future one stays planned and will still
    // replace 13.00 when its time comes.
    expect(shop.engine.listScheduledPrices(shop.tenantId)).toMatchObject([{ scheduleId: 's2' }]);
  });
});
