import type { Db } from '../store/db.ts';
import { getCafeLink } from './hub-link.ts';
import { cafeOn } from './pack-switch.ts';

/** The hub and three secondaries. */
export const CAFE_TILL_MAX = 4;

export type CafeTillRole = 'single' | 'hub' | 'secondary';

/** A secondary till as its hub knows it. */
export interface TillScreen {
  screenId: string;
  deviceId: string | null;
  registerId: string | null;
  prefix: string | null;
  name: string | null;
  label: string;
}

const ACTIVE_TILL_SCREENS = `SELECT screen_id AS screenId, till_device_id AS deviceId, till_register_id AS registerId,
    till_prefix AS prefix, till_name AS name, label
  FROM kds_screen WHERE tenant_id = ? AND kind = 'till' AND status = 'active' AND revoked_at IS NULL
  ORDER BY paired_at, rowid`;

export function activeTillScreens(db: Db, tenantId: string): TillScreen[] {
  return db.all<TillScreen>(ACTIVE_TILL_SCREENS, tenantId);
}

const KITCHEN_SCREENS_ON = 'SELECT 1 FROM kds_setting WHERE tenant_id = ? AND enabled = 1';

/** Never stored: it follows from the pack, the link to a hub and the tills that are paired with this one. */
export function cafeTillRole(db: Db, tenantId: string): CafeTillRole {
  if (!cafeOn(db, tenantId)) return 'single';
  if (getCafeLink(db, tenantId)?.status === 'active') return 'secondary';
  if (!db.get(KITCHEN_SCREENS_ON, tenantId)) return 'single';
  return activeTillScreens(db, tenantId).length > 0 ? 'hub' : 'single';
}
