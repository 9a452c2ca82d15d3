import { classNameOf } from '@kavru/domain/error-text';
import type { PermissionKey } from '@kavru/domain/staff/permissions';
import type { EngineContext } from '../context-types.ts';
import { PermissionDeniedError } from '../errors.ts';
import { verifyStaffCredentials } from '../staff/credentials.ts';
import { MfaEnrollmentRequiredError } from '../staff/errors.ts';
import { holdsAll } from './approvals.ts';

/** A manager who proves at the cashier's till who they are. */
export interface Approver {
  staffId: string;
  pin: string;
  /** An authenticator code or a backup code. */
  totpCode?: string | undefined;
}

/**
 * Records why an approval was refused. It is called outside any transaction, since the record must outlive the
 * refusal that follows.
 */
export type RecordDenial = (why: string) => void;

export function assertNotOwnApproval(requesterId: string, approver: Approver, denied: RecordDenial): void {
  if (approver.staffId !== requesterId) return;
  denied('self_approval');
  throw new PermissionDeniedError('approval refused: self_approval');
}

/** Checks the manager like a sign-in, with the same lockout, and that they may decide this at all. */
export function verifyApprover(
  ctx: EngineContext,
  till: { tenantId: string; deviceId: string },
  approver: Approver,
  permissions: readonly PermissionKey[],
  denied: RecordDenial,
): void {
  const { tenantId, deviceId } = till;
  const account = credentialsOf(
    () => verifyStaffCredentials(ctx, { tenantId, deviceId, ...approver }),
    denied,
  );
  if (!holdsAll(ctx.db, approver.staffId, permissions)) {
    denied('approver_not_manager');
    throw new PermissionDeniedError('approval refused: approver_not_manager');
  }
  if (account.totp_secret === null) {
    denied('approver_mfa_not_enrolled');
    throw new MfaEnrollmentRequiredError('the approving manager must enroll MFA before approving');
  }
}

function credentialsOf<Account>(verify: () => Account, denied: RecordDenial): Account {
  try {
    return verify();
  } catch (refusal) {
    denied(classNameOf(refusal));
    throw refusal;
  }
}
