import { expect, it } from 'vitest';
import type { ListedOrder } from '../../api/records/cafe.ts';
import { isStillWaitedFor, kitchenOrders } from './kitchen-orders.ts';

it('lists what the kitchen still has once, the longest waiting first', () => {
  const order = (orderNumber: number, more: object = {}) =>
    ({
      orderId: `o${orderNumber}`,
      orderNumber,
      createdAt: '2026-03-01T09:00:00Z',
      kitchenStatus: [{}],
      ...more,
    }) as unknown as ListedOrder;
  const open = [order(3), order(2), order(4, { kitchenStatus: [] })];
  const paid = [order(2), order(5, { handedOverAt: 'now' }), order(9, { createdAt: '2026-03-01T08:00:00Z' })];
  expect(kitchenOrders([open, paid]).map(({ orderNumber }) => orderNumber)).toEqual([9, 2, 3]);
});

it('keeps what was paid before midnight until it is made', () => {
  const minutes = (count: number) => count * 60_000;
  const isKept = (businessDate: string, ageMs: number) =>
    isStillWaitedFor({ businessDate, ageMs }, '2027-01-01');
  expect(isKept('2026-12-31', minutes(20))).toBe(true);
  expect(isKept('2026-12-31', minutes(300))).toBe(false);
  expect(isKept('2027-01-01', minutes(600))).toBe(true);
});
