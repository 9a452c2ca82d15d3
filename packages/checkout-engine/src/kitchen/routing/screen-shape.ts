import { sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { SCREEN_LABEL_MAX } from '@kavru/domain/input-limits';
import type { Db } from '../../store/db.ts';
import { assertActiveStations } from './station-routes.ts';

/** What pairs with the till over the shop's network. */
const KDS_SCREEN_KINDS = ['kitchen', 'ready_display', 'till', 'customer_display'] as const;
export type ScreenKind = (typeof KDS_SCREEN_KINDS)[number];

export interface ScreenShape {
  kind: ScreenKind;
  /** Whose tickets a kitchen screen shows; the other kinds have none. */
  stations: string[];
  label: string;
}

const WITHOUT_STATION = {
  ready_display: 'a ready display',
  till: 'a paired till',
  customer_display: 'a customer display',
} as const;

export function validateScreenShape(
  db: Db,
  tenantId: string,
  asked: { [Field in keyof ScreenShape]?: unknown },
): ScreenShape {
  const kind = KDS_SCREEN_KINDS.find((known) => known === asked.kind);
  if (!kind) {
    const expected = KDS_SCREEN_KINDS.join(', ');
    throw new RangeError(`unknown screen kind ${JSON.stringify(asked.kind)} (expected ${expected})`);
  }
  if (!Array.isArray(asked.stations)) throw new RangeError('stations must be an array');
  assertActiveStations(db, tenantId, asked.stations);
  const stations = sortStationIds(asked.stations);
  if (kind === 'kitchen') {
    if (stations.length === 0) throw new RangeError('a kitchen screen needs at least one station');
  } else if (stations.length > 0) {
    throw new RangeError(`${WITHOUT_STATION[kind]} has no station`);
  }
  const label = typeof asked.label === 'string' ? asked.label.trim() : '';
  if (label === '' || label.length > SCREEN_LABEL_MAX)
    throw new RangeError(`label must be 1 to ${SCREEN_LABEL_MAX} characters`);
  return { kind, stations, label };
}
