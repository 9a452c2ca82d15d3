import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, it } from 'vitest';
import type { OutboxEntry } from './context-types.ts';
import { enqueueSale } from './outbox.ts';
import { withTransaction } from './store/transaction.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const event = (eventType: string, more: Partial<OutboxEntry> = {}): OutboxEntry => ({
  tenantId: shop.tenantId,
  deviceId: shop.device.deviceId,
  aggregateId: 'a',
  eventType,
  payload: { sale: {} },
  occurredAt: '2026-03-07T10:00:00.000Z',
  ...more,
});
const queue = (entry: OutboxEntry) => withTransaction(shop.db, () => shop.engine.enqueueOutboxEvent(entry));

it('numbers the committed events without gaps', () => {
  queue(event('sale.posted'));
  expect(() =>
    withTransaction(shop.db, () => {
      shop.engine.enqueueOutboxEvent(event('sale.posted'));
      throw new Error('the sale failed');
    }),
  ).toThrow('the sale failed');
  queue(event('sale.posted', { aggregateVersion: 3 }));
  queue(event('sale.posted', { deviceId: 'without a counter' }));
  const pending = shop.engine.listPendingOutbox();
  expect(pending.map((row) => [row.localSequence, row.aggregateVersion])).toEqual([
    [1, 1],
    [1, 1],
    [2, 3],
  ]);
});

it('sends sales before café facts and station labels, whatever their ages', () => {
  withTransaction(shop.db, () => {
    shop.engine.enqueueOutboxEvent(event('cafe_station.defined'));
    for (let i = 0; i < 10; i++) shop.engine.enqueueOutboxEvent(event('cafe_sale.costed'));
    for (let i = 0; i < 98; i++) shop.engine.enqueueOutboxEvent(event('sale.posted'));
  });
  const types = (limit?: number) => shop.engine.listPendingOutbox(limit).map((row) => row.eventType);
  expect(types().slice(97)).toEqual(['sale.posted', 'cafe_sale.costed', 'cafe_sale.costed']);
  expect(types(200).slice(-2)).toEqual(['cafe_sale.costed', 'cafe_station.defined']);
  expect(types(5)).toEqual(Array(5).fill('sale.posted'));
});

it('keeps an event until the cloud answered for it', () => {
  queue(event('sale.posted', { payload: { b: 1, a: 2 } }));
  queue(event('sale.posted', { payload: { a: 2, b: 1 } }));
  const [first, second] = shop.engine.listPendingOutbox();
  expect(first!.payloadHash).toBe(second!.payloadHash);
  expect(JSON.stringify(first!.payload)).toBe('{"b":1,"a":2}');

  shop.engine.markOutboxOutcome(first!.eventId, 'accepted');
  shop.engine.markOutboxOutcome('unknown', 'accepted');
  expect(shop.engine.countPendingOutbox()).toBe(1);
  expect(shop.engine.listPendingOutbox().map((row) => row.eventId)).toEqual([second!.eventId]);
});

it('queues the new sale of an exchange with the exchange', () => {
  const request = { scope: { tenantId: shop.tenantId }, deviceId: shop.device.deviceId };
  const sale = { saleId: 's', postedAt: '2026-03-07T10:00:00.000Z' };
  withTransaction(shop.db, () => {
    enqueueSale(shop.engine.db, request, sale);
    enqueueSale(shop.engine.db, request, sale, { exchangeId: 'e' });
  });
  const pending = shop.engine.listPendingOutbox();
  expect(pending.map((row) => row.payload)).toEqual([{ sale }, { sale, exchangeId: 'e' }]);
  expect(pending[0]).toMatchObject({ aggregateId: 's', createdAt: sale.postedAt });
});
