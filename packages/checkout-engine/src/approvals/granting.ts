import { newId } from '@kavru/domain/ids-and-hashes';
import type { PermissionKey } from '@kavru/domain/permissions';
import type { StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { TenantIsolationError } from '../errors.ts';
import { getSaleRowForReturn } from '../returns/return-request.ts';
import { serialTrackingOf } from '../serials/tracking.ts';
import type { StaffContext } from '../staff/context.ts';
import { withTransaction } from '../store/transaction.ts';
import {
  type Approval,
  type ApprovalTable,
  approverPermissions,
  insertApproval,
  RETURN_PERMISSIONS,
} from './approvals.ts';
import { type Approver, assertNotOwnApproval, type RecordDenial, verifyApprover } from './approver.ts';
import {
  type ManagerApprovalKind,
  managerApprovalHash,
  type ReturnApprovalSubject,
  returnApprovalHash,
} from './fingerprints.ts';

/** It comes from the cashier's session, with what the manager types beside them. */
interface ApprovalRequest extends StaffRequest {
  approverStaffId: string;
  pin: string;
  totpCode?: string | undefined;
}

/** The request is the one that the cashier's till will send once it is approved. */
export type ApproveReturnRequest = ApprovalRequest & ReturnApprovalSubject;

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
interface Attempt {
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

/** A manager allows a cashier one return or exchange. */
export function approveReturnRequest(ctx: StaffContext, params: ApproveReturnRequest): ApprovalGrant {
  const { tenantId, deviceId, kind, request } = params;
  getDevice(ctx.db, deviceId, tenantId);
  const { staffId } = ctx.auth(params.sessionId, tenantId, deviceId);
  if (request.scope.tenantId !== tenantId || request.deviceId !== deviceId) {
    throw new TenantIsolationError('approval request does not belong to this tenant/device');
  }
  const attempt: Attempt = {
    till: { tenantId, deviceId },
    requesterId: staffId,
    approver: approverOf(params),
    table: 'return_approval',
    kind,
    hash: returnApprovalHash(params),
    permissions: RETURN_PERMISSIONS,
    auditPrefix: 'return.approval_',
    subject: { subjectType: kind, subjectId: kind === 'exchange' ? request.exchangeId : request.returnId },
  };

  const denied = openAttempt(ctx, attempt, { originalSaleId: request.originalSaleId });
  // A sale of another till is returned by the manager's own session, never under an approval.
  getSaleRowForReturn(ctx.db, request.originalSaleId, tenantId);
  return grant(ctx, attempt, denied);
}

/** A manager allows a cashier one action that stays the cashier's own. */
export function approveManagerAction(ctx: StaffContext, params: ApproveManagerAction): ApprovalGrant {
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

function approverOf({ approverStaffId, pin, totpCode }: ApprovalRequest): Approver {
  return { staffId: approverStaffId, pin, totpCode };
}

/**
 * Records that an approval was asked for, and refuses it to who asks themselves. Both records are transactions of
 * their own: an attempt that is refused must stay in the trail.
 */
function openAttempt(ctx: StaffContext, attempt: Attempt, more: Record<string, unknown> = {}): RecordDenial {
  const asked = { kind: attempt.kind, approver: attempt.approver.staffId };
  record(ctx, attempt, 'requested', attempt.requesterId, { ...asked, ...more });
  const denied: RecordDenial = (why) =>
    record(ctx, attempt, 'denied', attempt.requesterId, { ...asked, why });
  assertNotOwnApproval(attempt.requesterId, attempt.approver, denied);
  return denied;
}

function grant(ctx: StaffContext, attempt: Attempt, denied: RecordDenial): ApprovalGrant {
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
  ctx: StaffContext,
  { till, auditPrefix, subject }: Attempt,
  outcome: 'requested' | 'denied' | 'granted',
  staffId: string,
  detail: Record<string, unknown>,
): void {
  ctx.audit({ ...till, staffId, action: `${auditPrefix}${outcome}`, ...subject, detail });
}
