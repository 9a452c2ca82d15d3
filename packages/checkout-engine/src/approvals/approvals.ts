import { MANAGER_APPROVAL_PERMISSIONS } from '@kavru/domain/staff/approver-permissions';
import type { PermissionKey } from '@kavru/domain/staff/permissions';
import type { StaffRole } from '../context-types.ts';
import { hasPermission } from '../staff/permissions.ts';
import { getStaffRow } from '../staff/staff-row.ts';
import type { Db } from '../store/db.ts';
import { ApprovalInvalidError, ApprovalRequiredError } from './errors.ts';
import { type ManagerApprovalKind, type ReturnApprovalSubject, returnApprovalHash } from './fingerprints.ts';

// A manager's approval as it is stored: given to one person, for one request, for a few minutes, used once. Here it
// is checked and used up; `granting.ts` is where a manager gives it.

export interface Approval {
  approvalId: string;
  tenantId: string;
  deviceId: string;
  kind: ReturnApprovalSubject['kind'] | ManagerApprovalKind;
  payloadHash: string;
  requestedByStaffId: string;
  approvedByStaffId: string;
  createdAt: string;
  expiresAt: string;
}

/** Returns and exchanges are kept apart from the other actions; the two tables have the same columns. */
export type ApprovalTable = 'return_approval' | 'manager_approval';

const SELECT_APPROVAL = bothTables(
  (table) => `SELECT approval_id AS approvalId, tenant_id AS tenantId, device_id AS deviceId, kind,
      payload_hash AS payloadHash, requested_by_staff_id AS requestedByStaffId,
      approved_by_staff_id AS approvedByStaffId, created_at AS createdAt, expires_at AS expiresAt,
      used_for_id AS usedForId
    FROM ${table} WHERE approval_id = ?`,
);

const INSERT_APPROVAL = bothTables(
  (table) => `INSERT INTO ${table}
    (approval_id, tenant_id, device_id, kind, payload_hash, requested_by_staff_id, approved_by_staff_id, created_at,
     expires_at)
    VALUES
    (@approvalId, @tenantId, @deviceId, @kind, @payloadHash, @requestedByStaffId, @approvedByStaffId, @createdAt,
     @expiresAt)`,
);

const USE_APPROVAL = bothTables(
  (table) => `UPDATE ${table} SET used_at = COALESCE(used_at, ?), used_for_id = COALESCE(used_for_id, ?)
    WHERE approval_id = ?`,
);

function bothTables(sql: (table: ApprovalTable) => string): Record<ApprovalTable, string> {
  return { return_approval: sql('return_approval'), manager_approval: sql('manager_approval') };
}

export function insertApproval(db: Db, table: ApprovalTable, approval: Approval): void {
  db.run(INSERT_APPROVAL[table], { ...approval });
}

// Checking

interface Presented {
  approvalId: string;
  tenantId: string;
  deviceId: string;
  kind: Approval['kind'];
  requesterStaffId: string;
  /** The document about to be written. */
  documentId: string;
  /** Hash of what is about to be done. */
  hash(): string;
  permissions: readonly PermissionKey[];
}

/** An approval used for this very document passes again, expired or not: the request is a retry. */
function acceptApproval(db: Db, table: ApprovalTable, presented: Presented): Approval {
  const approval = db.get<Approval & { usedForId: string | null }>(
    SELECT_APPROVAL[table],
    presented.approvalId,
  );
  if (
    approval?.tenantId !== presented.tenantId ||
    approval.deviceId !== presented.deviceId ||
    approval.kind !== presented.kind
  ) {
    throw new ApprovalInvalidError('unknown');
  }
  if (approval.requestedByStaffId !== presented.requesterStaffId) throw new ApprovalInvalidError('not_yours');
  if (approval.payloadHash !== presented.hash()) throw new ApprovalInvalidError('request_changed');
  if (approval.usedForId === null) {
    if (approval.expiresAt <= new Date().toISOString()) throw new ApprovalInvalidError('expired');
  } else if (approval.usedForId !== presented.documentId) {
    throw new ApprovalInvalidError('used');
  }
  if (!holdsAll(db, approval.approvedByStaffId, presented.permissions)) {
    throw new ApprovalInvalidError('approver_inactive');
  }
  return approval;
}

/** Nobody who left, or whose account is inactive, holds anything. */
export function holdsAll(db: Db, staffId: string, permissions: readonly PermissionKey[]): boolean {
  return permissions.every((permission) => hasPermission(db, staffId, permission));
}

/** Who a return or an exchange is posted as. */
export interface ReturnAuthority {
  postingStaffId: string;
  postingRole: StaffRole;
  /** The cashier who asked, when a manager approved. */
  requestedBy: string | null;
  approvalId: string | null;
}

export type ReturnAuthorityQuestion = ReturnApprovalSubject & {
  /** The return, or the exchange, about to be posted. */
  documentId: string;
  /** Whose session sends the request. */
  staffId: string;
  role: StaffRole;
};

export const RETURN_PERMISSIONS: readonly PermissionKey[] = ['return.refund'];

export function resolveReturnAuthority(db: Db, question: ReturnAuthorityQuestion): ReturnAuthority {
  const { kind, request, documentId, staffId, role } = question;
  if (!request.approvalId) {
    if (holdsAll(db, staffId, RETURN_PERMISSIONS)) {
      return { postingStaffId: staffId, postingRole: role, requestedBy: null, approvalId: null };
    }
    throw new ApprovalRequiredError(`role '${role}' needs a manager's approval to process a ${kind}`);
  }

  const approval = acceptApproval(db, 'return_approval', {
    approvalId: request.approvalId,
    tenantId: request.scope.tenantId,
    deviceId: request.deviceId,
    kind,
    requesterStaffId: staffId,
    documentId,
    hash: () => returnApprovalHash(question),
    permissions: RETURN_PERMISSIONS,
  });
  return {
    postingStaffId: approval.approvedByStaffId,
    postingRole: getStaffRow(db, approval.approvedByStaffId, approval.tenantId).role,
    requestedBy: approval.requestedByStaffId,
    approvalId: approval.approvalId,
  };
}

export interface ManagerApprovalQuestion {
  tenantId: string;
  deviceId: string;
  kind: ManagerApprovalKind;
  approvalId: string;
  /** `managerApprovalHash` of what is about to be done. */
  hash: string;
  requesterStaffId: string;
  documentId: string;
}

/** Gives the manager who approved. */
export function resolveManagerApproval(db: Db, { hash, ...question }: ManagerApprovalQuestion): string {
  const permissions = approverPermissions(question.kind);
  return acceptApproval(db, 'manager_approval', { ...question, hash: () => hash, permissions })
    .approvedByStaffId;
}

export function approverPermissions(kind: ManagerApprovalKind): readonly PermissionKey[] {
  if (Object.hasOwn(MANAGER_APPROVAL_PERMISSIONS, kind)) return MANAGER_APPROVAL_PERMISSIONS[kind];
  throw new Error(`unknown approval kind ${JSON.stringify(kind)}`);
}

// Using. Only inside the transaction that writes the document, so that a posting that fails spends no approval.

/** Marks a return's or an exchange's approval as used. The first use stays recorded when a retry comes by again. */
export function consumeApproval(db: Db, approvalId: string, documentId: string): void {
  db.run(USE_APPROVAL.return_approval, new Date().toISOString(), documentId, approvalId);
}

/** Only inside the transaction that does what was approved. */
export function consumeManagerApproval(db: Db, approvalId: string, documentId: string): void {
  db.run(USE_APPROVAL.manager_approval, new Date().toISOString(), documentId, approvalId);
}
