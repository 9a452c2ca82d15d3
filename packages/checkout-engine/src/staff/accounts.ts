import { newId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest, StaffRole } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { withTransaction } from '../store/transaction.ts';
import { getTillRole } from './permissions.ts';
import { assertPinFormat, hashPin } from './pins.ts';
import { staffEvent } from './staff-audit.ts';
import {
  assertOutletsWithinActor,
  assertWithinActor,
  checkRoleAssignment,
  parseOutletIds,
  secretsWithheld,
} from './staff-limits.ts';
import type { StaffRow } from './staff-row.ts';

export interface NewStaff {
  staffId: string;
  tenantId: string;
  displayName: string;
  pinHash: string;
  pinSalt: string;
  role: StaffRole;
}

export interface NewStaffWithPin {
  staffId: string;
  tenantId: string;
  displayName: string;
  role: StaffRole;
  pin: string;
}

export interface AddStaff extends StaffRequest {
  displayName: string;
  role: StaffRole;
  pin: string;
  /** A custom role, for a cashier only. */
  roleId?: string | null | undefined;
}

/** An account as the screens see it: never with PIN material or secrets. */
export interface StaffListEntry {
  staffId: string;
  displayName: string;
  role: StaffRole;
  active: boolean;
  mfaEnrolled: boolean;
  /** Null for every outlet. */
  outletIds: string[] | null;
  /** Only when the account is managed at another outlet or from the back office. */
  secretsWithheld?: true;
  /** Only for a cashier with a custom role. */
  roleId?: string;
  /** With `roleId`: null when this till does not hold the role. */
  roleName?: string | null;
  roleDeleted?: true;
}

const STAFF_OF_TENANT = `SELECT s.staff_id, s.display_name, s.pin_hash, s.role, s.role_id, s.active,
    s.totp_secret, s.outlet_ids, r.name AS role_name, r.status AS role_status
  FROM staff s LEFT JOIN staff_role r ON r.role_id = s.role_id AND r.tenant_id = s.tenant_id
  WHERE s.tenant_id = ? ORDER BY s.display_name, s.staff_id`;

/** Creates an active account. Checks nobody: setting up a shop uses it before anyone can sign in. */
export function registerStaff(
  db: Db,
  staff: NewStaff,
  limits: { roleId: string | null; outletIds: string | null } = { roleId: null, outletIds: null },
): void {
  insertRecord(db, 'staff', {
    staffId: staff.staffId,
    tenantId: staff.tenantId,
    displayName: staff.displayName,
    pinHash: staff.pinHash,
    pinSalt: staff.pinSalt,
    role: staff.role,
    roleId: limits.roleId,
    outletIds: limits.outletIds,
    active: 1,
  });
}

/** The first owner's way in, when a shop is set up. No surface that staff reach calls it. */
export function createStaffWithPin(db: Db, params: NewStaffWithPin): void {
  const { pin, ...staff } = params;
  registerStaff(db, { ...staff, ...hashPin(pin) });
}

/** A manager adds a person to the team. The new account works where the manager works. */
export function addStaff(ctx: EngineContext, params: AddStaff): { staffId: string } {
  const { db } = ctx;
  const { tenantId, displayName, role } = params;
  const { staffId: actorStaffId } = permittedAuthor(ctx, params, 'staff.manage', 'add a staff member');
  if (role === 'owner') ctx.requirePermission(actorStaffId, 'staff.owner', 'create an owner account');
  const roleId = checkRoleAssignment(ctx, { tenantId, actorStaffId, role, roleId: params.roleId });
  const newcomer = { tenant_id: tenantId, role, role_id: roleId };
  assertWithinActor(ctx, actorStaffId, newcomer, 'give this role');
  assertPinFormat(params.pin);

  const outlets = assertOutletsWithinActor(ctx, actorStaffId);
  const staff: NewStaff = { staffId: newId(), tenantId, displayName, role, ...hashPin(params.pin) };
  const custom = roleId === null ? {} : { roleId, roleName: getTillRole(db, tenantId, roleId)?.name ?? null };
  return withTransaction(db, () => {
    registerStaff(db, staff, { roleId, outletIds: outlets && JSON.stringify(outlets) });
    ctx.audit(
      staffEvent(params, actorStaffId, 'staff.added', staff.staffId, { displayName, role, ...custom }),
    );
    return { staffId: staff.staffId };
  });
}

type ListedRow = Pick<
  StaffRow,
  'staff_id' | 'display_name' | 'pin_hash' | 'role' | 'role_id' | 'active' | 'totp_secret' | 'outlet_ids'
> & { role_name: string | null; role_status: string | null };

/** Every account of the tenant, inactive ones too, by name. */
export function listStaff(db: Db, tenantId: string): StaffListEntry[] {
  return db.all<ListedRow>(STAFF_OF_TENANT, tenantId).map(toListEntry);
}

function toListEntry(row: ListedRow): StaffListEntry {
  const entry: StaffListEntry = {
    staffId: row.staff_id,
    displayName: row.display_name,
    role: row.role,
    active: row.active === 1,
    mfaEnrolled: row.totp_secret !== null,
    outletIds: parseOutletIds(row.outlet_ids),
  };
  if (secretsWithheld(row)) entry.secretsWithheld = true;
  if (row.role === 'cashier' && row.role_id) {
    entry.roleId = row.role_id;
    entry.roleName = row.role_name;
    if (row.role_status !== 'active') entry.roleDeleted = true;
  }
  return entry;
}
