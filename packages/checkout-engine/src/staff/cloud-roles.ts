import { isUuid } from '@kavru/domain/ids-and-hashes';
import { isRecord, isWholeNumber } from '@kavru/domain/json-values';
import {
  ALL,
  assignablePermission,
  isBaselinePermission,
  ROLE_NAME_MAX,
  sortPermissions,
} from '@kavru/domain/staff/permissions';
import type { Db } from '../store/db.ts';
import { findRoleRow, isSubset, rowToRole, type TillRole } from './permissions.ts';

/** A custom role as the cloud sends it. */
interface CloudRole {
  roleId: string;
  version: number;
  status: 'active' | 'deleted';
  name: string;
  /** May hold keys of a newer catalogue, which this till drops. */
  permissions: string[];
}

export interface RoleChange {
  roleId: string;
  name: string;
  status: 'active' | 'deleted';
  permissions: string[];
  /** Null for a role that was not held before. */
  previous: Pick<TillRole, 'name' | 'status' | 'permissions'> | null;
}

const MAX_KEYS = 4 * ALL.length;
const MAX_KEY_LENGTH = 64;

const INSERT_ROLE = `INSERT INTO staff_role
  (role_id, tenant_id, name, permissions, status, version, received_at)
  VALUES (@roleId, @tenantId, @name, @permissions, @status, @version, @now)`;
const UPDATE_ROLE = `UPDATE staff_role SET name = @name, permissions = @permissions, status = @status,
  version = @version, received_at = @now WHERE role_id = @roleId`;

export function isCloudRole(r: unknown): r is CloudRole {
  if (!isRecord(r)) return false;
  const { roleId, version, status, permissions } = r;
  const name = typeof r.name === 'string' ? r.name.trim() : '';
  return (
    isUuid(roleId) &&
    isWholeNumber(version, 1, Number.MAX_SAFE_INTEGER) &&
    (status === 'active' || status === 'deleted') &&
    name !== '' &&
    name.length <= ROLE_NAME_MAX &&
    Array.isArray(permissions) &&
    permissions.length <= MAX_KEYS &&
    permissions.every((key) => typeof key === 'string' && key.length <= MAX_KEY_LENGTH)
  );
}

/**
 * Stores the roles received, inside the caller's transaction. A role only moves to higher versions; malformed
 * and foreign ones are passed over.
 */
export function applyCloudRoles(
  db: Db,
  tenantId: string,
  roles: readonly unknown[],
  now: string,
): RoleChange[] {
  const changes: RoleChange[] = [];
  for (const role of roles.filter(isCloudRole)) {
    const roleId = role.roleId.toLowerCase();
    const stored = findRoleRow(db, roleId);
    if (stored && (stored.tenant_id !== tenantId || stored.version >= role.version)) continue;

    const name = role.name.trim();
    const permissions = sortPermissions(role.permissions.filter(assignablePermission));
    const { status, version } = role;
    const columns = { roleId, name, permissions: JSON.stringify(permissions), status, version, now };
    if (stored) db.run(UPDATE_ROLE, columns);
    else db.run(INSERT_ROLE, { ...columns, tenantId });
    changes.push({
      roleId,
      name,
      status,
      permissions,
      previous: stored ? previousOf(rowToRole(stored)) : null,
    });
  }
  return changes;
}

function previousOf(role: TillRole): RoleChange['previous'] {
  return { name: role.name, status: role.status, permissions: role.permissions };
}

/**
 * Whether the holders' sessions must end: they may have signed in without the second factor that the role now
 * demands. The holders of a role not held before were plain cashiers until now.
 */
export function changesGrants(change: RoleChange): boolean {
  const { previous, status, permissions } = change;
  if (!previous) return status === 'active' && !permissions.every(isBaselinePermission);
  return status !== previous.status || !sameKeys(permissions, previous.permissions);
}

/** The same keys, whatever their order and repetition. */
function sameKeys(a: readonly string[], b: readonly string[]): boolean {
  return isSubset(a, new Set(b)) && isSubset(b, new Set(a));
}
