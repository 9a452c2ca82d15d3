import { MAX_ACTIVE_STATIONS } from '@kavru/domain/cafe/kitchen-stations';
import { STATION_LABEL_MAX } from '@kavru/domain/input-limits';
import { type CafeStation, engineStationLabel, stationLabelKey } from '../cafe-menu/stations.ts';
import type { StationUse } from './station-uses.ts';

/** The created stations are "poste_c" to "poste_z"; the kitchen and the bar count as a and b. */
const LETTERS = 'cdefghijklmnopqrstuvwxyz';

export type StationFault = 'label' | 'label_ar' | 'limit' | 'exhausted' | 'unknown' | 'archived' | 'fallback';

export class KitchenStationInvalidError extends Error {
  readonly reason: StationFault;

  constructor(reason: StationFault, message: string) {
    super(message);
    this.reason = reason;
  }
}

export class KitchenStationLabelTakenError extends Error {
  /** The station that has the label. */
  readonly stationId: string;

  constructor(stationId: string) {
    super(`another active station already has this label (${stationId})`);
    this.stationId = stationId;
  }
}

export class KitchenStationInUseError extends Error {
  readonly uses: StationUse[];

  constructor(uses: StationUse[]) {
    super(`the station is still in use: ${uses.map((use) => use.reason).join(', ')}`);
    this.uses = uses;
  }
}

export function stationIn(all: readonly CafeStation[], stationId: string): CafeStation {
  const station = all.find((known) => known.stationId === stationId);
  if (station) return station;
  throw new KitchenStationInvalidError('unknown', `unknown kitchen station ${JSON.stringify(stationId)}`);
}

export function assertPlaceFree(all: readonly CafeStation[]): void {
  if (all.filter((station) => !station.archived).length < MAX_ACTIVE_STATIONS) return;
  throw new KitchenStationInvalidError('limit', `at most ${MAX_ACTIVE_STATIONS} active kitchen stations`);
}

/** An id is never given twice: old tickets and reports still name the archived stations. */
export function newStation(all: readonly CafeStation[]): CafeStation {
  assertPlaceFree(all);
  const stationId = [...LETTERS]
    .map((letter) => `poste_${letter}`)
    .find((id) => all.every((station) => station.stationId !== id));
  if (!stationId) {
    throw new KitchenStationInvalidError(
      'exhausted',
      'no kitchen station id left (26 stations have existed)',
    );
  }
  return { stationId, labelFr: null, labelAr: null, fallback: 'auto', archived: false, implicit: false };
}

export function requiredLabel(value: unknown): string {
  const label = optionalLabel(value, 'label');
  if (label === null) throw new KitchenStationInvalidError('label', 'the station label is required');
  return label;
}

export function optionalLabel(value: unknown, reason: 'label' | 'label_ar'): string | null {
  if (value == null) return null;
  if (typeof value !== 'string')
    throw new KitchenStationInvalidError(reason, 'the station label must be text');
  const label = value.trim();
  if ([...label].length > STATION_LABEL_MAX) {
    throw new KitchenStationInvalidError(
      reason,
      `the station label must be at most ${STATION_LABEL_MAX} characters`,
    );
  }
  return label || null;
}

/** A cook must be able to tell two stations apart by the name on a ticket. `self` is null for a new station. */
export function assertLabelFree(all: readonly CafeStation[], self: string | null, labelFr: string): void {
  const key = stationLabelKey(labelFr);
  const namesake = othersThan(all, self).find((other) => stationLabelKey(engineStationLabel(other)) === key);
  if (namesake) throw new KitchenStationLabelTakenError(namesake.stationId);
}

export function isFallbackFor(all: readonly CafeStation[], self: string, fallback: unknown): boolean {
  if (fallback === 'auto' || fallback === 'receipt') return true;
  return othersThan(all, self).some((other) => other.stationId === fallback);
}

export function assertFallback(all: readonly CafeStation[], self: string, fallback: unknown): void {
  if (isFallbackFor(all, self, fallback)) return;
  throw new KitchenStationInvalidError(
    'fallback',
    `the paper fallback must be auto, receipt or another active station (got ${JSON.stringify(fallback)})`,
  );
}

function othersThan(all: readonly CafeStation[], self: string | null): CafeStation[] {
  return all.filter((station) => !station.archived && station.stationId !== self);
}
