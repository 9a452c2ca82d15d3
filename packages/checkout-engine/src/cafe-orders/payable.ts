import { type CafeOrder, loadOrder, type OrderRevision } from '../order-book/order-records.ts';
import { quoteCafeOrder } from '../pricing/quotes.ts';
import type { Db } from '../store/db.ts';
import { isDatabaseFailure } from '../store/transaction.ts';

/**
 * What paying an open order would charge now. Null when it cannot be paid as it stands, for whatever reason: one such
 * order must not close the list of all.
 */
export function cafePayable(db: Db, tenantId: string, orderId: string): string | null {
  if (loadOrder(db, tenantId, orderId).status !== 'open') return null;
  try {
    return quoteCafeOrder(db, { tenantId, orderId }).total;
  } catch (error) {
    if (isDatabaseFailure(error)) throw error;
    return null;
  }
}

/** `{ payable }` for an order that waits for its payment, else nothing. */
export function payableOf(db: Db, order: CafeOrder): { payable?: string | null } {
  const awaitsPayment = order.status === 'open' && order.payment === 'pickup';
  return awaitsPayment ? { payable: cafePayable(db, order.tenantId, order.orderId) } : {};
}

/** Only the current revision of an open order has a price to pay. */
export function withPayable<Result extends { order: CafeOrder; revision: OrderRevision }>(
  db: Db,
  result: Result,
): Result {
  const { order, revision } = result;
  if (revision.revision !== order.currentRevision) return result;
  return { ...result, revision: { ...revision, ...payableOf(db, order) } };
}
