import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import { cafeManager } from '../cafe/pack-switch.ts';
import { type CafeStation, engineStationLabel, listCafeStations } from '../cafe-menu/stations.ts';
import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import {
  isKitchenRoute,
  type KitchenRoute,
  writeStationRouteInTx,
} from '../kitchen/routing/station-routes.ts';
import { instantAt } from '../kitchen/till-action.ts';
import { STATION_EVENT } from '../outbox.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import {
  assertFallback,
  assertLabelFree,
  assertPlaceFree,
  isFallbackFor,
  KitchenStationInUseError,
  KitchenStationInvalidError,
  newStation,
  optionalLabel,
  requiredLabel,
  stationIn,
} from './station-rules.ts';
import { type StationUseOptions, screensShowing, stationUses } from './station-uses.ts';

interface StationRequest extends StaffRequest {
  now?: number | undefined;
}

/** An optional field that is absent stays as it is. */
export interface SaveCafeStation extends StationRequest {
  /** None creates a station. */
  stationId?: string | null | undefined;
  labelFr: string;
  labelAr?: string | null | undefined;
  fallback?: string | undefined;
  output?: KitchenRoute | undefined;
}

export interface RestoreCafeStation extends StationRequest {
  stationId: string;
}

export interface ArchiveCafeStation extends RestoreCafeStation, StationUseOptions {}

export function saveCafeStation(ctx: EngineContext, p: SaveCafeStation): CafeStation {
  const editor = editorOf(ctx, p, 'edit a kitchen station');
  const { output } = p;
  if (output !== undefined && !isKitchenRoute(output)) {
    throw new RangeError(`unknown kitchen route ${JSON.stringify(output)}`);
  }

  return withTransaction(ctx.db, () => {
    const all = listCafeStations(ctx.db, p.tenantId);
    const stored = p.stationId == null ? null : stationIn(all, p.stationId);
    if (stored?.archived)
      throw new KitchenStationInvalidError('archived', 'restore the station before editing it');
    const station = stored ?? newStation(all);
    const { stationId } = station;
    const to = {
      labelFr: requiredLabel(p.labelFr),
      labelAr: p.labelAr === undefined ? station.labelAr : optionalLabel(p.labelAr, 'label_ar'),
      fallback: p.fallback ?? station.fallback,
    };
    if (p.fallback !== undefined) assertFallback(all, stationId, p.fallback);
    assertLabelFree(all, stationId, to.labelFr);

    if (output !== undefined) writeStationRouteInTx(ctx, editor, { station: stationId, route: output });
    const from = stored && { labelFr: stored.labelFr, labelAr: stored.labelAr, fallback: stored.fallback };
    if (from?.labelFr === to.labelFr && from.labelAr === to.labelAr && from.fallback === to.fallback) {
      return station;
    }
    return recordStation(ctx, editor, { ...station, ...to }, 'cafe.station_saved', {
      created: !stored,
      from,
      to,
    });
  });
}

/** Takes a station out of service. Its id, its tickets and its history stay. */
export function archiveCafeStation(ctx: EngineContext, p: ArchiveCafeStation): CafeStation {
  const { db } = ctx;
  const { tenantId, stationId } = p;
  const editor = editorOf(ctx, p, 'delete a kitchen station');

  return withTransaction(db, () => {
    const station = stationIn(listCafeStations(db, tenantId), stationId);
    if (station.archived) return station;
    const uses = stationUses(db, tenantId, stationId, p);
    if (uses.length > 0) throw new KitchenStationInUseError(uses);

    const detail = { labelFr: station.labelFr, screens: takeOffScreens(db, tenantId, stationId) };
    return recordStation(ctx, editor, { ...station, archived: true }, 'cafe.station_archived', detail);
  });
}

