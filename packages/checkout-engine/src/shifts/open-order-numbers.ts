import type { Db } from '../store/db.ts';

// Orders that another till took over stay here as its replicas; those taken over here keep their first register.
// Left to itself the database would read every order of the past in the order of the result.
const OPEN_ORDERS = `SELECT order_number AS orderNumber
  FROM cafe_order INDEXED BY idx_cafe_order_replica
  WHERE tenant_id = ? AND replica_of IS NULL AND status = 'open'
    AND (register_id = ? OR taken_over_at IS NOT NULL)
  ORDER BY business_date, order_number`;

/** The numbers of the orders that this register still has to be paid for, oldest first. */
export function openOrderNumbers(db: Db, tenantId: string, registerId: string): number[] {
  return db.all<{ orderNumber: number }>(OPEN_ORDERS, tenantId, registerId).map((order) => order.orderNumber);
}
