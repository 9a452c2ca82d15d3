import { storedTexts } from '@kavru/domain/json-values';
import {
  effectivePermissions,
  type PermissionKey,
  permissionDef,
  privilegedPermissions,
} from '@kavru/domain/staff/permissions';
import { PermissionDeniedError } from '../errors.ts';
import type { Db } from '../store/db.ts';
import { findStaffRow, type StaffRow } from './staff-row.ts';

/** A custom role of the tenant, defined on the cloud and received with the staff directory. */
export interface TillRole {
  roleId: string;
  name: string;
  permissions: string[];
  status: 'active' | 'deleted';
  version: number;
}

export interface TillRoleRow {
  role_id: string;
  tenant_id: string;
  name: string;
  permissions: string;
  status: string;
  version: number;
}

/** What decides over an account's permissions. */
export type RoleHolder = Pick<StaffRow, 'tenant_id' | 'role' | 'role_id'>;

const ROLE_BY_ID = 'SELECT * FROM staff_role WHERE role_id = ?';
const ROLES_OF_TENANT = `SELECT * FROM staff_role WHERE tenant_id = ?
  ORDER BY status <> 'active', name COLLATE NOCASE, role_id`;

export function rowToRole(row: TillRoleRow): TillRole {
  return {
    roleId: row.role_id,
    name: row.name,
    permissions: storedTexts(row.permissions) ?? [],
    status: row.status === 'active' ? 'active' : 'deleted',
    version: row.version,
  };
}

/** The stored role of that id, whatever its tenant. */
export function findRoleRow(db: Db, roleId: string): TillRoleRow | undefined {
  return db.get<TillRoleRow>(ROLE_BY_ID, roleId);
}

export function getTillRole(db: Db, tenantId: string, roleId: string | null | undefined): TillRole | null {
  const row = roleId ? findRoleRow(db, roleId) : undefined;
  return row?.tenant_id === tenantId ? rowToRole(row) : null;
}

/** Deleted roles are listed too, after the active ones. */
export function listTillRoles(db: Db, tenantId: string): TillRole[] {
  return db.all<TillRoleRow>(ROLES_OF_TENANT, tenantId).map(rowToRole);
}

/** The keys that the account's role gives it now; an active custom role replaces the cashier's baseline. */
export function permissionsOfRow(db: Db, row: RoleHolder): Set<PermissionKey> {
  const customRole = row.role === 'cashier' ? getTillRole(db, row.tenant_id, row.role_id) : null;
  return effectivePermissions(row.role, customRole);
}

/** The keys that the account holds now: none for an unknown or inactive account. */
export function staffPermissions(db: Db, staffId: string): Set<PermissionKey> {
  const row = findStaffRow(db, staffId);
  return row?.active ? permissionsOfRow(db, row) : new Set();
}

export function hasPermission(db: Db, staffId: string, permission: string): boolean {
  const held: ReadonlySet<string> = staffPermissions(db, staffId);
  return held.has(permission);
}

/**
 * The one gate of every permission check. Roles are read afresh each time, so a change counts from the next
 * operation on. `action` completes the sentence "is not permitted to …".
 */
export function requirePermission(db: Db, staffId: string, permission: string, action: string): void {
  if (!permissionDef(permission)) throw new Error(`unknown permission ${permission}`);
  if (hasPermission(db, staffId, permission)) return;
  throw new PermissionDeniedError(
    `role '${roleLabelOf(db, staffId)}' is not permitted to ${action} (requires permission ${permission})`,
  );
}

/** How a refusal names the account's role. */
export function roleLabel(row: RoleHolder): string {
  return row.role_id ? 'custom' : row.role;
}

export function roleLabelOf(db: Db, staffId: string): string {
  const row = findStaffRow(db, staffId);
  return row ? roleLabel(row) : 'unknown';
}

/** A privileged account holds more than every cashier does, and so must use a second factor. */
export function isPrivilegedRow(db: Db, row: RoleHolder): boolean {
  return row.role !== 'cashier' || privilegedPermissions(permissionsOfRow(db, row)).length > 0;
}

export function isSubset(inner: Iterable<string>, outer: ReadonlySet<string>): boolean {
  return [...inner].every((key) => outer.has(key));
}
