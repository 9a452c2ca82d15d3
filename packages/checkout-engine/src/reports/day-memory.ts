import type { Db } from '../store/db.ts';
import type { TradingDay } from './active-days.ts';

/** More than a year of them. */
const MOST_DAYS = 400;

interface DayEntry<Found> {
  found: Found | undefined;
  keep(found: Found): Found;
}

/**
 * What a day came to, for reports that go over the same past days again and again. Stored sales and returns never
 * change, so it holds until the day gets another one. The memory ends with the process.
 */
export class DayMemory<Found> {
  private readonly databases = new WeakMap<Db, Map<string, { state: string; found: Found }>>();

  /** `outletId` is null for the whole shop. Whatever else the finding depends on belongs into `basis`. */
  of(db: Db, day: TradingDay, outletId: string | null, basis = ''): DayEntry<Found> {
    const days = this.databases.get(db) ?? new Map<string, { state: string; found: Found }>();
    this.databases.set(db, days);
    const name = [day.date, day.tenantId, outletId].join();
    const state = [day.sales, day.returns, basis].join();
    const known = days.get(name);
    return {
      found: known?.state === state ? known.found : undefined,
      keep(found) {
        days.delete(name);
        if (days.size >= MOST_DAYS) days.delete(days.keys().next().value!);
        days.set(name, { state, found });
        return found;
      },
    };
  }
}
