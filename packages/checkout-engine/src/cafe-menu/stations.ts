import { IMPLICIT_STATIONS, isStationIdShape, sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import type { Db } from '../store/db.ts';

/** Where a station could stand, it says that nothing goes to the kitchen. */
export const NO_STATION = 'none';

/** A place where orders are prepared: the kitchen, the bar, a grill. */
export interface CafeStation {
  stationId: string;
  labelFr: string | null;
  labelAr: string | null;
  /** Where its tickets are printed when no screen shows them: "auto", "receipt" or another station. */
  fallback: string;
  archived: boolean;
  /** One of the two that every café has. */
  implicit: boolean;
}

interface StationRow {
  station_id: string;
  label_fr: string | null;
  label_ar: string | null;
  fallback: string;
  archived_at: string | null;
}

const SELECT_STATIONS = `SELECT station_id, label_fr, label_ar, fallback, archived_at
  FROM cafe_station WHERE tenant_id = ?`;

/** Every station, the archived ones too, in station order. */
export function listCafeStations(db: Db, tenantId: string): CafeStation[] {
  const rows = new Map(db.all<StationRow>(SELECT_STATIONS, tenantId).map((row) => [row.station_id, row]));
  return sortStationIds([...IMPLICIT_STATIONS, ...rows.keys()]).map((stationId) => {
    const row = rows.get(stationId);
    return {
      stationId,
      labelFr: row?.label_fr ?? null,
      labelAr: row?.label_ar ?? null,
      fallback: row?.fallback ?? 'auto',
      archived: Boolean(row?.archived_at),
      implicit: IMPLICIT_STATIONS.some((implicit) => implicit === stationId),
    };
  });
}

export function activeStationIds(db: Db, tenantId: string): string[] {
  return listCafeStations(db, tenantId)
    .filter((station) => !station.archived)
    .map((station) => station.stationId);
}

/** Where a product, a category or an option may be sent. */
export function routingValues(db: Db, tenantId: string): string[] {
  return [...activeStationIds(db, tenantId), NO_STATION];
}

export function assertStationRoutingValue(
  db: Db,
  tenantId: string,
  value: unknown,
  what = 'station',
): asserts value is string {
  const known = routingValues(db, tenantId);
  if (typeof value === 'string' && known.includes(value)) return;
  throw new RangeError(`unknown ${what} ${JSON.stringify(value)} (expected ${known.join(', ')})`);
}

/** The default station comes from the device's settings, which do not know the list of stations. */
export function assertDefaultStationShape(value: unknown): asserts value is string {
  if (value === NO_STATION || isStationIdShape(value)) return;
  throw new RangeError(`unknown default station ${JSON.stringify(value)}`);
}

export function engineStationLabel(station: Pick<CafeStation, 'stationId' | 'labelFr'>): string {
  return station.labelFr || station.stationId.toUpperCase();
}

/** Two labels with the same key read alike on a ticket. */
export function stationLabelKey(label: string): string {
  return label.trim().toLocaleLowerCase('fr');
}
