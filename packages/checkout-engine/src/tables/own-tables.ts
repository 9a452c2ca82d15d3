import { hasPermission } from '../staff/permissions.ts';
import type { Db } from '../store/db.ts';

/** The shop lets waiters handle their own tables only. */
export class CheckNotYoursError extends Error {
  readonly orderId: string;
  readonly serverStaffId: string | null;

  constructor(orderId: string, serverStaffId: string | null) {
    super(`check ${orderId} is served by another waiter`);
    this.orderId = orderId;
    this.serverStaffId = serverStaffId;
  }
}

const OWN_TABLES_ONLY = 'SELECT 1 FROM restaurant_setting WHERE tenant_id = ? AND own_tables_only = 1';

export function assertOwnCheck(
  db: Db,
  tenantId: string,
  order: { orderId: string; tableId?: string | null; serverStaffId?: string | null },
  staffId: string,
): void {
  if (!order.tableId || order.serverStaffId === staffId) return;
  if (hasPermission(db, staffId, 'restaurant.any_check') || !db.get(OWN_TABLES_ONLY, tenantId)) return;
  throw new CheckNotYoursError(order.orderId, order.serverStaffId ?? null);
}
