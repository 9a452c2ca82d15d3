import { useSyncExternalStore } from 'react';
import { cafeApi } from '../api/calls/cafe-api.ts';
import type { Answer, Item } from '../api/routes.ts';
import { onAnnounced } from '../base/window-events.ts';
import { STATION_TICKET_NAMES } from '../kitchen-ticket/kitchen-labels.ts';
import { currentLanguage, markTranslatable, translate } from '../language/translate.ts';

export type StationsView = Answer<'GET /api/cafe/stations'>;
type Station = Item<StationsView['stations']>;

const USUAL_LABELS = new Map(Object.entries(markTranslatable({ cuisine: 'Cuisine', bar: 'Bar' })));

// The page has one list, however many fields and rows show it.
let view: StationsView | null = null;
let loading: Promise<void> | undefined;
let stopListening: (() => void) | undefined;
const subscribers = new Set<() => void>();

function load(): Promise<void> {
  loading ??= cafeApi
    .stations()
    .catch(() => null)
    .then((answer) => {
      view = answer;
      loading = undefined;
      for (const notify of subscribers) notify();
    });
  return loading;
}

function subscribe(notify: () => void): () => void {
  if (subscribers.size === 0) stopListening = onAnnounced('kavru:stations-changed', load);
  if (subscribers.size === 0 || view === null) void load();
  subscribers.add(notify);
  return () => {
    subscribers.delete(notify);
    if (subscribers.size === 0) stopListening?.();
  };
}

/** `null` until the stations are read, and after they could not be. */
export function useStationList(): { view: StationsView | null; reload: () => Promise<void> } {
  return { view: useSyncExternalStore(subscribe, () => view), reload: load };
}

export function activeStations(list: StationsView | null): Station[] {
  return list?.stations.filter((station) => !station.archived) ?? [];
}

/** The shop's own name for a station; the two usual ones are translated for as long as they keep theirs. */
function stationDisplayLabel(
  station: Pick<Station, 'labelFr' | 'labelAr'> | undefined,
  stationId: string,
): string {
  if (currentLanguage() === 'ar' && station?.labelAr) return station.labelAr;
  const own = station?.labelFr?.trim() ?? '';
  if (own !== '' && own.toUpperCase() !== STATION_TICKET_NAMES.get(stationId)) return own;
  const usual = USUAL_LABELS.get(stationId);
  return usual ? translate(usual) : stationId.toUpperCase();
}

export function stationLabelById(list: StationsView | null, stationId: string): string {
  return stationDisplayLabel(
    list?.stations.find((station) => station.stationId === stationId),
    stationId,
  );
}
