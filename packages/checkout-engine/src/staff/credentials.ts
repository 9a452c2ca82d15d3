import type { EngineContext } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import type { Db } from '../store/db.ts';
import {
  AccountLockedError,
  InvalidMfaCodeError,
  MfaRequiredError,
  StaffInactiveError,
  WrongPinError,
} from './errors.ts';
import { matchTotpStep, verifyBackupCodeHash } from './one-time-codes.ts';
import { verifyPinHash } from './pins.ts';
import { staffEvent } from './staff-audit.ts';
import { assertStaffOutlet } from './staff-limits.ts';
import { getStaffRow, type StaffRow } from './staff-row.ts';

const MAX_PIN_ATTEMPTS = 5;
/** A failure adds to the streak when the one before is at most this old. */
const PIN_FAILURE_WINDOW_MS = 15 * 60 * 1000;
const PIN_LOCKOUT_MS = 5 * 60 * 1000;

export interface StaffCredentials {
  tenantId: string;
  deviceId: string;
  staffId: string;
  pin: string;
  /** An authenticator code or a backup code. */
  totpCode?: string | undefined;
}

export interface CredentialFailure {
  failedAttempts: number;
  /** Set when this failure locked the account. */
  lockedUntil: string | null;
}

const RECORD_FAILURE = `UPDATE staff
  SET failed_pin_attempts = ?, pin_locked_until = ?, pin_last_failed_at = ? WHERE staff_id = ?`;
export const CLEAR_FAILURES =
  'UPDATE staff SET failed_pin_attempts = 0, pin_locked_until = NULL WHERE staff_id = ?';
const LAST_STEP = 'SELECT last_step FROM mfa_totp_used WHERE staff_id = ?';
const SET_LAST_STEP = `INSERT INTO mfa_totp_used (staff_id, last_step) VALUES (?, ?)
  ON CONFLICT (staff_id) DO UPDATE SET last_step = excluded.last_step`;
const UNUSED_BACKUP_CODES = `SELECT code_id, code_hash, code_salt FROM mfa_backup_code
  WHERE staff_id = ? AND used_at IS NULL`;
const USE_BACKUP_CODE = 'UPDATE mfa_backup_code SET used_at = ? WHERE code_id = ?';

/**
 * The one place where a PIN and a second factor are checked: at sign-in and whenever a second person proves who
 * they are. What it writes (failures, lock, used codes) must outlive its refusal, so it is never called inside
 * a transaction that the refusal would roll back.
 */
export function verifyStaffCredentials(ctx: EngineContext, params: StaffCredentials): StaffRow {
  const { db } = ctx;
  const { staffId, tenantId, deviceId } = params;
  const row = getStaffRow(db, staffId, tenantId);
  if (!row.active) throw new StaffInactiveError(`staff ${staffId} is not active`);
  assertStaffOutlet(row, getDevice(ctx.db, deviceId, tenantId).outletId);

  const now = Date.now();
  assertNotLocked(row, now);
  if (!verifyPinHash(params.pin, row.pin_hash, row.pin_salt)) {
    throw wrongPin(recordCredentialFailure(db, row, staffId, now));
  }
  if (row.totp_secret !== null) takeSecondFactor(ctx, params, row, row.totp_secret, now);
  db.run(CLEAR_FAILURES, staffId);
  return row;
}

/**
 * Attempts during a lock neither count nor make it longer. A lock that has longer to go than any lasts was set while
 * the till's clock was wrong: it would shut the shop's only owner out for months.
 */
export function assertNotLocked({ pin_locked_until: lockedUntil }: StaffRow, now: number): void {
  if (lockedUntil === null) return;
  const remaining = Date.parse(lockedUntil) - now;
  if (remaining > 0 && remaining <= PIN_LOCKOUT_MS) throw new AccountLockedError(lockedUntil);
}

export function wrongPin(failure: CredentialFailure): AccountLockedError | WrongPinError {
  return failure.lockedUntil === null
    ? new WrongPinError(MAX_PIN_ATTEMPTS - failure.failedAttempts)
    : new AccountLockedError(failure.lockedUntil);
}

/**
 * Counts one failure. The streak outlives a lock: the next failure within the window locks again at once.
 * Names only this till's own columns, so that no sign-in becomes a change of the account for the cloud.
 */
export function recordCredentialFailure(
  db: Db,
  row: StaffRow,
  staffId: string,
  now: number,
): CredentialFailure {
  const last = row.pin_last_failed_at;
  const continues = last !== null && now - Date.parse(last) <= PIN_FAILURE_WINDOW_MS;
  const failedAttempts = (continues ? row.failed_pin_attempts : 0) + 1;
  const lockedUntil =
    failedAttempts >= MAX_PIN_ATTEMPTS ? new Date(now + PIN_LOCKOUT_MS).toISOString() : null;
  db.run(RECORD_FAILURE, failedAttempts, lockedUntil, new Date(now).toISOString(), staffId);
  return { failedAttempts, lockedUntil };
}

/** Each code works once. A wrong one counts like a wrong PIN. */
function takeSecondFactor(
  ctx: EngineContext,
  params: StaffCredentials,
  row: StaffRow,
  secret: string,
  now: number,
): void {
  const { staffId, totpCode } = params;
  if (!totpCode) throw mfaRequired(staffId);
  if (takeFreshStep(ctx.db, staffId, matchTotpStep(secret, totpCode, now))) return;

  const codeId = tryConsumeBackupCode(ctx.db, staffId, totpCode);
  if (codeId !== null) {
    ctx.audit(staffEvent(params, staffId, 'mfa.backup_code_used', staffId, { codeId }));
    return;
  }
  const failure = recordCredentialFailure(ctx.db, row, staffId, now);
  ctx.audit(staffEvent(params, staffId, 'mfa.invalid_code', staffId));
  if (failure.lockedUntil !== null) throw new AccountLockedError(failure.lockedUntil);
  throw new InvalidMfaCodeError(
    `incorrect TOTP code for staff ${staffId}`,
    MAX_PIN_ATTEMPTS - failure.failedAttempts,
  );
}

export function mfaRequired(staffId: string): MfaRequiredError {
  return new MfaRequiredError(`staff ${staffId} has MFA enrolled; a TOTP code is required`);
}

/**
 * A time step is accepted once, and none that is older than one accepted before: who noted a code cannot use it by
 * putting the till's clock back.
 */
function takeFreshStep(db: Db, staffId: string, step: number | null): boolean {
  if (step === null) return false;
  const used = db.get<{ last_step: number }>(LAST_STEP, staffId);
  if (used && step <= used.last_step) return false;
  db.run(SET_LAST_STEP, staffId, step);
  return true;
}

/** The id of the unused backup code that `candidate` is, now marked as used. */
function tryConsumeBackupCode(db: Db, staffId: string, candidate: string): string | null {
  const unused = db.all<{ code_id: string; code_hash: string; code_salt: string }>(
    UNUSED_BACKUP_CODES,
    staffId,
  );
  const match = unused.find((code) => verifyBackupCodeHash(candidate, code.code_hash, code.code_salt));
  if (!match) return null;
  db.run(USE_BACKUP_CODE, new Date().toISOString(), match.code_id);
  return match.code_id;
}
