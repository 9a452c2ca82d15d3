import { isStationIdShape, sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { NO_STATION } from '../../cafe-menu/stations.ts';
import type { Db } from '../../store/db.ts';
import { tallyIn } from '../stored-figures.ts';
import type { LineRow, Reading } from './report-day.ts';
import { readStations } from './stored-lines.ts';

/** Where a line counts that has no station: it needed no kitchen, was in no order, or nobody knows. */
const STATION_BUCKETS = ['hors_cuisine', 'sans_commande', 'non_attribue'] as const;

const PAYING_REVISIONS = `SELECT lines_json AS json FROM cafe_order_revision
  WHERE order_id = ? AND operation IN ('pay_now', 'pay', 'add') ORDER BY revision`;

/** The stored lines of the revisions that paid an order, oldest first. */
export function paidLinesOf(db: Db, orderId: string): string[] {
  return db.all<{ json: string }>(PAYING_REVISIONS, orderId).map(({ json }) => json);
}

/** Finds the station that a line had when it was paid. It remembers each order, so one serves for one day. */
export function stationFinder({ db, skipped }: Reading): (line: LineRow) => string {
  const orders = new Map<string, Map<string | null, string>>();
  return ({ orderId, cafeLineId }) => {
    if (orderId === null) return 'sans_commande';
    const stations = tallyIn(orders, orderId, () => new Map(paidLinesOf(db, orderId).flatMap(readStations)));
    const station = stations.get(cafeLineId);
    if (station === NO_STATION) return 'hors_cuisine';
    if (isStationIdShape(station)) return station;
    skipped.unattributedLines += 1;
    return 'non_attribue';
  };
}

export function stationsThenBuckets(ids: readonly string[]): string[] {
  return [
    ...sortStationIds(ids.filter(isStationIdShape)),
    ...STATION_BUCKETS.filter((bucket) => ids.includes(bucket)),
  ];
}
