import type { SaleRequest } from '../basket/requests.ts';
import type { RevisionOperation } from '../order-book/order-records.ts';
import { findIdempotentRevision, requestHash } from '../order-book/request-hash.ts';
import type { Sale } from '../sales/sale-types.ts';
import type { Db } from '../store/db.ts';
import type { RevisionStamp } from './order-request.ts';

// What the three ways of paying for an order share. Each has a `prepare…` that decides before the sale's transaction,
// and a `finish…InTx` that keeps the order's own books inside it, once the sale is posted.

export type PaymentKey = Pick<RevisionStamp, 'tenantId' | 'operation' | 'requestId' | 'requestHash'>;

/** Refuses an id that another request has used. A tip makes no other request of a payment. */
export function admitPayment(
  db: Db,
  request: SaleRequest,
  p: { operation: RevisionOperation; orderId: string | null; requestId: string; body: object },
): { key: PaymentKey; earlier: { orderId: string } | null } {
  const { checkoutId, tenders, basketDiscount = null, customerId = null, loyaltyCustomerId = null } = request;
  const { operation, orderId, requestId } = p;
  const { tenantId } = request.scope;
  const body = { checkoutId, tenders, basketDiscount, customerId, loyaltyCustomerId, ...p.body };
  const hash = requestHash(orderId, operation, body);
  return {
    key: { tenantId, operation, requestId, requestHash: hash },
    earlier: findIdempotentRevision(db, { tenantId, requestId, operation, orderId, hash }),
  };
}

export function stampOfSale(key: PaymentKey, { staffId, businessDate, postedAt }: Sale): RevisionStamp {
  return { ...key, staffId, businessDate, createdAt: postedAt };
}
