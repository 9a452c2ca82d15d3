import { isStationIdShape, sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { isRecord, isWholeNumber, membersOf, recordsIn } from '@kavru/domain/json-values';
import type { HubState } from '../cafe/hub-link.ts';
import { HUB_PREFIX } from '../cafe/order-numbers.ts';
import { activeTillScreens } from '../cafe/till-role.ts';
import { activeStationIds } from '../cafe-menu/stations.ts';
import { ownMenuKeyFingerprint } from '../cafe-setup/travelling-menus/menu-keys.ts';
import { cutText } from '../input-rules.ts';
import { effectiveKitchenRoute, isKitchenRoute } from '../kitchen/routing/station-routes.ts';
import { TILL_NAME_MAX } from '../kitchen/screens/paired-tills.ts';
import type { Db } from '../store/db.ts';
import { isId, isPrefix } from './replica-format.ts';

// What the hub tells its tills about the café with every answer, and how much of it they keep.

const ROUTES_MAX = 26;
const TILLS_MAX = 8;
const MENU_VERSION_MAX = 2_147_483_647;
const MENU_KEY = /^[0-9A-F]{4}(-[0-9A-F]{4}){3}$/;

export type CafeTill = NonNullable<HubState['tills']>[number];
type Hub = { deviceId: string; name: string };

const HUB_EPOCH = 'SELECT epoch FROM cafe_hub WHERE tenant_id = ?';

/** Names the hub's history of changes: a cursor means nothing in another. Null before its first till was confirmed. */
export function cafeHubEpoch(db: Db, tenantId: string): string | null {
  return db.get<{ epoch: string }>(HUB_EPOCH, tenantId)?.epoch ?? null;
}

/** The hub, then its tills in the order of their pairing. */
function cafeTills(db: Db, tenantId: string, hub: Hub): CafeTill[] {
  const paired = activeTillScreens(db, tenantId).flatMap(({ deviceId, prefix, name }) =>
    deviceId && prefix ? { deviceId, prefix, name } : [],
  );
  return [{ deviceId: hub.deviceId, prefix: HUB_PREFIX, name: hub.name }, ...paired];
}

const APPLIED_CLOUD_MENU = `SELECT applied_version AS version, source FROM cafe_cloud_menu
  WHERE tenant_id = ? AND applied_version > 0`;

export function hubStateOf(db: Db, tenantId: string, hub: Hub, now: number): HubState {
  const routeOf = (station: string) => [station, effectiveKitchenRoute(db, tenantId, station, now)];
  const cloudMenu = db.get<{ version: number; source: string }>(APPLIED_CLOUD_MENU, tenantId);
  return {
    routes: Object.fromEntries(activeStationIds(db, tenantId).map(routeOf)),
    tills: cafeTills(db, tenantId, hub),
    menuKey: ownMenuKeyFingerprint(db, tenantId),
    ...(cloudMenu && { cloudMenu }),
  };
}

export function sanitizeHubState(value: unknown): HubState {
  const { routes, tills, menuKey, cloudMenu } = membersOf(value);
  const { version, source } = membersOf(cloudMenu);
  const hasCloudMenu =
    isWholeNumber(version, 1, MENU_VERSION_MAX) && (source === 'till' || source === 'cloud');
  return {
    routes: soundRoutes(routes),
    tills: soundTills(tills),
    menuKey: typeof menuKey === 'string' && MENU_KEY.test(menuKey) ? menuKey : null,
    ...(hasCloudMenu && { cloudMenu: { version, source } }),
  };
}

function soundRoutes(routes: unknown): Record<string, string> {
  if (!isRecord(routes)) return {};
  const stations = sortStationIds(Object.keys(routes).filter(isStationIdShape)).slice(0, ROUTES_MAX);
  return Object.fromEntries(
    stations.flatMap((station) => (isKitchenRoute(routes[station]) ? [[station, routes[station]]] : [])),
  );
}

function soundTills(tills: unknown): CafeTill[] {
  return recordsIn(Array.isArray(tills) && tills.slice(0, TILLS_MAX)).flatMap(
    ({ deviceId, prefix, name }) => {
      if (!isId(deviceId) || !isPrefix(prefix)) return [];
      return { deviceId, prefix, name: typeof name === 'string' ? cutText(name, TILL_NAME_MAX) : null };
    },
  );
}
