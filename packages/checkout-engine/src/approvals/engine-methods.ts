import type { CheckoutEngine } from '../checkout-engine.ts';
import {
  consumeApproval,
  consumeManagerApproval,
  type ManagerApprovalQuestion,
  type ReturnAuthority,
  type ReturnAuthorityQuestion,
  resolveManagerApproval,
  resolveReturnAuthority,
} from './approvals.ts';
import {
  type ApprovalGrant,
  type ApproveManagerAction,
  type ApproveReturnRequest,
  approveManagerAction,
  approveReturnRequest,
} from './granting.ts';
import {
  checkImeiOverride,
  type ImeiOverrideCheck,
  type ImeiOverrideOperation,
  type ImeiOverridePlan,
  recordImeiOverride,
} from './imei-override.ts';

export const approvalMethods = {
  approveReturnRequest(this: CheckoutEngine, params: ApproveReturnRequest): ApprovalGrant {
    return approveReturnRequest(this.multiTillCtx(), params);
  },
  approveManagerAction(this: CheckoutEngine, params: ApproveManagerAction): ApprovalGrant {
    return approveManagerAction(this.multiTillCtx(), params);
  },

  resolveReturnAuthority(this: CheckoutEngine, question: ReturnAuthorityQuestion): ReturnAuthority {
    return resolveReturnAuthority(this.db, question);
  },
  resolveManagerApproval(this: CheckoutEngine, question: ManagerApprovalQuestion): string {
    return resolveManagerApproval(this.db, question);
  },
  /** Only inside the transaction that writes the return or the exchange. */
  consumeApproval(this: CheckoutEngine, approvalId: string, documentId: string): void {
    consumeApproval(this.db, approvalId, documentId);
  },
  /** Only inside the transaction that does what was approved. */
  consumeManagerApproval(this: CheckoutEngine, approvalId: string, documentId: string): void {
    consumeManagerApproval(this.db, approvalId, documentId);
  },

  checkImeiOverride(this: CheckoutEngine, check: ImeiOverrideCheck): ImeiOverridePlan | null {
    return checkImeiOverride(this.db, check);
  },
  /** Only inside the transaction that brings the units into stock. */
  recordImeiOverride(
    this: CheckoutEngine,
    plan: ImeiOverridePlan | null,
    operation: ImeiOverrideOperation,
  ): void {
    recordImeiOverride({ db: this.db, audit: (entry) => this.insertAuditEvent(entry) }, plan, operation);
  },
};
