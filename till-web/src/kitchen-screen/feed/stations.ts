import { compareStationIds, MAX_ACTIVE_STATIONS, STATION_ID_RE } from '@kavru/domain/cafe/kitchen-stations';
import { STATION_LABEL_MAX } from '@kavru/domain/input-limits';
import { isRecord, isTextList, membersOf } from '@kavru/domain/json-values';
import { stationTicketName } from '../../kitchen-ticket/kitchen-labels.ts';
import { kdsTranslate, screenLanguage } from '../language/screen-language.ts';

/** The tab of every station. */
export const ALL = 'all';

const LABELS_MAX = 26;
const USUAL_NAMES = new Map([
  ['cuisine', 'Cuisine'],
  ['bar', 'Bar'],
]);

/** The stations of this screen, and the names that the shop has given them. */
export interface Stations {
  ids: readonly string[];
  french: ReadonlyMap<string, string>;
  arabic: ReadonlyMap<string, string>;
}

interface StationNews {
  stations?: unknown;
  stationLabels?: unknown;
  stationLabelsAr?: unknown;
}

/** What an answer does not say, or says wrongly, stays as it was. */
export function withStationNews(
  known: Stations,
  { stations, stationLabels, stationLabelsAr }: StationNews,
): Stations {
  const listed =
    isTextList(stations) &&
    stations.length >= 1 &&
    stations.length <= MAX_ACTIVE_STATIONS &&
    stations.every((id) => STATION_ID_RE.test(id));
  return {
    ...known,
    ...(listed && { ids: stations }),
    ...(isRecord(stationLabels) && { french: labelsIn(stationLabels), arabic: labelsIn(stationLabelsAr) }),
  };
}

function labelsIn(sent: unknown): Map<string, string> {
  return new Map(
    Object.entries(membersOf(sent))
      .filter(([id]) => STATION_ID_RE.test(id))
      .slice(0, LABELS_MAX)
      .map(([id, label]) => [id, typeof label === 'string' ? label.trim() : ''] as const)
      .filter(([, label]) => label && [...label].length <= STATION_LABEL_MAX),
  );
}

/** None for a screen with one station. */
export function tabsOf({ ids }: Stations): string[] {
  const distinct = [...new Set(ids)].sort(compareStationIds);
  return distinct.length < 2 ? [] : [...distinct, ALL];
}

export function currentTab(stations: Stations, chosen: string | null): string {
  const tabs = tabsOf(stations);
  if (tabs.length === 0) return stations.ids[0] ?? ALL;
  return tabs.find((tab) => tab === chosen) ?? ALL;
}

export function stationTabLabel(stations: Stations, id: string): string {
  if (id === ALL) return kdsTranslate('Tout');
  const arabic = screenLanguage() === 'ar' ? stations.arabic.get(id) : undefined;
  const usual = USUAL_NAMES.get(id);
  return arabic ?? ownLabel(stations, id) ?? (usual ? kdsTranslate(usual) : id.toUpperCase());
}

/** French in every language, as on paper. */
export function stationCardLabel(stations: Stations, id: string): string {
  return ownLabel(stations, id) ?? stationTicketName(id);
}

function ownLabel({ french }: Stations, id: string): string | undefined {
  const label = french.get(id);
  return USUAL_NAMES.has(id) && label?.toUpperCase() === stationTicketName(id) ? undefined : label;
}
