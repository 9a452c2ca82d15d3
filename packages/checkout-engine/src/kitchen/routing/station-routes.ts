import { cafeLinkFresh, getCafeLink } from '../../cafe/hub-link.ts';
import { getCafeSetting } from '../../cafe/pack-switch.ts';
import { activeStationIds } from '../../cafe-menu/stations.ts';
import type { Author, EngineContext, TillRequest } from '../../context-types.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { instantAt } from '../till-action.ts';
import { getKdsSetting, requireCafeForScreens, screenManager } from './screen-settings.ts';

/** Where the tickets of a station go. Those for a screen fall back to paper when nobody sees them. */
export const KDS_ROUTES = ['printer', 'screen', 'both', 'none'] as const;
export type KitchenRoute = (typeof KDS_ROUTES)[number];

export interface StationRoute {
  station: string;
  route: KitchenRoute;
}

const SELECT_ROUTE = 'SELECT route FROM kds_station_route WHERE tenant_id = ? AND station = ?';
const SAVE_ROUTE = `INSERT INTO kds_station_route (tenant_id, station, route, updated_at, updated_by_staff_id)
  VALUES (@tenantId, @station, @route, @now, @staffId)
  ON CONFLICT (tenant_id, station) DO UPDATE SET route = @route, updated_at = @now, updated_by_staff_id = @staffId`;

export function isKitchenRoute(value: unknown): value is KitchenRoute {
  return KDS_ROUTES.some((route) => route === value);
}

function storedRoute(db: Db, tenantId: string, station: string): KitchenRoute | null {
  return db.get<{ route: KitchenRoute }>(SELECT_ROUTE, tenantId, station)?.route ?? null;
}

/** As they were chosen, whether or not the screens are on. */
export function listKdsStationRoutes(db: Db, tenantId: string): StationRoute[] {
  return activeStationIds(db, tenantId).map((station) => ({
    station,
    route: storedRoute(db, tenantId, station) ?? 'printer',
  }));
}

/** The route that a ticket written now takes. Wherever no screen could get it, that is paper. */
export function effectiveKitchenRoute(
  db: Db,
  tenantId: string,
  station: string,
  now = Date.now(),
): KitchenRoute {
  if (!getCafeSetting(db, tenantId).enabled) return 'printer';
  const link = getCafeLink(db, tenantId);
  if (link?.status === 'active') {
    const hubRoute = cafeLinkFresh(link, now) ? link.hubState?.routes?.[station] : null;
    return isKitchenRoute(hubRoute) ? hubRoute : 'printer';
  }
  const route = storedRoute(db, tenantId, station) ?? 'printer';
  return route === 'none' || getKdsSetting(db, tenantId).enabled ? route : 'printer';
}

/** The route of what was sent at that instant. A hub that has answered since has it, however the link is now. */
export function kitchenRouteAt(db: Db, tenantId: string, station: string, sentAt: string): KitchenRoute {
  const heardAt = getCafeLink(db, tenantId)?.lastOkAt ?? sentAt;
  return effectiveKitchenRoute(db, tenantId, station, Date.parse(heardAt > sentAt ? heardAt : sentAt));
}

export function setKdsStationRoute(ctx: EngineContext, params: TillRequest & StationRoute): StationRoute {
  const author = screenManager(ctx, params, 'route a kitchen station');
  const { station, route } = params;
  assertActiveStations(ctx.db, author.tenantId, [station]);
  if (!isKitchenRoute(route)) {
    throw new RangeError(
      `unknown kitchen route ${JSON.stringify(route)} (expected ${KDS_ROUTES.join(', ')})`,
    );
  }
  return withTransaction(ctx.db, () => {
    requireCafeForScreens(ctx.db, author.tenantId);
    writeStationRouteInTx(ctx, author, { station, route });
    return { station, route };
  });
}

/** Stores and audits a route that differs from the one before, and tells whether it did. */
export function writeStationRouteInTx(
  ctx: EngineContext,
  { tenantId, deviceId, staffId }: Author,
  { station, route }: StationRoute,
): boolean {
  const from = storedRoute(ctx.db, tenantId, station) ?? 'printer';
  if (from === route) return false;
  ctx.db.run(SAVE_ROUTE, { tenantId, station, route, staffId, now: instantAt() });
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action: 'kds.route_set',
    subjectType: 'kds_station_route',
    subjectId: station,
    detail: { station, from, to: route },
  });
  return true;
}

export function assertActiveStations(
  db: Db,
  tenantId: string,
  stations: readonly unknown[],
): asserts stations is string[] {
  const active = activeStationIds(db, tenantId);
  for (const station of stations) {
    if (active.some((id) => id === station)) continue;
    throw new RangeError(
      `unknown kitchen station ${JSON.stringify(station)} (expected ${active.join(', ')})`,
    );
  }
}
