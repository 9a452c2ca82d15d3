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
  private readonly most: number;
  private readonly sizeOf: (found: Found) => number;

  /** Where a busy day takes much more room than another, `most` is what all of them may take together. */
  constructor(most = MOST_DAYS, sizeOf: (found: Found) => number = () => 1) {
    this.most = most;
    this.sizeOf = sizeOf;
  }

  /** `outletId` is null for the whole shop. Whatever else the finding depends on belongs into `basis`. */
  of(db: Db, day: TradingDay, outletId: string | null, basis = ''): DayEntry<Found> {
    const days = this.databases.get(db) ?? new Map<string, { state: string; found: Found }>();
    this.databases.set(db, days);
    const name = [day.date, day.tenantId, outletId].join();
    const state = [day.sales, day.returns, basis].join();
    const known = days.get(name);
    return {
      found: known?.state === state ? known.found : undefined,
      keep: (found) => {
        days.delete(name);
        days.set(name, { state, found });
        this.makeRoom(days);
        return found;
      },
    };
  }

  /** Forgets what was read first. */
  private makeRoom(days: Map<string, { found: Found }>): void {
    let size = 0;
    for (const { found } of days.values()) size += this.sizeOf(found);
    for (const [name, { found }] of days) {
      if (size <= this.most) return;
      days.delete(name);
      size -= this.sizeOf(found);
    }
  }
}
