import type { CafeStation } from '@kavru/checkout-engine/cafe-menu/stations';
import { type Unread, unread } from '../http/declared-fields.ts';
import { badField } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import {
  type KitchenSettings,
  loadKitchenSettings,
  parseKitchenSettings,
  type StationSettings,
  saveKitchenSettings,
} from '../printing/settings/kitchen-settings.ts';

/** What it does not name stays as it is. */
type KitchenChange = Partial<
  Omit<KitchenSettings, 'stations'> & { stations: Record<string, Partial<StationSettings>> }
>;

export const kitchenSettingsRoutes = ({ engine, config: { tenantId, dbPath } }: Till) => [
  route('GET /api/settings/kitchen', 'manager', () => loadKitchenSettings(dbPath)),

  route('POST /api/settings/kitchen', 'manager', { body: unread<KitchenChange>() }, ({ body }) => {
    const current = loadKitchenSettings(dbPath);
    assertKnownStations(body, current, engine.listCafeStations(tenantId));
    const settings = parseKitchenSettings(body, current);
    saveKitchenSettings(dbPath, settings);
    return settings;
  }),
];

/** An archived station may stay the default, but not become it. */
function assertKnownStations(
  { stations, defaultStation }: Unread<KitchenChange>,
  current: KitchenSettings,
  known: readonly CafeStation[],
): void {
  const find = (id: unknown) => known.find(({ stationId }) => stationId === id);
  for (const id of typeof stations === 'object' ? Object.keys(stations ?? {}) : []) {
    if (!find(id)) throw badField(`unknown station ${id}`);
  }
  if (defaultStation === undefined || defaultStation === current.defaultStation) return;
  if (defaultStation !== 'none' && find(defaultStation)?.archived !== false) {
    throw badField('defaultStation must be an active station or none');
  }
}
