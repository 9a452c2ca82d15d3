import { newId } from '@kavru/domain/ids-and-hashes';
import { type PermissionKey, sortPermissions } from '@kavru/domain/staff/permissions';
import type { Actor, EngineContext, StaffRole } from '../context-types.ts';
import { TenantIsolationError } from '../errors.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { type StaffCredentials, verifyStaffCredentials } from './credentials.ts';
import { MfaEnrollmentRequiredError, SessionInvalidError, UnknownStaffError } from './errors.ts';
import { getTillRole, isPrivilegedRow, permissionsOfRow } from './permissions.ts';
import { findStaffRow } from './staff-row.ts';

const SESSION_TTL_MS = 12 * 60 * 60 * 1000;

/** A sign-in on this till. Sessions are never synchronised: staff sign in and sell without the cloud. */
export interface StaffSession {
  sessionId: string;
  tenantId: string;
  staffId: string;
  deviceId: string;
  createdAt: string;
  expiresAt: string;
  revokedAt: string | null;
  /** The account must enrol its second factor before anything else. */
  mfaPending: boolean;
}

/** What the till's screens learn about a session. */
export interface SessionDescription {
  staffId: string;
  displayName: string;
  role: StaffRole;
  mfaPending: boolean;
  mfaEnrolled: boolean;
  expiresAt: string;
  permissions: PermissionKey[];
  /** Only for a cashier with a custom role. */
  roleId?: string;
  /** With `roleId`: null when the role does not apply any more. */
  roleName?: string | null;
}

export interface SessionRow {
  session_id: string;
  tenant_id: string;
  staff_id: string;
  device_id: string;
  expires_at: string;
  revoked_at: string | null;
  mfa_pending: number;
}

const SESSION_BY_ID = 'SELECT * FROM staff_session WHERE session_id = ?';
const REVOKE_SESSION = 'UPDATE staff_session SET revoked_at = ? WHERE session_id = ?';
const REVOKE_SESSIONS_OF_STAFF = `UPDATE staff_session SET revoked_at = ?
  WHERE staff_id = ? AND revoked_at IS NULL AND session_id <> ?`;
const REVOKE_SESSIONS_OF_ROLE = `UPDATE staff_session SET revoked_at = ?
  WHERE revoked_at IS NULL AND staff_id IN (SELECT staff_id FROM staff WHERE tenant_id = ? AND role_id = ?)`;

/** Signs a staff member in. The credential check's refusals pass through unchanged. */
export function startSession(ctx: EngineContext, params: StaffCredentials): StaffSession {
  const staff = verifyStaffCredentials(ctx, params);
  const now = Date.now();
  const session: StaffSession = {
    sessionId: newId(),
    tenantId: params.tenantId,
    staffId: params.staffId,
    deviceId: params.deviceId,
    createdAt: new Date(now).toISOString(),
    expiresAt: new Date(now + SESSION_TTL_MS).toISOString(),
    revokedAt: null,
    mfaPending: staff.totp_secret === null && isPrivilegedRow(ctx.db, staff),
  };
  insertRecord(ctx.db, 'staff_session', { ...session, mfaPending: session.mfaPending ? 1 : 0 });
  return session;
}

/** An unknown id changes nothing. */
export function endSession(db: Db, sessionId: string): void {
  db.run(REVOKE_SESSION, new Date().toISOString(), sessionId);
}

export function findSessionRow(db: Db, sessionId: string): SessionRow | undefined {
  return db.get<SessionRow>(SESSION_BY_ID, sessionId);
}

/**
 * Who acts through this session, with the role as it stands now. Every operation of a staff member starts here.
 * Only the enrolment of a second factor accepts a session that still waits for it.
 */
export function resolveSessionWithRole(
  db: Db,
  sessionId: string,
  tenantId: string,
  deviceId: string,
  opts: { allowMfaPending?: boolean } = {},
): Actor {
  const session = findSessionRow(db, sessionId);
  if (!session) throw new SessionInvalidError(`no such session: ${sessionId}`);
  if (session.tenant_id !== tenantId || session.device_id !== deviceId) {
    throw new TenantIsolationError(`session ${sessionId} does not belong to this tenant/device`);
  }
  if (session.revoked_at !== null) {
    throw new SessionInvalidError(`session ${sessionId} was revoked (logged out)`);
  }
  if (session.expires_at <= new Date().toISOString()) {
    throw new SessionInvalidError(`session ${sessionId} expired at ${session.expires_at}`);
  }
  const staffId = session.staff_id;
  if (session.mfa_pending && !opts.allowMfaPending) {
    throw new MfaEnrollmentRequiredError(
      `staff ${staffId} must enroll MFA (mandatory for this role) before performing any other action`,
    );
  }
  const staff = findStaffRow(db, staffId);
  if (!staff) throw new UnknownStaffError(`staff ${staffId} not found`);
  return { staffId, role: staff.role };
}

/** Null when the session cannot be used; a session that waits for its second factor is described. */
export function describeSession(
  db: Db,
  sessionId: string,
  tenantId: string,
  deviceId: string,
): SessionDescription | null {
  const session = findSessionRow(db, sessionId);
  if (!session || session.tenant_id !== tenantId || session.device_id !== deviceId) return null;
  if (session.revoked_at !== null || session.expires_at <= new Date().toISOString()) return null;
  const staff = findStaffRow(db, session.staff_id);
  if (!staff?.active) return null;

  const description: SessionDescription = {
    staffId: staff.staff_id,
    displayName: staff.display_name,
    role: staff.role,
    mfaPending: session.mfa_pending === 1,
    mfaEnrolled: staff.totp_secret !== null,
    expiresAt: session.expires_at,
    permissions: sortPermissions(permissionsOfRow(db, staff)),
  };
  if (staff.role !== 'cashier' || !staff.role_id) return description;
  const customRole = getTillRole(db, staff.tenant_id, staff.role_id);
  return {
    ...description,
    roleId: staff.role_id,
    roleName: customRole?.status === 'active' ? customRole.name : null,
  };
}

/** Ends the account's open sessions, but for the one given. */
export function revokeSessionsOfStaff(db: Db, staffId: string, now: string, exceptSessionId = ''): void {
  db.run(REVOKE_SESSIONS_OF_STAFF, now, staffId, exceptSessionId);
}

/** Ends the open sessions of everybody who holds the custom role. */
export function revokeSessionsOfRole(db: Db, tenantId: string, roleId: string, now: string): void {
  db.run(REVOKE_SESSIONS_OF_ROLE, now, tenantId, roleId);
}
