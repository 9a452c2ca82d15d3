import type { StaffRole } from '../context-types.ts';
import { assertSameTenant } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { UnknownStaffError } from './errors.ts';

/** A staff account as the till keeps it. It holds secrets: it never leaves the engine as it is. */
export interface StaffRow {
  staff_id: string;
  tenant_id: string;
  display_name: string;
  /** Empty, like the salt, when the account's secrets are kept only at another outlet. */
  pin_hash: string;
  pin_salt: string;
  role: StaffRole;
  /** A custom role, only on a cashier's account. */
  role_id: string | null;
  active: number;
  totp_secret: string | null;
  /** JSON list of the outlets where the account may work; null for every outlet. */
  outlet_ids: string | null;
  failed_pin_attempts: number;
  pin_locked_until: string | null;
  pin_last_failed_at: string | null;
  cloud_version: number;
  staff_rev: number;
  staff_synced_rev: number;
}

export function isStaffRole(role: unknown): role is StaffRole {
  return role === 'cashier' || role === 'owner' || role === 'admin';
}

const STAFF_BY_ID = 'SELECT * FROM staff WHERE staff_id = ?';

export function findStaffRow(db: Db, staffId: string): StaffRow | undefined {
  return db.get<StaffRow>(STAFF_BY_ID, staffId);
}

export function getStaffRow(db: Db, staffId: string, tenantId: string): StaffRow {
  const row = findStaffRow(db, staffId);
  if (!row) throw new UnknownStaffError(`staff ${staffId} not found`);
  assertSameTenant(row.tenant_id, tenantId, `staff ${staffId}`);
  return row;
}
