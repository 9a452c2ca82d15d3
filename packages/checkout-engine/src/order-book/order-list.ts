import type { Db } from '../store/db.ts';
import {
  type CafeOrder,
  type CafeOrderRow,
  ORDER_STATUSES,
  type OrderStatus,
  orderFromRow,
} from './order-records.ts';

const USUAL_LIMIT = 200;
const LIMIT_MAX = 1000;

export interface OrderListOptions {
  status: OrderStatus;
  limit?: number | undefined;
  /** Also the closed orders of other tills. Their open ones are always listed. */
  replicas?: boolean | undefined;
}

export interface ListedOrder extends CafeOrder {
  total: string;
  saleCount: number;
}

const LISTED = `SELECT o.*,
    (SELECT total FROM cafe_order_revision AS r
      WHERE r.order_id = o.order_id AND r.revision = o.current_revision) AS total,
    (SELECT COUNT(*) FROM cafe_order_revision AS r WHERE r.order_id = o.order_id AND r.operation = 'add') AS additions
  FROM cafe_order AS o WHERE tenant_id = @tenantId AND status = @status`;

// Without the plus the database would walk through every order of the past, to spare itself sorting the few open ones.
const NEWEST_OPEN = `${LISTED} ORDER BY +created_at DESC, order_number DESC LIMIT @limit`;
const LAST_CHANGED_FIRST = `${LISTED} AND (@replicas OR replica_of IS NULL)
  ORDER BY updated_at DESC, created_at DESC LIMIT @limit`;

/** The open ones oldest first. Those that were never paid pile up over the months, and must not hide today's. */
export function listOrders(db: Db, tenantId: string, options: OrderListOptions): ListedOrder[] {
  const { status, limit = USUAL_LIMIT } = options;
  if (!ORDER_STATUSES.includes(status)) {
    throw new RangeError(`unknown order status ${JSON.stringify(status)} (expected open, paid or cancelled)`);
  }
  if (!Number.isInteger(limit) || limit < 1 || limit > LIMIT_MAX) {
    throw new RangeError(`limit must be an integer between 1 and ${LIMIT_MAX}`);
  }
  const rows = db.all<CafeOrderRow & { total: string; additions: number }>(
    status === 'open' ? NEWEST_OPEN : LAST_CHANGED_FIRST,
    { tenantId, status, limit, replicas: options.replicas ? 1 : 0 },
  );
  if (status === 'open') rows.reverse();
  return rows.map((row) => ({
    ...orderFromRow(row),
    total: row.total,
    saleCount: row.sale_id === null ? 0 : 1 + row.additions,
  }));
}
