import { currentOrderPrefix } from '../cafe/order-numbers.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { nextChangeSeq } from './change-sequence.ts';
import type { CafeOrder, OrderRevision, OrderStatus, RevisionKind } from './order-records.ts';

// All of this runs inside the caller's transaction.

export interface NewOrder
  extends Pick<
    CafeOrder,
    | 'orderId'
    | 'tenantId'
    | 'deviceId'
    | 'registerId'
    | 'businessDate'
    | 'orderNumber'
    | 'mode'
    | 'label'
    | 'payment'
    | 'status'
    | 'saleId'
    | 'shiftId'
    | 'createdByStaffId'
    | 'createdAt'
  > {
  /** Makes it the check of a table. */
  check?:
    | {
        tableId: string;
        covers: number | null;
        serverStaffId: string | null;
        seatedAt: string | null;
        splitOf?: string;
      }
    | null
    | undefined;
}

/** The order stands at revision 1, which the caller inserts next. */
export function insertOrder(db: Db, { check, ...order }: NewOrder): void {
  insertRecord(db, 'cafe_order', {
    ...order,
    currentRevision: 1,
    updatedAt: order.createdAt,
    orderPrefix: currentOrderPrefix(db, order.tenantId),
    tableId: check?.tableId ?? null,
    covers: check?.covers ?? null,
    serverStaffId: check?.serverStaffId ?? null,
    seatedAt: check?.seatedAt ?? null,
    splitOf: check?.splitOf ?? null,
  });
}

export interface NewRevision extends Omit<OrderRevision, 'changeSeq' | 'payable' | 'reason' | 'returnId'> {
  tenantId: string;
  requestHash: string;
  reason?: string | null;
  returnId?: string | null;
}

export function insertRevision(db: Db, revision: NewRevision): void {
  const {
    lines,
    pricedBasket,
    mode,
    label,
    saleId,
    transfer,
    reason = null,
    returnId = null,
    ...row
  } = revision;
  insertRecord(db, 'cafe_order_revision', {
    ...row,
    linesJson: JSON.stringify({ lines, pricedBasket, mode, label, saleId, transfer }),
    reason,
    returnId,
    changeSeq: nextChangeSeq(db, row.tenantId),
  });
}

const ADVANCE_ORDER = `UPDATE cafe_order
  SET current_revision = @revision, status = coalesce(@status, status), mode = @mode, label = @label,
    updated_at = @createdAt
  WHERE order_id = @orderId`;

const STATUS_AFTER: Record<RevisionKind, OrderStatus | null> = {
  sent: null,
  modified: null,
  paid: 'paid',
  cancelled: 'cancelled',
};

/** Inserts a revision after the first, and brings the order's status, mode and label in step with it. */
export function appendRevision(db: Db, next: NewRevision): void {
  const { orderId, revision, kind, mode, label, createdAt } = next;
  insertRevision(db, next);
  db.run(ADVANCE_ORDER, { orderId, revision, status: STATUS_AFTER[kind], mode, label, createdAt });
}
