/** The two stations that every café has, whether or not a row was ever stored for them. */
export const IMPLICIT_STATIONS = ['cuisine', 'bar'] as const;

/** The most stations that may be active at once. */
export const MAX_ACTIVE_STATIONS = 6;

/** Texts that mean something else where a station could stand: none, the receipt printer, report buckets. */
const RESERVED_STATION_IDS: ReadonlySet<string> = new Set([
  'none',
  'receipt',
  'all',
  'hors_cuisine',
  'sans_commande',
  'non_attribue',
]);

export const STATION_ID_RE = /^[a-z][a-z_]{0,31}$/;

export function isStationIdShape(value: unknown): value is string {
  return typeof value === 'string' && STATION_ID_RE.test(value) && !RESERVED_STATION_IDS.has(value);
}

/** The one order in which stations are listed everywhere: kitchen, bar, then the others by their id. */
export function compareStationIds(a: string, b: string): number {
  const byRank = stationRank(a) - stationRank(b);
  if (byRank !== 0 || a === b) return byRank;
  return a < b ? -1 : 1;
}

function stationRank(id: string): number {
  const rank = (IMPLICIT_STATIONS as readonly string[]).indexOf(id);
  return rank === -1 ? IMPLICIT_STATIONS.length : rank;
}

/** The distinct stations of a collection, in station order. */
export function sortStationIds(ids: Iterable<string>): string[] {
  return [...new Set(ids)].sort(compareStationIds);
}
