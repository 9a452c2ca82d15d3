import { newId } from '@kavru/domain/ids-and-hashes';
import { IMEI_REASON_MAX } from '@kavru/domain/input-limits';
import { serialTrackingOf } from '../catalogue/serial-tracking.ts';
import type { Author, EngineContext } from '../context-types.ts';
import { ImeiCheckDigitError, ImeiOverrideReasonRequiredError, type ProductImei } from '../serials/errors.ts';
import { hasPermission, roleLabelOf } from '../staff/permissions.ts';
import type { Db } from '../store/db.ts';
import { consumeManagerApproval, resolveManagerApproval } from './approvals.ts';
import { ApprovalRequiredError } from './errors.ts';
import { managerApprovalHash } from './fingerprints.ts';

/** What a request says to bring in phones whose IMEI fails its check digit. Some genuine phones have such a one. */
export interface ImeiOverride {
  reason?: unknown;
  approvalId?: string | null | undefined;
}

export interface ImeiOverrideCheck {
  tenantId: string;
  deviceId: string;
  /** Who brings the units into stock. */
  staffId: string;
  /** The IMEIs that fail and that this till does not know yet. */
  failing: readonly ProductImei[];
  override: ImeiOverride | null | undefined;
  /** The document that an approval may have been used for already; a new id when the operation has none. */
  documentId?: string;
}

/** An override that was accepted and is still to be recorded. */
export interface ImeiOverridePlan {
  serials: readonly ProductImei[];
  reason: string;
  approvalId: string | null;
  approverStaffId: string | null;
}

/** Refuses IMEIs that fail their check digit, unless somebody entitled accepts them. Null when none fails. */
export function checkImeiOverride(db: Db, check: ImeiOverrideCheck): ImeiOverridePlan | null {
  const { staffId, failing, override } = check;
  if (failing.length === 0) return null;
  if (!override) throw new ImeiCheckDigitError(failing);
  const reason = typeof override.reason === 'string' ? override.reason.trim() : '';
  if (reason === '') {
    throw new ImeiOverrideReasonRequiredError(
      'accepting an IMEI that fails its check digit needs a written reason',
    );
  }
  if (reason.length > IMEI_REASON_MAX)
    throw new RangeError(`the reason has at most ${IMEI_REASON_MAX} characters`);

  const serials = [...failing].sort(byProductThenImei);
  if (hasPermission(db, staffId, 'serial.imei_override')) {
    return { serials, reason, approvalId: null, approverStaffId: null };
  }
  const { approvalId } = override;
  if (!approvalId) throw approvalRequired(db, staffId);
  const approverStaffId = resolveManagerApproval(db, {
    tenantId: check.tenantId,
    deviceId: check.deviceId,
    kind: 'imei_override',
    approvalId,
    hash: managerApprovalHash('imei_override', { reason, serials }, (id) => serialTrackingOf(db, id)),
    requesterStaffId: staffId,
    documentId: check.documentId ?? newId(),
  });
  return { serials, reason, approvalId, approverStaffId };
}

function byProductThenImei(a: ProductImei, b: ProductImei): number {
  if (a.productId !== b.productId) return a.productId < b.productId ? -1 : 1;
  if (a.serial === b.serial) return 0;
  return a.serial < b.serial ? -1 : 1;
}

function approvalRequired(db: Db, staffId: string): ApprovalRequiredError {
  return new ApprovalRequiredError(
    `role '${roleLabelOf(db, staffId)}' needs a manager's approval to accept an IMEI that fails its check digit ` +
      '(requires permission serial.imei_override)',
  );
}

export interface ImeiOverrideOperation extends Author {
  /** Subject type of the audit record, for example "stock_receipt". */
  operation: 'stock_receipt' | 'stock_adjustment' | 'serial_count' | 'supplier_receipt';
  documentId: string;
}

/** Only inside the transaction that brings the units into stock. The units stay the acting person's own doing. */
export function recordImeiOverride(
  ctx: Pick<EngineContext, 'db' | 'audit'>,
  plan: ImeiOverridePlan | null,
  { tenantId, deviceId, staffId, operation, documentId }: ImeiOverrideOperation,
): void {
  if (!plan) return;
  const { serials, reason, approvalId, approverStaffId } = plan;
  if (approvalId !== null) consumeManagerApproval(ctx.db, approvalId, documentId);
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action: 'serial.imei_override',
    subjectType: operation,
    subjectId: documentId,
    detail: { serials, reason, approvedByStaffId: approverStaffId, approvalId },
  });
}
