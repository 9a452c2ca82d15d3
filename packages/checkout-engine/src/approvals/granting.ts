import { newId } from '@kavru/domain/ids-and-hashes';
import type { PermissionKey } from '@kavru/domain/staff/permissions';
import { serialTrackingOf } from '../catalogue/serial-tracking.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { withTransaction } from '../store/transaction.ts';
import { type Approval, type ApprovalTable, approverPermissions, insertApproval } from './approvals.ts';
import { type Approver, assertNotOwnApproval, type RecordDenial, verifyApprover } from './approver.ts';
import { type ManagerApprovalKind, managerApprovalHash } from './fingerprints.ts';

/** A manager's approval is asked for in the cashier's session, with what the manager types beside them. */
export interface ApprovalRequest extends StaffRequest {
  approverStaffId: string;
  pin: string;
  totpCode?: string | undefined;
}

export interface ApproveManagerAction extends ApprovalRequest {
  kind: ManagerApprovalKind;
  /** What the cashier wants to do, as the request has it. */
  subject: unknown;
}

export interface ApprovalGrant {
  approvalId: string;
  approvedByStaffId: string;
  expiresAt: string;
}

/** A manager's approval expires this long after it was granted. */
const APPROVAL_TTL_MS = 5 * 60_000;

/** One person asking another one for one thing. */
export interface Attempt {
  till: { tenantId: string; deviceId: string };
  requesterId: string;
  approver: Approver;
  table: ApprovalTable;
  kind: Approval['kind'];
  hash: string;
  permissions: readonly PermissionKey[];
  /** "return.approval_" or "approval.", completed by what became of it. */
  auditPrefix: string;
  subject: { subjectType: string; subjectId: string };
}

/** A manager allows a cashier one action that stays the cashier's own. */
export function approveManagerAction(ctx: EngineContext, params: ApproveManagerAction): ApprovalGrant {
  const { tenantId, deviceId, kind } = params;
  getDevice(ctx.db, deviceId, tenantId);
  const { staffId } = ctx.auth(params.sessionId, tenantId, deviceId);
  const attempt: Attempt = {
    till: { tenantId, deviceId },
    requesterId: staffId,
    approver: approverOf(params),
    table: 'manager_approval',
    kind,
    hash: managerApprovalHash(kind, params.subject, (id) => serialTrackingOf(ctx.db, id)),
    permissions: approverPermissions(kind),
    auditPrefix: 'approval.',
    subject: { subjectType: 'approval', subjectId: kind },
  };
  return grant(ctx, attempt, openAttempt(ctx, attempt));
}

export function approverOf({ approverStaffId, pin, totpCode }: ApprovalRequest): Approver {
  return { staffId: approverStaffId, pin, totpCode };
}

/**
 * Records that an approval was asked for, and refuses it to who asks themselves. Both records are transactions of
 * their own: an attempt that is refused must stay in the trail.
 */
export function openAttempt(
  ctx: EngineContext,
  attempt: Attempt,
  more: Record<string, unknown> = {},
): RecordDenial {
  const asked = { kind: attempt.kind, approver: attempt.approver.staffId };
  record(ctx, attempt, 'requested', attempt.requesterId, { ...asked, ...more });
  const denied: RecordDenial = (why) =>
    record(ctx, attempt, 'denied', attempt.requesterId, { ...asked, why });
  assertNotOwnApproval(attempt.requesterId, attempt.approver, denied);
  return denied;
}

export function grant(ctx: EngineContext, attempt: Attempt, denied: RecordDenial): ApprovalGrant {
  const { till, requesterId, approver, kind } = attempt;
  verifyApprover(ctx, till, approver, attempt.permissions, denied);

  const now = Date.now();
  const approval: Approval = {
    approvalId: newId(),
    ...till,
    kind,
    payloadHash: attempt.hash,
    requestedByStaffId: requesterId,
    approvedByStaffId: approver.staffId,
    createdAt: new Date(now).toISOString(),
    expiresAt: new Date(now + APPROVAL_TTL_MS).toISOString(),
  };
  const { approvalId, approvedByStaffId, expiresAt } = approval;
  return withTransaction(ctx.db, () => {
    insertApproval(ctx.db, attempt.table, approval);
    record(ctx, attempt, 'granted', approvedByStaffId, { kind, requestedBy: requesterId, approvalId });
    return { approvalId, approvedByStaffId, expiresAt };
  });
}

function record(
  ctx: EngineContext,
  { till, auditPrefix, subject }: Attempt,
  outcome: 'requested' | 'denied' | 'granted',
  staffId: string,
  detail: Record<string, unknown>,
): void {
  ctx.audit({ ...till, staffId, action: `${auditPrefix}${outcome}`, ...subject, detail });
}
