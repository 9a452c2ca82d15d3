import { newId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { PermissionDeniedError } from '../errors.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { mfaRequired } from './credentials.ts';
import { MfaMandatoryError, NoMfaEnrolledError } from './errors.ts';
import { generateBackupCodes, generateTotpSecret, hashBackupCode, otpauthUrl } from './one-time-codes.ts';
import { isPrivilegedRow, roleLabel } from './permissions.ts';
import { findSessionRow, resolveSessionWithRole, revokeSessionsOfStaff } from './sessions.ts';
import { staffEvent } from './staff-audit.ts';
import { assertOutletsWithinActor, assertSecretsHere, assertWithinActor } from './staff-limits.ts';
import { getStaffRow } from './staff-row.ts';

interface OwnAccount extends StaffRequest {
  /** The session's own account. */
  staffId: string;
}

export interface EnrollMfa extends OwnAccount {
  storeName?: string | undefined;
}

export type DisableMfa = OwnAccount;

export interface ResetMfa extends StaffRequest {
  targetStaffId: string;
}

/** Shown once: nothing gives the secret or the codes again. */
export interface MfaEnrollment {
  secret: string;
  otpauthUrl: string;
  backupCodes: string[];
}

const SET_SECRET = 'UPDATE staff SET totp_secret = ? WHERE staff_id = ?';
const DELETE_BACKUP_CODES = 'DELETE FROM mfa_backup_code WHERE staff_id = ?';
const INSERT_BACKUP_CODE = `INSERT INTO mfa_backup_code
  (code_id, staff_id, code_hash, code_salt, used_at, created_at) VALUES (?, ?, ?, ?, NULL, ?)`;
const COUNT_BACKUP_CODES = `SELECT count(*) AS remaining FROM mfa_backup_code
  WHERE staff_id = ? AND used_at IS NULL`;
const SESSION_ENROLLED = 'UPDATE staff_session SET mfa_pending = 0 WHERE session_id = ?';

/**
 * Gives the account a new authenticator secret and new backup codes; earlier ones stop working at once. Also
 * open to a session that still waits for its second factor, but only while the account has none: such a session
 * never showed a code and must not replace the authenticator of someone who would have had to.
 */
export function enrollMfa(ctx: EngineContext, params: EnrollMfa): MfaEnrollment {
  const { db } = ctx;
  const { sessionId, tenantId, deviceId, staffId } = params;
  const actor = resolveSessionWithRole(db, sessionId, tenantId, deviceId, { allowMfaPending: true });
  if (actor.staffId !== staffId) {
    throw new PermissionDeniedError('a staff member can only enroll MFA for their own account');
  }
  const row = getStaffRow(db, staffId, tenantId);
  if (row.totp_secret !== null && findSessionRow(db, sessionId)?.mfa_pending) throw mfaRequired(staffId);

  // Complete before anything is stored: a secret that is in force but was never shown shuts its owner out.
  const secret = generateTotpSecret();
  const storeName = params.storeName?.trim();
  const label = storeName ? `${row.display_name} · ${storeName}` : row.display_name;
  const enrollment = { secret, otpauthUrl: otpauthUrl(secret, label), backupCodes: generateBackupCodes() };
  withTransaction(db, () => {
    db.run(SET_SECRET, secret, staffId);
    replaceBackupCodes(db, staffId, enrollment.backupCodes);
    db.run(SESSION_ENROLLED, sessionId);
    ctx.audit(staffEvent(params, staffId, 'mfa.enrolled', staffId));
  });
  return enrollment;
}

function replaceBackupCodes(db: Db, staffId: string, codes: readonly string[]): void {
  const now = new Date().toISOString();
  deleteBackupCodes(db, staffId);
  for (const code of codes) {
    const { hash, salt } = hashBackupCode(code);
    db.run(INSERT_BACKUP_CODE, newId(), staffId, hash, salt, now);
  }
}

export function deleteBackupCodes(db: Db, staffId: string): void {
  db.run(DELETE_BACKUP_CODES, staffId);
}

/** Only for an account that need not have a second factor. */
export function disableMfa(ctx: EngineContext, params: DisableMfa): void {
  const { db } = ctx;
  const { staffId } = ctx.auth(params.sessionId, params.tenantId, params.deviceId);
  if (staffId !== params.staffId) {
    throw new PermissionDeniedError('a staff member can only disable MFA for their own account');
  }
  const row = getStaffRow(db, staffId, params.tenantId);
  if (isPrivilegedRow(db, row)) {
    throw new MfaMandatoryError(`MFA is mandatory for role '${roleLabel(row)}', not optional`);
  }
  withTransaction(db, () => {
    removeSecondFactor(db, staffId);
    ctx.audit(staffEvent(params, staffId, 'mfa.disabled', staffId));
  });
}

/** For a colleague who lost the authenticator. A lone manager's way back is a backup code. */
export function resetMfaForRecovery(ctx: EngineContext, params: ResetMfa): void {
  const { db } = ctx;
  const { targetStaffId, tenantId } = params;
  const action = "reset another staff member's MFA";
  const { staffId: actorId } = permittedAuthor(ctx, params, 'staff.manage', action);
  if (targetStaffId === actorId) {
    throw new PermissionDeniedError(
      'MFA recovery requires a different owner/admin — it cannot be used on your own account',
    );
  }
  const target = getStaffRow(db, targetStaffId, tenantId);
  assertSecretsHere(target);
  assertWithinActor(ctx, actorId, target, "reset this account's MFA");
  assertOutletsWithinActor(ctx, actorId, { current: target.outlet_ids, next: target.outlet_ids });
  if (target.totp_secret === null) {
    throw new NoMfaEnrolledError(`staff ${targetStaffId} has no MFA enrolled to reset`);
  }
  withTransaction(db, () => {
    removeSecondFactor(db, targetStaffId);
    revokeSessionsOfStaff(db, targetStaffId, new Date().toISOString());
    ctx.audit(staffEvent(params, actorId, 'mfa.reset_by_admin', targetStaffId, { resetBy: actorId }));
  });
}

function removeSecondFactor(db: Db, staffId: string): void {
  db.run(SET_SECRET, null, staffId);
  deleteBackupCodes(db, staffId);
}

export function countRemainingBackupCodes(db: Db, staffId: string, tenantId: string): number {
  getStaffRow(db, staffId, tenantId);
  return db.get<{ remaining: number }>(COUNT_BACKUP_CODES, staffId)?.remaining ?? 0;
}
