/** How long a screen counts as busy after it said so, and how long all do after a start of the till. */
const CAFE_MENU_LEASE_MS = 75_000;
/** Once one screen has reported after a start, the others get this long. */
const CAFE_MENU_FIRST_REPORT_MS = 35_000;
const MAX_CLIENTS = 32;

/** Knows whether a screen is in the middle of an order: a menu never changes under a cashier's hands. */
export interface CafeMenuLease {
  busy(): boolean;
  /** Takes a screen's report. False when too many other screens are busy. */
  set(key: string, busy: boolean): boolean;
}

export function createCafeMenuLease(
  clock = () => performance.now(),
  graceMs = CAFE_MENU_LEASE_MS,
): CafeMenuLease {
  const expiries = new Map<string, number>();
  let graceEnd = clock() + graceMs;

  const dropExpired = (now: number): void => {
    for (const [key, expiry] of expiries) if (expiry <= now) expiries.delete(key);
  };

  return {
    busy() {
      const now = clock();
      dropExpired(now);
      return now < graceEnd || expiries.size > 0;
    },
    set(key, busy) {
      const now = clock();
      graceEnd = Math.min(graceEnd, now + CAFE_MENU_FIRST_REPORT_MS);
      dropExpired(now);
      expiries.delete(key);
      if (!busy) return true;
      if (expiries.size >= MAX_CLIENTS) return false;
      expiries.set(key, now + CAFE_MENU_LEASE_MS);
      return true;
    },
  };
}
