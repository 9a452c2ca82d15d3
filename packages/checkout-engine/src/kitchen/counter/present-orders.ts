import { KDS_AWAITED_MS } from '@kavru/domain/cafe/kitchen-fallback';
import { businessDateNow } from '../../locale/settings.ts';
import type { Db } from '../../store/db.ts';
import { instantAt } from '../till-action.ts';

/**
 * Of `cafe_order`, with the parameters of `presentDay`. By morning, what nobody marked ready or handed over the night
 * before has long been eaten, and its number is another customer's. A table that has sat since the evening may still
 * order past midnight, though. The plus leaves the choice of an index alone.
 */
export const STILL_WAITED_FOR = `(+business_date >= @today
  OR EXISTS (SELECT 1 FROM kitchen_ticket told WHERE told.order_id = cafe_order.order_id AND told.created_at > @lastNight)
  OR EXISTS (SELECT 1 FROM restaurant_course_fire call WHERE call.order_id = cafe_order.order_id AND call.fired_at > @lastNight))`;

export function presentDay(db: Db, tenantId: string, now: number): { today: string; lastNight: string } {
  return { today: businessDateNow(db, tenantId, now), lastNight: instantAt(now - KDS_AWAITED_MS) };
}
