import { CafeOrderPriceChangedError } from './order-errors.ts';
import type { CafeOrder } from './order-records.ts';

/**
 * An order taken over from another till has prices that this till never worked out. Tills do not exchange orders
 * yet, so there is nothing to compare such prices with and they are not accepted.
 */
export function assertTakenOverSnapshot(order: CafeOrder): void {
  if (order.takenOverAt !== null) throw new CafeOrderPriceChangedError(order.orderId, 'unit_price');
}
