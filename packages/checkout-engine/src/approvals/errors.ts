import { PermissionDeniedError } from '../errors.ts';

/** The action needs a manager's approval. */
export class ApprovalRequiredError extends PermissionDeniedError {}

export type ApprovalRefusal =
  'unknown' | 'not_yours' | 'request_changed' | 'used' | 'expired' | 'approver_inactive';

/** The approval presented cannot be used. */
export class ApprovalInvalidError extends Error {
  readonly why: ApprovalRefusal;

  constructor(why: ApprovalRefusal) {
    super(`return approval refused: ${why}`);
    this.why = why;
  }
}
