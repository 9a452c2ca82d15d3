import { IMPLICIT_STATIONS, isStationIdShape, sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { AUTO_SEND_MINUTES, STATION_LABEL_MAX } from '@kavru/domain/input-limits';
import { isRecord, isWholeNumber } from '@kavru/domain/json-values';
import type { PaperWidth } from '../bytes/text-layout.ts';
import { parseHost, parsePaperWidth, parsePort } from './printer-settings.ts';
import { readSettingsFile, saveSettingsKey } from './settings-file.ts';

/** The printer of one kitchen station. */
export interface StationSettings {
  enabled: boolean;
  label: string;
  host: string | null;
  port: number;
  paperWidth: PaperWidth;
}

export interface KitchenSettings {
  /** Always holds the two stations of every café. Read it with `stationSettings`. */
  stations: Readonly<Record<string, StationSettings>>;
  /** Where café products without a station of their own go; "none" sends them to no station. */
  defaultStation: string;
  /** Whether kitchen tickets sound the printer's buzzer. */
  beep: boolean;
  /** How long an undelivered kitchen ticket is still sent by itself. */
  autoSendWindowMin: number;
}

const MAX_OTHER_STATIONS = 24;

export const DEFAULT_KITCHEN_SETTINGS: KitchenSettings = {
  stations: Object.fromEntries(IMPLICIT_STATIONS.map((id) => [id, newStationSettings(id)])),
  defaultStation: 'cuisine',
  beep: true,
  autoSendWindowMin: 10,
};

/** An id may be longer than a label: whole, it would make the stored settings unreadable. */
export function newStationSettings(id: string): StationSettings {
  const label = id.toUpperCase().slice(0, STATION_LABEL_MAX);
  return { enabled: false, label, host: null, port: 9100, paperWidth: 80 };
}

/** "constructor" is a lawful station id: only what the settings themselves hold counts. */
export function stationSettings(kitchen: KitchenSettings, stationId: string): StationSettings | undefined {
  return Object.hasOwn(kitchen.stations, stationId) ? kitchen.stations[stationId] : undefined;
}

/** Read afresh at every use. One bad value gives the defaults for everything. */
export function loadKitchenSettings(dbPath: string): KitchenSettings {
  const defaults = structuredClone(DEFAULT_KITCHEN_SETTINGS);
  const stored = readSettingsFile(dbPath).kitchen;
  if (stored === undefined) return defaults;
  try {
    return parseKitchenSettings(stored, defaults);
  } catch {
    return defaults;
  }
}

export function saveKitchenSettings(dbPath: string, settings: KitchenSettings): void {
  saveSettingsKey(dbPath, 'kitchen', settings);
}

/** The settings after a change: absent fields keep their value. Stations are never removed. */
export function parseKitchenSettings(body: unknown, current: KitchenSettings): KitchenSettings {
  if (!isRecord(body)) throw new RangeError('kitchen settings must be an object');
  const stations = body.stations === undefined ? current.stations : parseStations(body.stations, current);

  const { defaultStation = current.defaultStation, autoSendWindowMin = current.autoSendWindowMin } = body;
  if (defaultStation !== 'none' && !isStationIdShape(defaultStation)) {
    throw new RangeError('defaultStation must be a station or none');
  }
  if (!isWholeNumber(autoSendWindowMin, AUTO_SEND_MINUTES.min, AUTO_SEND_MINUTES.max)) {
    throw new RangeError('autoSendWindowMin must be a whole number of minutes, 2-120');
  }
  const beep = parseFlag(body.beep, current.beep, 'beep');
  return { stations, defaultStation, beep, autoSendWindowMin };
}

function parseStations(stations: unknown, current: KitchenSettings): KitchenSettings['stations'] {
  if (!isRecord(stations)) throw new RangeError('stations must be an object');
  const changes = new Map(Object.entries(stations));
  for (const id of changes.keys()) {
    if (!isStationIdShape(id)) throw new RangeError(`unknown station ${id}`);
  }
  const parse = (id: string): [string, StationSettings] => [
    id,
    parseStation(changes.get(id), stationSettings(current, id) ?? newStationSettings(id), id),
  ];

  const ids = sortStationIds([...IMPLICIT_STATIONS, ...Object.keys(current.stations), ...changes.keys()]);
  const implicit = ids.slice(0, IMPLICIT_STATIONS.length).map(parse);
  const others = ids.slice(IMPLICIT_STATIONS.length);
  if (others.length > MAX_OTHER_STATIONS) throw new RangeError('too many stations');
  return Object.fromEntries([...implicit, ...others.map(parse)]);
}

function parseStation(body: unknown, current: StationSettings, name: string): StationSettings {
  if (body === undefined) return current;
  if (!isRecord(body)) throw new RangeError(`station ${name} must be an object`);
  return {
    label: parseLabel(body.label, current.label),
    port: parsePort(body.port, current.port),
    paperWidth: parsePaperWidth(body.paperWidth, current.paperWidth),
    enabled: parseFlag(body.enabled, current.enabled, 'enabled'),
    host: parseHost(body.host, current.host),
  };
}

function parseLabel(value: unknown, current: string): string {
  if (value === undefined) return current;
  if (typeof value !== 'string') throw new RangeError('station label must be text');
  const label = value.trim();
  if (label === '') throw new RangeError('station label is required');
  if ([...label].length > STATION_LABEL_MAX) {
    throw new RangeError(`station label must be at most ${STATION_LABEL_MAX} characters`);
  }
  return label;
}

function parseFlag(value: unknown, current: boolean, name: string): boolean {
  if (value === undefined) return current;
  if (typeof value !== 'boolean') throw new RangeError(`${name} must be true or false`);
  return value;
}
