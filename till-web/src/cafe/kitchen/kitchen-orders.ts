import { KDS_AWAITED_MS } from '@kavru/domain/cafe/kitchen-fallback';
import type { ListedOrder, StationStatus } from '../../api/records/cafe.ts';

/** So many paid orders are looked through for those of today. */
export const PAID_ORDERS_LISTED = 200;

/** Whether a paid order is one of today. What was paid just before midnight is still being made after it. */
export function isStillWaitedFor(
  order: Pick<ListedOrder, 'businessDate' | 'ageMs'>,
  businessDate: string,
): boolean {
  return order.businessDate === businessDate || order.ageMs < KDS_AWAITED_MS;
}

/** What can be pressed on the till for a station that works from paper. */
export function kitchenActions({ tillTrackable, cancelled, status }: StationStatus): {
  ack: boolean;
  ready: boolean;
} {
  const tracked = tillTrackable === true && !cancelled;
  return {
    ack: tracked && status === 'sent',
    ready: tracked && (status === 'sent' || status === 'received'),
  };
}

/** The orders that the kitchen still has, the longest waiting first. */
export function kitchenOrders(lists: readonly (readonly ListedOrder[])[]): ListedOrder[] {
  const kept = new Map<string, ListedOrder>();
  for (const order of lists.flat()) {
    const inKitchen = order.status !== 'cancelled' && !order.handedOverAt && order.kitchenStatus.length > 0;
    if (inKitchen && !kept.has(order.orderId)) kept.set(order.orderId, order);
  }
  return [...kept.values()].sort(
    (one, other) =>
      Date.parse(one.createdAt) - Date.parse(other.createdAt) || one.orderNumber - other.orderNumber,
  );
}
