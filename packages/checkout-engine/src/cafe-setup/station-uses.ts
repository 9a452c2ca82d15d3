import { storedTexts } from '@kavru/domain/json-values';
import { listCafeStations } from '../cafe-menu/stations.ts';
import type { Db } from '../store/db.ts';

/** A reason why a station cannot be archived. */
export type StationUse =
  | { reason: 'last_station' | 'default_station' }
  | { reason: 'products' | 'categories' | 'options' | 'live_tickets'; count: number }
  | { reason: 'fallback_of'; stationId: string }
  | { reason: 'screen_only_station'; screenLabel: string };

export interface StationUseOptions {
  /** From the device's kitchen settings, which the engine does not read. */
  deviceDefaultStation?: string | null | undefined;
  /** Stations that are archived in the same step. */
  leaving?: ReadonlySet<string> | undefined;
  now?: number | undefined;
}

const ROUTED_HERE = `SELECT
  (SELECT COUNT(*) FROM cafe_product WHERE tenant_id = @tenantId AND station = @stationId) AS products,
  (SELECT COUNT(*) FROM cafe_category_station WHERE tenant_id = @tenantId AND station = @stationId) AS categories,
  (SELECT COUNT(*) FROM modifier_option WHERE tenant_id = @tenantId AND station = @stationId) AS options`;

const ROUTABLE = ['products', 'categories', 'options'] as const;

/** All reasons at once, so that a manager need not find them one by one. None means that it can be archived. */
export function stationUses(
  db: Db,
  tenantId: string,
  stationId: string,
  { deviceDefaultStation, leaving, now = Date.now() }: StationUseOptions = {},
): StationUse[] {
  const uses: StationUse[] = [];
  const active = listCafeStations(db, tenantId).filter((station) => !station.archived);
  if (active.length === 1 && active[0]!.stationId === stationId) uses.push({ reason: 'last_station' });

  const routed = db.get<Record<(typeof ROUTABLE)[number], number>>(ROUTED_HERE, { tenantId, stationId })!;
  for (const reason of ROUTABLE) if (routed[reason] > 0) uses.push({ reason, count: routed[reason] });

  if (deviceDefaultStation === stationId) uses.push({ reason: 'default_station' });
  for (const other of active) {
    if (other.fallback === stationId) uses.push({ reason: 'fallback_of', stationId: other.stationId });
  }
  for (const screen of screensShowing(db, tenantId, stationId)) {
    const others = screen.stations.filter((shown) => shown !== stationId && !leaving?.has(shown));
    if (others.length === 0) uses.push({ reason: 'screen_only_station', screenLabel: screen.label });
  }

  const count = ordersInTheMaking(db, tenantId, stationId, now);
  if (count > 0) uses.push({ reason: 'live_tickets', count });
  return uses;
}

const KITCHEN_SCREENS = `SELECT screen_id, label, stations_json FROM kds_screen
  WHERE tenant_id = ? AND kind = 'kitchen' AND revoked_at IS NULL ORDER BY paired_at, rowid`;

export function screensShowing(
  db: Db,
  tenantId: string,
  stationId: string,
): { screenId: string; label: string; stations: string[] }[] {
  return db
    .all<{ screen_id: string; label: string; stations_json: string }>(KITCHEN_SCREENS, tenantId)
    .map((row) => ({
      screenId: row.screen_id,
      label: row.label,
      stations: storedTexts(row.stations_json) ?? [],
    }))
    .filter((screen) => screen.stations.includes(stationId));
}

/** An order older than this is no longer waited for. */
const LIVE_HORIZON_MS = 18 * 3_600_000;

const ORDERS_IN_THE_MAKING = `SELECT COUNT(*) AS count FROM cafe_order o
  WHERE o.tenant_id = @tenantId AND o.created_at > @since
    AND o.status <> 'cancelled' AND o.handed_over_at IS NULL
    AND (SELECT t.ready_at IS NULL AND t.kind <> 'cancelled' FROM kitchen_ticket t
      WHERE t.order_id = o.order_id AND t.station = @stationId AND t.delivery <> 'superseded'
      ORDER BY t.revision DESC LIMIT 1)`;

function ordersInTheMaking(db: Db, tenantId: string, stationId: string, now: number): number {
  const since = new Date(now - LIVE_HORIZON_MS).toISOString();
  return db.get<{ count: number }>(ORDERS_IN_THE_MAKING, { tenantId, stationId, since })!.count;
}
