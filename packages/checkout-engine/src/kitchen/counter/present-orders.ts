import { KDS_AWAITED_MS } from '@kavru/domain/cafe/kitchen-fallback';
import { businessDateNow } from '../../locale/settings.ts';
import type { Db } from '../../store/db.ts';
import { instantAt } from '../till-action.ts';

/**
 * Of `cafe_order`, with the parameters of `presentDay`. By morning, what nobody marked ready or handed over the night
 * before has long been eaten, and its number is another customer's. A café may be open past midnight, though. The
 * pluses leave the choice of an index alone.
 */
export const STILL_WAITED_FOR = '(+business_date >= @today OR +created_at > @lastNight)';

export function presentDay(db: Db, tenantId: string, now: number): { today: string; lastNight: string } {
  return { today: businessDateNow(db, tenantId, now), lastNight: instantAt(now - KDS_AWAITED_MS) };
}
