import type { Db } from '../store/db.ts';

/** For so long a guest may still be called by the number of an order that is paid. */
const ORDER_NUMBER_REUSE_GUARD_MS = 3 * 60 * 60 * 1000;

/** Three hours reach no further than the day before, or the day after when the shop has changed its time zone. */
const IS_LIVE = `SELECT 1 FROM cafe_order INDEXED BY idx_cafe_order_open
    WHERE tenant_id = @tenantId AND register_id = @registerId AND status = 'open' AND order_number = @number
  UNION ALL SELECT 1 FROM cafe_order INDEXED BY idx_cafe_order_number
    WHERE tenant_id = @tenantId AND register_id = @registerId AND order_number = @number AND created_at > @guard
      AND business_date IN (date(@businessDate, '-1 day'), @businessDate, date(@businessDate, '+1 day'))`;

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
  // The counter only rises, so it leaves the live numbers behind at last.
  for (;;) {
    const number = db.get<{ last_number: number }>(
      NEXT_NUMBER,
      tenantId,
      registerId,
      businessDate,
    )!.last_number;
    if (!db.get(IS_LIVE, { tenantId, registerId, businessDate, number, guard })) return number;
  }
}