/** The screens that showed the station before do not get it back. */
export function restoreCafeStation(ctx: EngineContext, p: RestoreCafeStation): CafeStation {
  const { stationId } = p;
  const editor = editorOf(ctx, p, 'restore a kitchen station');

  return withTransaction(ctx.db, () => {
    const all = listCafeStations(ctx.db, p.tenantId);
    const station = stationIn(all, stationId);
    if (!station.archived) return station;
    assertPlaceFree(all);
    assertLabelFree(all, stationId, engineStationLabel(station));

    const fallback = isFallbackFor(all, stationId, station.fallback) ? station.fallback : 'auto';
    return recordStation(ctx, editor, { ...station, fallback, archived: false }, 'cafe.station_restored', {});
  });
}

interface Editor extends Author {
  now: string;
}

function editorOf(ctx: EngineContext, p: StationRequest, action: string): Editor {
  return { ...cafeManager(ctx, p, action), now: instantAt(p.now) };
}

// A screen loads its stations again when their revision changes.
const SET_SCREEN_STATIONS = `UPDATE kds_screen SET stations_json = ?, stations_rev = COALESCE(stations_rev, 0) + 1
  WHERE screen_id = ?`;

/** Gives the ids of the screens that lose the station. One that shows no other keeps it. */
export function takeOffScreens(db: Db, tenantId: string, stationId: string): string[] {
  const screens = screensShowing(db, tenantId, stationId).filter(({ stations }) => stations.length > 1);
  for (const { screenId, stations } of screens) {
    db.run(SET_SCREEN_STATIONS, JSON.stringify(stations.filter((shown) => shown !== stationId)), screenId);
  }
  return screens.map((screen) => screen.screenId);
}

const WRITE_STATION = `INSERT INTO cafe_station
  (tenant_id, station_id, label_fr, label_ar, fallback, archived_at, archived_by_staff_id,
   created_at, created_by_staff_id, updated_at, updated_by_staff_id)
  VALUES (@tenantId, @stationId, @labelFr, @labelAr, @fallback, @archivedAt, @archivedBy, @now, @staffId, @now, @staffId)
  ON CONFLICT (tenant_id, station_id) DO UPDATE SET label_fr = @labelFr, label_ar = @labelAr, fallback = @fallback,
    archived_at = iif(@archivedAt IS NULL, NULL, coalesce(archived_at, @archivedAt)),
    archived_by_staff_id = iif(@archivedAt IS NULL, NULL, coalesce(archived_by_staff_id, @archivedBy)),
    updated_at = @now, updated_by_staff_id = @staffId`;

function recordStation(
  ctx: EngineContext,
  editor: Editor,
  station: CafeStation,
  action: string,
  detail: object,
): CafeStation {
  const { tenantId, deviceId, staffId } = editor;
  const { stationId } = station;
  storeStationInTx(ctx, editor, station);
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action,
    subjectType: 'cafe_station',
    subjectId: stationId,
    detail: { stationId, ...detail },
  });
  return station;
}

/** Stores a changed station and tells the back office, whose reports name the stations. */
export function storeStationInTx(
  ctx: EngineContext,
  { tenantId, deviceId, staffId, now }: Editor,
  station: CafeStation,
): void {
  const { stationId, labelFr, labelAr, fallback, archived } = station;
  ctx.db.run(WRITE_STATION, {
    tenantId,
    stationId,
    labelFr,
    labelAr,
    fallback,
    archivedAt: archived ? now : null,
    archivedBy: archived ? staffId : null,
    now,
    staffId,
  });
  ctx.enqueue({
    tenantId,
    deviceId,
    aggregateId: stationAggregateId(tenantId, stationId),
    eventType: STATION_EVENT,
    payload: { station: { stationId, labelFr, labelAr, archived, observedAt: now } },
    occurredAt: now,
  });
}

/** The station's id for the cloud: in the shape of a UUID, and the same at every till of the tenant. */
export function stationAggregateId(tenantId: string, stationId: string): string {
  const hash = sha256Hex(`cafe_station|${tenantId}|${stationId}`);
  return `${hash.slice(0, 8)}-${hash.slice(8, 12)}-5${hash.slice(13, 16)}-a${hash.slice(17, 20)}-${hash.slice(20, 32)}`;
}
