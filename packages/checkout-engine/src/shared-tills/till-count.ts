import type { Db } from '../store/db.ts';

/** Where this till stands in what the tenant's tills share through the cloud. */
export interface MultiTillState {
  /** Highest version of the staff directory received. */
  staffVersion: number;
  /** Cursor of the customer directory: up to 18 digits, so a text. */
  directorySeq: string;
  /** Cursor of the returns that other tills made: up to 18 digits. */
  claimsCursor: string;
  /** Active tills of the tenant, as the cloud last reported. */
  deviceCount: number;
  updatedAt: string | null;
}

const STATE = `SELECT staff_version AS staffVersion, directory_seq AS directorySeq,
    claims_cursor AS claimsCursor, device_count AS deviceCount, updated_at AS updatedAt
  FROM multi_till_state WHERE tenant_id = ?`;
const ENSURE_STATE = 'INSERT INTO multi_till_state (tenant_id) VALUES (?) ON CONFLICT DO NOTHING';
const SET_DEVICE_COUNT = `INSERT INTO multi_till_state (tenant_id, device_count, updated_at) VALUES (?, ?, ?)
  ON CONFLICT (tenant_id) DO UPDATE SET device_count = excluded.device_count, updated_at = excluded.updated_at`;

const RAISE_STAFF_VERSION = `INSERT INTO multi_till_state (tenant_id, staff_version, updated_at) VALUES (?, ?, ?)
  ON CONFLICT (tenant_id) DO UPDATE
  SET staff_version = max(staff_version, excluded.staff_version), updated_at = excluded.updated_at`;

export function multiTillState(db: Db, tenantId: string): MultiTillState {
  const state = db.get<MultiTillState>(STATE, tenantId);
  return state ?? { staffVersion: 0, directorySeq: '0', claimsCursor: '0', deviceCount: 1, updatedAt: null };
}

/** With two tills or more, credit sales and points are spent from shares granted beforehand. */
export function isMultiTill(db: Db, tenantId: string): boolean {
  return multiTillState(db, tenantId).deviceCount >= 2;
}

/** Makes the tenant's row, so that a cursor can be updated in place. */
export function ensureState(db: Db, tenantId: string): void {
  db.run(ENSURE_STATE, tenantId);
}

/** A count that is no number says nothing: the last one stands. */
export function setDeviceCount(db: Db, tenantId: string, n: number): void {
  if (!Number.isFinite(n)) return;
  db.run(SET_DEVICE_COUNT, tenantId, Math.max(1, Math.floor(n)), new Date().toISOString());
}

export function raiseStaffVersion(db: Db, tenantId: string, version: number, now: string): void {
  if (Number.isSafeInteger(version)) db.run(RAISE_STAFF_VERSION, tenantId, version, now);
}
