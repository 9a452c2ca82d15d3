import {
  IMPLICIT_STATIONS,
  isStationIdShape,
  MAX_ACTIVE_STATIONS,
} from '@kavru/domain/cafe/kitchen-stations';
import { STATION_LABEL_MAX } from '@kavru/domain/input-limits';
import { membersOf } from '@kavru/domain/json-values';
import { type CafeStation, listCafeStations, stationLabelKey } from '../../cafe-menu/stations.ts';
import type { Db } from '../../store/db.ts';
import { isFallbackFor } from '../station-rules.ts';
import { type StationUse, stationUses } from '../station-uses.ts';
import { refuseFile } from './menu-file.ts';

export type StationChanges = Record<'added' | 'relabelled' | 'archived' | 'restored' | 'kept', string[]>;

export interface StationPlan {
  /** Every station as it will be. */
  after: CafeStation[];
  /** Those of them that change. */
  writes: CafeStation[];
  summary: StationChanges;
}

/** What ties a station to this very till. Products, options and fallbacks come anew with the file. */
const KEEPING_USES: readonly StationUse['reason'][] = [
  'live_tickets',
  'default_station',
  'screen_only_station',
];

/** The file's stations take the place of the till's, but none is archived while the kitchen works with it. */
export function planStations(
  db: Db,
  tenantId: string,
  entries: readonly unknown[],
  deviceDefaultStation: string | null | undefined,
): StationPlan {
  const listed = new Map<string, CafeStation>();
  for (const entry of entries) {
    const station = readStation(entry, listed);
    listed.set(station.stationId, station);
  }
  const own = new Map(listCafeStations(db, tenantId).map((station) => [station.stationId, station]));
  const summary: StationChanges = { added: [], relabelled: [], archived: [], restored: [], kept: [] };

  const leaving = new Set<string>();
  const after = [...new Map([...own, ...listed]).values()].map((station) => {
    const { stationId } = station;
    const leaves = own.get(stationId)?.archived === false && listed.get(stationId)?.archived !== false;
    if (!leaves) return station;
    const uses = stationUses(db, tenantId, stationId, { deviceDefaultStation, leaving });
    const kept = uses.some(({ reason }) => KEEPING_USES.includes(reason));
    if (kept) summary.kept.push(stationId);
    else leaving.add(stationId);
    return { ...station, archived: !kept };
  });
  checkActiveStations(after.filter((station) => !station.archived));

  const writes = after.filter((station) => {
    const change = changeOf(own.get(station.stationId), station);
    if (change) summary[change].push(station.stationId);
    return change !== null;
  });
  return { after, writes, summary };
}

function readStation(entry: unknown, earlier: ReadonlyMap<string, CafeStation>): CafeStation {
  const { stationId, labelFr, labelAr, fallback, archived } = membersOf(entry);
  if (!isStationIdShape(stationId) || earlier.has(stationId)) {
    refuseFile('invalid', `station id ${JSON.stringify(stationId)}`);
  }
  const implicit = IMPLICIT_STATIONS.some((known) => known === stationId);
  if (!implicit && !/^poste_[c-z]$/.test(stationId)) refuseFile('invalid', `station id ${stationId}`);
  if (typeof archived !== 'boolean' || typeof fallback !== 'string')
    refuseFile('invalid', `station ${stationId}`);
  if (labelFr == null && !implicit) refuseFile('invalid', `station ${stationId}: a label is required`);
  const labels = { labelFr: readLabel(labelFr, stationId), labelAr: readLabel(labelAr, stationId) };
  return { stationId, ...labels, fallback, archived, implicit };
}

function readLabel(value: unknown, stationId: string): string | null {
  if (value == null) return null;
  const label = typeof value === 'string' ? value.trim() : '';
  if (label === '' || [...label].length > STATION_LABEL_MAX)
    refuseFile('invalid', `station ${stationId}: label`);
  return label;
}

function checkActiveStations(active: readonly CafeStation[]): void {
  if (active.length === 0 || active.length > MAX_ACTIVE_STATIONS) {
    refuseFile('invalid', `the file leaves ${active.length} active stations (1 to ${MAX_ACTIVE_STATIONS})`);
  }
  const keys = new Set<string>();
  for (const { stationId, labelFr, fallback } of active) {
    const name = labelFr ?? stationId;
    if (keys.has(stationLabelKey(name))) refuseFile('invalid', `two active stations named « ${name} »`);
    keys.add(stationLabelKey(name));
    if (!isFallbackFor(active, stationId, fallback)) {
      refuseFile('invalid', `station ${stationId}: fallback ${JSON.stringify(fallback)}`);
    }
  }
}

function changeOf(before: CafeStation | undefined, after: CafeStation): keyof StationChanges | null {
  if (!before) return 'added';
  if (before.archived !== after.archived) return after.archived ? 'archived' : 'restored';
  const same =
    before.labelFr === after.labelFr &&
    before.labelAr === after.labelAr &&
    before.fallback === after.fallback;
  return same ? null : 'relabelled';
}
