import { isUuid } from '@kavru/domain/ids-and-hashes';
import { storedTexts } from '@kavru/domain/json-values';
import type { EngineContext } from '../context-types.ts';
import { getTillRole, isSubset, permissionsOfRow, type RoleHolder, staffPermissions } from './permissions.ts';
import { findStaffRow, type StaffRow } from './staff-row.ts';

/** The account may not work on a till of this outlet. */
export class StaffOutletNotAllowedError extends Error {}
/** The account's PIN and second factor are kept only at another outlet. */
export class StaffSecretsElsewhereError extends Error {}
/** Who acts through a custom role reaches only for what that role holds. */
export class StaffRoleBeyondYoursError extends Error {}
/** Who is bound to some outlets manages only accounts of those outlets. */
export class StaffOutletBeyondYoursError extends Error {}
export class UnknownTillRoleError extends RangeError {}
export class CustomRoleNeedsCashierError extends RangeError {}
/** Not through the routes for other people's accounts, and never one's own role. */
export class SelfStaffChangeError extends RangeError {}
export class LastActiveOwnerError extends RangeError {}

/** The outlets where an account may work; null, also for an unreadable text, means every outlet. */
export function parseOutletIds(raw: string | null | undefined): string[] | null {
  return raw ? storedTexts(raw) : null;
}

/** Whether an account with this stored list of outlets may work at the outlet. */
export function worksAt(outletIds: string | null, outletId: string): boolean {
  return parseOutletIds(outletIds)?.includes(outletId) ?? true;
}

export function assertStaffOutlet(row: StaffRow, outletId: string): void {
  if (worksAt(row.outlet_ids, outletId)) return;
  throw new StaffOutletNotAllowedError(
    `staff ${row.staff_id} may not log in on a till of outlet ${outletId}`,
  );
}

export function secretsWithheld(row: Pick<StaffRow, 'pin_hash'>): boolean {
  return row.pin_hash === '';
}

export function assertSecretsHere(row: StaffRow): void {
  if (!secretsWithheld(row)) return;
  throw new StaffSecretsElsewhereError(
    `staff ${row.staff_id} belongs to another outlet: manage it on a till of that outlet or from the dashboard`,
  );
}

export interface RoleAssignment {
  tenantId: string;
  actorStaffId: string;
  role: string;
  roleId?: string | null | undefined;
}

/** The custom role to store for an account, or null for its built-in role alone. */
export function checkRoleAssignment(ctx: EngineContext, p: RoleAssignment): string | null {
  if (!p.roleId) return null;
  if (!isUuid(p.roleId)) throw new UnknownTillRoleError('roleId must be a role id');
  if (p.role !== 'cashier') {
    throw new CustomRoleNeedsCashierError(
      'a custom role is given to a cashier-level account only (owner and Gérant keep their permissions)',
    );
  }
  const role = getTillRole(ctx.db, p.tenantId, p.roleId.toLowerCase());
  if (role?.status !== 'active') {
    throw new UnknownTillRoleError(`role ${p.roleId} is not an active role of this till`);
  }
  const actor = findStaffRow(ctx.db, p.actorStaffId);
  if (actor?.role === 'cashier' && !isSubset(role.permissions, staffPermissions(ctx.db, p.actorStaffId))) {
    throw new StaffRoleBeyondYoursError(
      'a custom role may not hand out a role with permissions it does not hold',
    );
  }
  return role.roleId;
}

/** Binds who acts through a custom role; owners and admins pass. `action` follows "may not". */
export function assertWithinActor(
  ctx: EngineContext,
  actorStaffId: string,
  target: RoleHolder,
  action: string,
): void {
  if (findStaffRow(ctx.db, actorStaffId)?.role !== 'cashier') return;
  const own = staffPermissions(ctx.db, actorStaffId);
  if (target.role === 'cashier' && isSubset(permissionsOfRow(ctx.db, target), own)) return;
  throw new StaffRoleBeyondYoursError(
    `a custom role may not ${action}: the account holds permissions this role does not`,
  );
}

/**
 * The actor's own outlets, or null for every outlet. With a change, refuses an actor bound to some outlets when
 * the account reaches beyond them, before or after the change. Both lists are texts as they are stored.
 */
export function assertOutletsWithinActor(
  ctx: EngineContext,
  actorStaffId: string,
  change?: { current: string | null; next: string | null },
): string[] | null {
  const own = parseOutletIds(findStaffRow(ctx.db, actorStaffId)?.outlet_ids);
  if (own === null || !change) return own;
  const ownSet = new Set(own);
  for (const stored of [change.current, change.next]) {
    const outlets = parseOutletIds(stored);
    if (outlets === null || !isSubset(outlets, ownSet)) {
      throw new StaffOutletBeyondYoursError(
        'an outlet-scoped account may only give outlets it holds itself, to accounts within its outlets',
      );
    }
  }
  return own;
}
