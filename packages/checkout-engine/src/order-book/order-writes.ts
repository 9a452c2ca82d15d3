import { currentOrderPrefix } from '../cafe/order-numbers.ts';
import type { Db } from '../store/db.ts';
import { nextChangeSeq } from './change-sequence.ts';
import type { CafeOrder, OrderRevision, OrderStatus, RevisionKind } from './order-records.ts';

// All of this runs inside the caller's transaction.

const INSERT_ORDER = `INSERT INTO cafe_order (order_id, tenant_id, device_id, register_id, business_date, order_number,
    mode, label, payment, status, current_revision, sale_id, shift_id, created_by_staff_id, created_at, updated_at,
    order_prefix, table_id, covers, server_staff_id, seated_at, split_of)
  VALUES (@orderId, @tenantId, @deviceId, @registerId, @businessDate, @orderNumber,
    @mode, @label, @payment, @status, 1, @saleId, @shiftId, @createdByStaffId, @createdAt, @createdAt,
    @orderPrefix, @tableId, @covers, @serverStaffId, @seatedAt, @splitOf)`;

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
  db.run(INSERT_ORDER, {
    ...order,
    orderPrefix: currentOrderPrefix(db, order.tenantId),
    tableId: check?.tableId ?? null,
    covers: check?.covers ?? null,
    serverStaffId: check?.serverStaffId ?? null,
    seatedAt: check?.seatedAt ?? null,
    splitOf: check?.splitOf ?? null,
  });
}

const INSERT_REVISION = `INSERT INTO cafe_order_revision (order_id, revision, tenant_id, kind, lines_json, total,
    business_date, reason, operation, request_id, request_hash, return_id, change_seq, staff_id, created_at)
  VALUES (@orderId, @revision, @tenantId, @kind, @linesJson, @total,
    @businessDate, @reason, @operation, @requestId, @requestHash, @returnId, @changeSeq, @staffId, @createdAt)`;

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
  db.run(INSERT_REVISION, {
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
