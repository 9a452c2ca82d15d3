import type { Db } from '../store/db.ts';

/** What sets this till's order numbers apart where several tills share a kitchen. None does yet. */
export function currentOrderPrefix(_db: Db, _tenantId: string): string | null {
  return null;
}

/** "T2-007" on a till with a prefix, "7" on a single one. */
export function formatOrderNumber(orderNumber: number, prefix: string | null): string {
  return prefix ? `${prefix}-${String(orderNumber).padStart(3, '0')}` : String(orderNumber);
}
