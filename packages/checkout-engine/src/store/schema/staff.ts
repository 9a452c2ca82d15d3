import { storedTexts } from '@kavru/domain/json-values';
import { sortPermissions } from '@kavru/domain/staff/permissions';
import type { Connection } from '../db.ts';
import { table } from './table.ts';

/** What the cloud shares between tills. Lockouts and revisions are this till's own. */
const SHARED_COLUMNS = [
  'display_name',
  'role',
  'active',
  'pin_hash',
  'pin_salt',
  'totp_secret',
  'outlet_ids',
];

/** A statement that sets `staff_rev` itself, as a record from the cloud does, keeps its value. */
function raiseRevision(columns: readonly string[]): string {
  return `trg_staff_rev AFTER UPDATE OF ${columns.join(', ')} ON staff
    FOR EACH ROW WHEN NEW.staff_rev = OLD.staff_rev
    BEGIN UPDATE staff SET staff_rev = OLD.staff_rev + 1 WHERE staff_id = NEW.staff_id; END`;
}

/** Actions that every cashier could do before they became permissions: roles made earlier keep them. */
const ONCE_FREE = [
  'loyalty.redeem',
  'stock.receive',
  'stock.adjust',
  'serial.adjust',
  'customer.group_pricing',
];

function keepRightsThatWereFree(db: Connection): void {
  const roles = db.all<{ role_id: string; permissions: string }>(
    'SELECT role_id, permissions FROM staff_role',
  );
  for (const role of roles) {
    const permissions = sortPermissions([...(storedTexts(role.permissions) ?? []), ...ONCE_FREE]);
    db.run(
      'UPDATE staff_role SET permissions = ? WHERE role_id = ?',
      JSON.stringify(permissions),
      role.role_id,
    );
  }
}

export const tables = [
  // Roles that the owner defined in the cloud; they are never edited here. A deleted role stays as a row.
  table(
    'staff_role',
    {
      73: [
        'role_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'name TEXT NOT NULL',
        "permissions TEXT NOT NULL DEFAULT '[]'",
        "status TEXT NOT NULL CHECK (status IN ('active', 'deleted'))",
        'version INTEGER NOT NULL',
        'received_at TEXT NOT NULL',
      ],
    },
    {
      indexes: { 73: ['idx_staff_role_tenant ON staff_role (tenant_id)'] },
      dataSteps: { 74: keepRightsThatWereFree },
    },
  ),
  // Accounts are deactivated, never deleted. `staff_rev` above `staff_synced_rev` is a change to be proposed
  // to the cloud.
  table(
    'staff',
    {
      17: [
        'staff_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'display_name TEXT NOT NULL',
        'pin_hash TEXT NOT NULL',
        'pin_salt TEXT NOT NULL',
        "role TEXT NOT NULL CHECK (role IN ('cashier', 'owner', 'admin'))",
        'active INTEGER NOT NULL DEFAULT 1',
        'failed_pin_attempts INTEGER NOT NULL DEFAULT 0',
        'pin_locked_until TEXT',
        'totp_secret TEXT',
      ],
      33: [
        'outlet_ids TEXT',
        'cloud_version INTEGER NOT NULL DEFAULT 0',
        'staff_rev INTEGER NOT NULL DEFAULT 1',
        'staff_synced_rev INTEGER NOT NULL DEFAULT 0',
      ],
      73: ['role_id TEXT'],
      78: ['pin_last_failed_at TEXT'],
    },
    {
      triggers: { 33: [raiseRevision(SHARED_COLUMNS)], 73: [raiseRevision([...SHARED_COLUMNS, 'role_id'])] },
    },
  ),
  // Sign-ins on this till. They never leave it: staff trade without the cloud on the strength of such a row.
  table(
    'staff_session',
    {
      17: [
        'session_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'staff_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'created_at TEXT NOT NULL',
        'expires_at TEXT NOT NULL',
        'revoked_at TEXT',
        'mfa_pending INTEGER NOT NULL DEFAULT 0',
      ],
    },
    { indexes: { 17: ['idx_staff_session_staff ON staff_session (staff_id)'] } },
  ),
  // Recovery codes of an account with a second factor, each good for one sign-in.
  table(
    'mfa_backup_code',
    {
      17: [
        'code_id TEXT PRIMARY KEY',
        'staff_id TEXT NOT NULL',
        'code_hash TEXT NOT NULL',
        'code_salt TEXT NOT NULL',
        'used_at TEXT',
        'created_at TEXT NOT NULL',
      ],
    },
    { indexes: { 17: ['idx_mfa_backup_code_staff ON mfa_backup_code (staff_id)'] } },
  ),
  // The last authenticator step accepted from an account, so that no code is accepted twice.
  table('mfa_totp_used', {
    18: ['staff_id TEXT PRIMARY KEY', 'last_step INTEGER NOT NULL'],
  }),
];
