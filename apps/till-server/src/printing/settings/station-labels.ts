import type { CafeStation } from '@kavru/checkout-engine/cafe-menu/stations';
import { type KitchenSettings, newStationSettings, stationSettings } from './kitchen-settings.ts';

/** What the labels need of the engine. */
export interface StationSource {
  listCafeStations(tenantId: string): readonly CafeStation[];
}

/** A station with the French label that people see. */
export interface StationView extends CafeStation {
  labelFr: string;
}

export interface StationLabels {
  fr: Record<string, string>;
  /** `null` when no station has an Arabic label. */
  ar: Record<string, string> | null;
}

export function stationViews(
  engine: StationSource,
  tenantId: string,
  kitchen: KitchenSettings,
): StationView[] {
  return engine
    .listCafeStations(tenantId)
    .map(({ stationId, labelFr, labelAr, fallback, archived, implicit }) => ({
      stationId,
      labelFr: labelFr || stationSettings(kitchen, stationId)?.label || stationId.toUpperCase(),
      labelAr: labelAr || null,
      fallback,
      archived,
      implicit,
    }));
}

export function stationLabelMaps(
  engine: StationSource,
  tenantId: string,
  kitchen: KitchenSettings,
  options: { activeOnly?: boolean } = {},
): StationLabels {
  const views = stationViews(engine, tenantId, kitchen).filter(
    (view) => !(options.activeOnly && view.archived),
  );
  const arabic = views.flatMap((view) => (view.labelAr ? [[view.stationId, view.labelAr] as const] : []));
  return {
    fr: Object.fromEntries(views.map((view) => [view.stationId, view.labelFr])),
    ar: arabic.length > 0 ? Object.fromEntries(arabic) : null,
  };
}

/** The kitchen settings as the printed documents read them: every station is there, under its real name. */
export function withEffectiveLabels(
  engine: StationSource,
  tenantId: string,
  kitchen: KitchenSettings,
): KitchenSettings {
  const labelled = stationViews(engine, tenantId, kitchen).map(({ stationId, labelFr }) => [
    stationId,
    { ...(stationSettings(kitchen, stationId) ?? newStationSettings(stationId)), label: labelFr },
  ]);
  return { ...kitchen, stations: { ...kitchen.stations, ...Object.fromEntries(labelled) } };
}
