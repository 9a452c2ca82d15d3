import { canonicalJson } from '@kavru/domain/canonical-json';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import type { Db } from '../store/db.ts';
import { IdempotencyKeyReusedError } from './order-errors.ts';
import type { RevisionOperation } from './order-records.ts';

// Every revision remembers the request that wrote it, so that a till which lost the answer can simply ask again.

const REQUEST_ID_MAX = 200;

export function assertRequestId(value: unknown, maxLength: number = REQUEST_ID_MAX): asserts value is string {
  if (typeof value !== 'string' || value.trim() === '' || value.length > maxLength) {
    throw new RangeError('requestId must be a non-empty string');
  }
}

/** `orderId` is null where the request creates the order. Absent fields of the body do not count; null ones do. */
export function requestHash(orderId: string | null, operation: RevisionOperation, body: object): string {
  return sha256Hex(canonicalJson({ orderId, operation, body: { ...body, requestId: undefined } }));
}

const REVISION_OF_REQUEST = `SELECT order_id AS orderId, revision, operation, request_hash AS hash
  FROM cafe_order_revision WHERE tenant_id = ? AND request_id = ?`;

export interface OrderRequestKey {
  tenantId: string;
  requestId: string;
  operation: RevisionOperation;
  orderId: string | null;
  hash: string;
}

/** What this very request wrote before; null when it is new. */
export function findIdempotentRevision(
  db: Db,
  key: OrderRequestKey,
): { orderId: string; revision: number } | null {
  const earlier = db.get<{ orderId: string; revision: number; operation: string; hash: string }>(
    REVISION_OF_REQUEST,
    key.tenantId,
    key.requestId,
  );
  if (!earlier) return null;
  const { orderId, revision, operation, hash } = earlier;
  if (operation !== key.operation || hash !== key.hash || (key.orderId !== null && orderId !== key.orderId)) {
    throw new IdempotencyKeyReusedError(key.requestId);
  }
  return { orderId, revision };
}
