import type { EngineContext, StaffRequest, StaffRole } from '../context-types.ts';
import { localOutletId } from '../lookups.ts';
import { getTillRole } from '../staff/permissions.ts';
import { revokeSessionsOfStaff } from '../staff/sessions.ts';
import { staffEvent } from '../staff/staff-audit.ts';
import {
  assertOutletsWithinActor,
  assertSecretsHere,
  assertWithinActor,
  checkRoleAssignment,
  LastActiveOwnerError,
  parseOutletIds,
  SelfStaffChangeError,
  worksAt,
} from '../staff/staff-limits.ts';
import { findStaffRow, isStaffRole, type StaffRow } from '../staff/staff-row.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';

/** What is absent stays as it is. */
export interface UpdateStaff extends StaffRequest {
  staffId: string;
  role?: string | undefined;
  active?: boolean | undefined;
  displayName?: string | undefined;
  /** Null for every outlet. */
  outletIds?: readonly string[] | null | undefined;
  /** A custom role; null returns to the built-in role. */
  roleId?: string | null | undefined;
}

interface AccountState {
  role: StaffRole;
  roleId: string | null;
  active: boolean;
  /** JSON list or null, as stored. */
  outletIds: string | null;
  displayName: string;
}

const MAX_OUTLET_ID_LENGTH = 64;

const UPDATE_STAFF = `UPDATE staff SET role = @role, role_id = @roleId, active = @active,
  outlet_ids = @outletIds, display_name = @displayName WHERE staff_id = @staffId`;
const COUNT_ACTIVE_OWNERS = `SELECT count(*) AS owners FROM staff
  WHERE tenant_id = ? AND role = 'owner' AND active = 1`;

/** A manager changes an account. The change waits as a proposal until the cloud has confirmed it. */
export function updateStaff(ctx: EngineContext, p: UpdateStaff): void {
  const { db } = ctx;
  const actor = ctx.auth(p.sessionId, p.tenantId, p.deviceId);
  ctx.requirePermission(actor.staffId, 'staff.manage', 'change a staff account');
  withTransaction(db, () => {
    const row = findStaffRow(db, p.staffId);
    if (row?.tenant_id !== p.tenantId) throw new RangeError(`staff ${p.staffId} not found`);
    assertSecretsHere(row);
    const next = checkedChange(ctx, p, actor, row);
    db.run(UPDATE_STAFF, { ...next, active: next.active ? 1 : 0, staffId: row.staff_id });
    if (!next.active || changesAuthority(row, next)) {
      revokeSessionsOfStaff(db, row.staff_id, new Date().toISOString());
    }
    ctx.audit(staffEvent(p, actor.staffId, 'staff.updated', row.staff_id, changeDetail(db, row, next)));
  });
}

/** The account as it will be, once every limit on the change has been checked. */
function checkedChange(
  ctx: EngineContext,
  p: UpdateStaff,
  actor: { staffId: string; role: StaffRole },
  row: StaffRow,
): AccountState {
  const role = p.role ?? row.role;
  const active = p.active ?? row.active === 1;
  if (!isStaffRole(role)) throw new RangeError('invalid role');
  if ((role === 'owner') !== (row.role === 'owner') && actor.role !== 'owner') {
    ctx.requirePermission(actor.staffId, 'staff.owner', 'grant or remove the owner role');
  }
  const roleId = nextRoleId(ctx, p, actor.staffId, row, role);
  const losesActivity = row.active === 1 && !active;
  if (actor.staffId === row.staff_id && (role !== row.role || roleId !== row.role_id || losesActivity)) {
    throw new SelfStaffChangeError('you cannot change your own role or deactivate yourself');
  }
  assertWithinActor(ctx, actor.staffId, row, 'change this account');
  const next = { tenant_id: row.tenant_id, role, role_id: roleId };
  assertWithinActor(ctx, actor.staffId, next, 'give this role');
  if (row.role === 'owner' && row.active === 1 && (role !== 'owner' || !active)) {
    assertNotLastOwner(ctx.db, row.tenant_id);
  }
  const outletIds = p.outletIds === undefined ? row.outlet_ids : storedOutlets(p.outletIds);
  assertOutletsWithinActor(ctx, actor.staffId, { current: row.outlet_ids, next: outletIds });
  if (row.role === 'owner' && row.active === 1 && losesThisTill(ctx.db, row, outletIds)) {
    assertNotLastOwner(ctx.db, row.tenant_id);
  }
  return { role, roleId, active, outletIds, displayName: p.displayName?.trim() || row.display_name };
}

/** A cashier keeps a custom role that is not spoken of, even one that no longer applies. */
function nextRoleId(
  ctx: EngineContext,
  p: UpdateStaff,
  actorStaffId: string,
  row: StaffRow,
  role: StaffRole,
): string | null {
  const kept = p.roleId === undefined || p.roleId?.toLowerCase() === row.role_id?.toLowerCase();
  if (role === 'cashier' && kept) return row.role_id;
  return checkRoleAssignment(ctx, { tenantId: row.tenant_id, actorStaffId, role, roleId: p.roleId });
}

function assertNotLastOwner(db: Db, tenantId: string): void {
  const owners = db.get<{ owners: number }>(COUNT_ACTIVE_OWNERS, tenantId)?.owners ?? 0;
  if (owners <= 1) throw new LastActiveOwnerError('the last active owner must stay an active owner');
}

/** An only owner who may not sign in here any more could not take that back, and nobody else may. */
function losesThisTill(db: Db, row: StaffRow, outletIds: string | null): boolean {
  const here = localOutletId(db, row.tenant_id);
  return here !== null && worksAt(row.outlet_ids, here) && !worksAt(outletIds, here);
}

function storedOutlets(outletIds: unknown): string | null {
  if (outletIds === null) return null;
  const valid =
    Array.isArray(outletIds) &&
    outletIds.length > 0 &&
    outletIds.every((id) => typeof id === 'string' && id.length >= 1 && id.length <= MAX_OUTLET_ID_LENGTH);
  if (!valid) {
    throw new RangeError('outletIds must be null (every outlet) or a non-empty list of outlet ids');
  }
  return JSON.stringify([...new Set(outletIds)]);
}

/** Stored lists in one form: texts that differ only in their spacing are the same outlets. */
export function outletsText(stored: string | null): string | null {
  const outlets = parseOutletIds(stored);
  return outlets && JSON.stringify(outlets);
}

function changesAuthority(row: StaffRow, next: AccountState): boolean {
  return (
    next.role !== row.role ||
    next.roleId !== row.role_id ||
    outletsText(next.outletIds) !== outletsText(row.outlet_ids)
  );
}

function changeDetail(db: Db, row: StaffRow, next: AccountState): Record<string, unknown> {
  const detail = {
    role: next.role,
    active: next.active,
    outletIds: parseOutletIds(next.outletIds),
    previousRole: row.role,
    previousActive: row.active === 1,
  };
  if (next.roleId === null && row.role_id === null) return detail;
  const nameOf = (roleId: string | null) => getTillRole(db, row.tenant_id, roleId)?.name ?? null;
  return {
    ...detail,
    roleId: next.roleId,
    roleName: nameOf(next.roleId),
    previousRoleId: row.role_id,
    previousRoleName: nameOf(row.role_id),
  };
}
