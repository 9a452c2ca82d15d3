import type { Db } from '../store/db.ts';

/** For so long a guest may still be called by the number of an order that is paid. */
const ORDER_NUMBER_REUSE_GUARD_MS = 3 * 60 * 60 * 1000;

const LIVE_NUMBERS = `SELECT order_number FROM cafe_order INDEXED BY idx_cafe_order_open
    WHERE tenant_id = @tenantId AND register_id = @registerId AND status = 'open'
  UNION ALL SELECT order_number FROM cafe_order
    WHERE tenant_id = @tenantId AND register_id = @registerId AND created_at > @guard`;

const NEXT_NUMBER = `INSERT INTO order_counter (tenant_id, register_id, business_date, last_number) VALUES (?, ?, ?, 1)
  ON CONFLICT (tenant_id, register_id, business_date) DO UPDATE SET last_number = last_number + 1
  RETURNING last_number`;

/**
 * Each register counts from 1 every day, past the numbers of yesterday that somebody still waits with. Only inside
 * the transaction that inserts the order.
 */
export function nextOrderNumber(
  db: Db,
  p: { tenantId: string; registerId: string; businessDate: string; now: number },
): number {
  const { tenantId, registerId, businessDate } = p;
  const guard = new Date(p.now - ORDER_NUMBER_REUSE_GUARD_MS).toISOString();
  const rows = db.all<{ order_number: number }>(LIVE_NUMBERS, { tenantId, registerId, guard });
  const live = new Set(rows.map((row) => row.order_number));
  for (let tries = 0; tries <= live.size; tries++) {
    const drawn = db.get<{ last_number: number }>(NEXT_NUMBER, tenantId, registerId, businessDate)!;
    if (!live.has(drawn.last_number)) return drawn.last_number;
  }
  throw new Error('order number allocation did not converge');
}
