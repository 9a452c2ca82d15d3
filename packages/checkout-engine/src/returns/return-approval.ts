import { RETURN_PERMISSIONS } from '../approvals/approvals.ts';
import { type ReturnApprovalSubject, returnApprovalHash } from '../approvals/fingerprints.ts';
import {
  type ApprovalGrant,
  type ApprovalRequest,
  type Attempt,
  approverOf,
  grant,
  openAttempt,
} from '../approvals/granting.ts';
import type { EngineContext } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { TenantIsolationError } from '../errors.ts';
import { getSaleRowForReturn } from './return-request.ts';

/** The request is the one that the cashier's till will send once it is approved. */
export type ApproveReturnRequest = ApprovalRequest & ReturnApprovalSubject;

/** A manager allows a cashier one return or exchange. */
export function approveReturnRequest(ctx: EngineContext, params: ApproveReturnRequest): ApprovalGrant {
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
