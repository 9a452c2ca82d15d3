import { isRecord, jsonOrNull } from '@kavru/domain/json-values';
import type { Db } from '../store/db.ts';

const CAFE_LINK_FRESH_MS = 15_000;

/** What the hub last said about the café. */
export interface HubState {
  /** The kitchen route of each station. */
  routes?: Record<string, string>;
  tills?: { deviceId: string; prefix: string | null; name: string | null }[];
  /** The fingerprint of the key that signs its menu files. */
  menuKey?: string | null;
  cloudMenu?: { version: number; source: string } | null;
}

/** A secondary till's link to its hub. It holds the till's credentials, so it is never an answer of the API. */
export interface CafeLink {
  tenantId: string;
  hubHost: string;
  hubPort: number;
  hubToken: string;
  /** Authenticates the hub's answers. */
  hubMacKey: string | null;
  /** This till in the hub's list of screens. */
  screenId: string;
  hubDeviceId: string | null;
  hubName: string | null;
  /** Of this till's order numbers; null until the hub has given one. */
  prefix: string | null;
  /** Pending until the first exchange with the hub has succeeded. */
  status: 'pending' | 'active';
  verifyNumber: number | null;
  cursorIn: number;
  cursorOut: number;
  hubEpoch: string | null;
  lastOkAt: string | null;
  lastError: string | null;
  hubState: HubState | null;
  pairedAt: string;
  pairedByStaffId: string;
  hubCertFp: string | null;
}

const SELECT_LINK = `SELECT tenant_id AS tenantId, hub_host AS hubHost, hub_port AS hubPort, hub_token AS hubToken,
    hub_mac_key AS hubMacKey, screen_id AS screenId, hub_device_id AS hubDeviceId, hub_name AS hubName, prefix, status,
    verify_number AS verifyNumber, COALESCE(cursor_in, 0) AS cursorIn, COALESCE(cursor_out, 0) AS cursorOut,
    hub_epoch AS hubEpoch, last_ok_at AS lastOkAt, last_error AS lastError, hub_state_json AS hubState,
    paired_at AS pairedAt, paired_by_staff_id AS pairedByStaffId, hub_cert_fp AS hubCertFp
  FROM cafe_link WHERE tenant_id = ?`;

export function getCafeLink(db: Db, tenantId: string): CafeLink | null {
  const row = db.get<Omit<CafeLink, 'hubState'> & { hubState: string | null }>(SELECT_LINK, tenantId);
  return row ? { ...row, hubState: storedHubState(row.hubState) } : null;
}

function storedHubState(json: string | null): HubState | null {
  const state = jsonOrNull(json);
  return isRecord(state) ? state : null;
}

/** Whether the hub answered a moment ago. A clock that was set back gets the same few seconds of grace. */
export function cafeLinkFresh(
  link: Pick<CafeLink, 'status' | 'lastOkAt'> | null | undefined,
  now: number = Date.now(),
): boolean {
  if (link?.status !== 'active' || !link.lastOkAt) return false;
  return Math.abs(now - Date.parse(link.lastOkAt)) < CAFE_LINK_FRESH_MS;
}
