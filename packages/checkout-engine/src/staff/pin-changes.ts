/*
 * Sets a new PIN along two paths: a manager does it for a colleague, or staff do it for themselves
 * by proving the current one. Both finish their checks and hash the new PIN first, then store it,
 * revoke sessions and write the audit event in one transaction, so none of the three stands
 * without the others. A refused proof is audited outside that transaction, just before the error
 * is thrown.
 */
import { classNameOf } from '@kavru/domain/error-text';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { assertNotLocked, recordCredentialFailure, verifyStaffCredentials, wrongPin } from './credentials.ts';
import { StepUpRequiredError } from './errors.ts';
import { isPrivilegedRow } from './permissions.ts';
import { assertPinFormat, hashPin, type PinHash, verifyPinHash } from './pins.ts';
import { revokeSessionsOfStaff } from './sessions.ts';
import { staffEvent } from './staff-audit.ts';
import {
  assertOutletsWithinActor,
  assertSecretsHere,
  assertWithinActor,
  SelfStaffChangeError,
} from './staff-limits.ts';
import { getStaffRow, type StaffRow } from './staff-row.ts';

export interface ResetStaffPin extends StaffRequest {
  /** Whose PIN is reset. */
  staffId: string;
  newPin: string;
  /** The acting manager's own, for the PIN of a privileged account. */
  actorPin?: string | undefined;
  /**
   * Passed on as it is; verifyStaffCredentials decides whether it is needed.
   */
  actorTotpCode?: string | undefined;
}

/**
 * Names no account: the PIN changed is that of the session's own.
 */
export interface ChangeOwnPin extends StaffRequest {
  currentPin?: string | undefined;
  newPin: string;
}

/**
 * Counter and lock are cleared in the same statement as the hash, so a new PIN never starts with
 * old failures against it.
 */
const SET_PIN = `UPDATE staff
  SET pin_hash = ?, pin_salt = ?, failed_pin_attempts = 0, pin_locked_until = NULL WHERE staff_id = ?`;

/** A manager gives a colleague a new PIN. The old one opens nothing any more, and a running lock ends. */
export function resetStaffPin(ctx: EngineContext, params: ResetStaffPin): void {
  const { db } = ctx;
  const { staffId: actorId } = permittedAuthor(ctx, params, 'staff.manage', "reset a staff member's PIN");
  if (params.staffId === actorId) {
    throw new SelfStaffChangeError('use « change my PIN » (current PIN required) for your own account');
  }
  const target = getStaffRow(db, params.staffId, params.tenantId);
  assertSecretsHere(target);
  if (target.role === 'owner') ctx.requirePermission(actorId, 'staff.owner', "reset an owner's PIN");
  assertWithinActor(ctx, actorId, target, "reset this account's PIN");
  // The same list stands on both sides because a PIN reset moves nobody between outlets.
  assertOutletsWithinActor(ctx, actorId, { current: target.outlet_ids, next: target.outlet_ids });
  assertPinFormat(params.newPin);
  // True for any role but cashier, and for a cashier whose active custom role gives a privileged
  // key.
  const stepUp = isPrivilegedRow(db, target);
  if (stepUp) proveActor(ctx, params, actorId, target);

  // scrypt is slow by design, so it runs before the transaction opens.
  const pin = hashPin(params.newPin);
  withTransaction(db, () => {
    setPin(db, target.staff_id, pin);
    revokeSessionsOfStaff(db, target.staff_id, new Date().toISOString());
    // `target` was read before setPin, so it still shows the state that was cleared: 2 failed
    // attempts without a lock give lockoutCleared true.
    ctx.audit(
      staffEvent(params, actorId, 'staff.pin_reset', target.staff_id, {
        targetRole: target.role,
        stepUp,
        lockoutCleared: target.failed_pin_attempts > 0 || target.pin_locked_until !== null,
        targetActive: target.active === 1,
      }),
    );
  });
}

/** A session left open is not enough to take over a colleague who holds more than a cashier does. */
function proveActor(ctx: EngineContext, params: ResetStaffPin, actorId: string, target: StaffRow): void {
  // An empty PIN counts as missing. This refusal comes before the try block and leaves no denial
  // event.
  if (!params.actorPin) {
    throw new StepUpRequiredError(
      `resetting the PIN of a ${target.role} account needs your own PIN and authenticator code`,
    );
  }
  try {
    // The same check as at sign-in, made for the manager and not for the target.
    verifyStaffCredentials(ctx, {
      tenantId: params.tenantId,
      deviceId: params.deviceId,
      staffId: actorId,
      pin: params.actorPin,
      totpCode: params.actorTotpCode,
    });
  } catch (refusal) {
    const why = classNameOf(refusal);
    ctx.audit(staffEvent(params, actorId, 'staff.pin_reset_denied', target.staff_id, { why }));
    throw refusal;
  }
}

/** Wrong guesses of the current PIN count towards the same lock as those at sign-in. */
export function changeOwnPin(ctx: EngineContext, params: ChangeOwnPin): void {
  const { db } = ctx;
  const { staffId } = ctx.auth(params.sessionId, params.tenantId, params.deviceId);
  const row = getStaffRow(db, staffId, params.tenantId);
  // Comes before the current PIN is compared, so a malformed new one costs no attempt.
  assertPinFormat(params.newPin);
  const now = Date.now();
  assertNotLocked(row, now);
  // A missing current PIN is compared like any other, and its mismatch is recorded as a failure.
  if (!verifyPinHash(params.currentPin ?? '', row.pin_hash, row.pin_salt)) {
    const failure = recordCredentialFailure(db, row, staffId, now);
    const why = failure.lockedUntil === null ? 'wrong_pin' : 'locked';
    ctx.audit(staffEvent(params, staffId, 'staff.pin_change_denied', staffId, { why }));
    throw wrongPin(failure);
  }

  const pin = hashPin(params.newPin);
  withTransaction(db, () => {
    setPin(db, staffId, pin);
    // The session that made the change stays open; the account's others end.
    revokeSessionsOfStaff(db, staffId, new Date(now).toISOString(), params.sessionId);
    ctx.audit(staffEvent(params, staffId, 'staff.pin_changed', staffId));
  });
}

function setPin(db: Db, staffId: string, pin: PinHash): void {
  db.run(SET_PIN, pin.pinHash, pin.pinSalt, staffId);
}
