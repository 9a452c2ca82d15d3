import { CAFE_ORDER_MODES, type OrderMode } from '@kavru/domain/cafe/order-modes';
import { ORDER_LABEL_MAX, ORDER_REASON_MAX } from '@kavru/domain/input-limits';
import type { SaleLineRequest } from '../basket/requests.ts';
import { holderPrefix } from '../cafe/order-numbers.ts';
import type { Db } from '../store/db.ts';
import {
  CafeOrderLineMoneyForbiddenError,
  CafeOrderNotOpenError,
  CafeOrderOtherTillError,
  CafeOrderReasonRequiredError,
  CafeOrderRevisionConflictError,
} from './order-errors.ts';
import type { CafeOrder } from './order-records.ts';

// What a request may bring

export function assertMode(mode: unknown): asserts mode is OrderMode {
  if (!CAFE_ORDER_MODES.includes(mode as OrderMode)) {
    throw new RangeError(
      `unknown order mode ${JSON.stringify(mode)} (expected ${CAFE_ORDER_MODES.join(', ')})`,
    );
  }
}

export function normaliseOrderLabel(label: unknown): string | null {
  if (label == null) return null;
  if (typeof label !== 'string') throw new RangeError('the order label must be text');
  const text = label.trim();
  if ([...text].length > ORDER_LABEL_MAX) {
    throw new RangeError(`the order label is longer than ${ORDER_LABEL_MAX} characters`);
  }
  return text || null;
}

/** The label of a parked basket may be longer than an order's. It is cut, never refused. */
export function draftLabelPrefill(label: string | null): string | null {
  return [...(label ?? '').trim()].slice(0, ORDER_LABEL_MAX).join('').trim() || null;
}

/** Why an order is cancelled, refunded or changed after its payment. */
export function requireReason(reason: unknown): string {
  const text = typeof reason === 'string' ? reason.trim() : '';
  if (text === '') throw new CafeOrderReasonRequiredError();
  if ([...text].length > ORDER_REASON_MAX)
    throw new RangeError(`the reason is longer than ${ORDER_REASON_MAX} characters`);
  return text;
}

/** Nobody answers for a price until the order is paid, so it is adjusted then. */
export function assertNoOpenOrderMoneyFields(lines: readonly SaleLineRequest[]): void {
  const index = lines.findIndex((line) => line.discount || line.unitPriceOverride != null || line.lotId);
  if (index !== -1) throw new CafeOrderLineMoneyForbiddenError(index);
}

// What state the order must be in

/** Whether guests have paid their part of the bill at this till, while nothing is booked yet. */
export function areGuestsPaying(db: Db, orderId: string): boolean {
  return db.get('SELECT 1 FROM cafe_order WHERE order_id = ? AND guests_paying = 1', orderId) !== undefined;
}

export function assertHeldHere(
  db: Db,
  tenantId: string,
  order: Pick<CafeOrder, 'orderId' | 'replicaOf'>,
): void {
  if (order.replicaOf) {
    throw new CafeOrderOtherTillError(order.orderId, holderPrefix(db, tenantId, order.replicaOf));
  }
}

/** `baseRevision` is the one that whoever asks has seen. */
export function assertAtRevision(order: CafeOrder, baseRevision: number): void {
  if (order.currentRevision !== baseRevision) {
    throw new CafeOrderRevisionConflictError(order.orderId, order.currentRevision, baseRevision);
  }
}

export function assertOpenAt(order: CafeOrder, baseRevision: number): void {
  if (order.status !== 'open') throw new CafeOrderNotOpenError(order.orderId, order.status);
  assertAtRevision(order, baseRevision);
}
