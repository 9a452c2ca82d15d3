/*
 * Ties two approval errors of the engine to HTTP refusals: 409 for an invalid approval, 403 for a
 * required one.
 */
import { ApprovalInvalidError, ApprovalRequiredError } from '@kavru/checkout-engine/approvals/errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const approvalRefusals: readonly RefusalRow[] = [
  row(409, 'approval_invalid', ApprovalInvalidError, 'why'),
  ...rows(403, ApprovalRequiredError),
];
