import { EVIDENCE_YEARS_MIN, INACTIVE_YEARS_MAX } from '@kavru/domain/input-limits';
import { isWholeNumber } from '@kavru/domain/json-values';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';

export class PrivacyPolicyInvalidError extends Error {}

/** How long the shop keeps personal data and its business records: one policy for the whole till. */
export interface PrivacyPolicy {
  /** Sales older than this are pointed out, never deleted. */
  evidenceRetentionYears: number;
  /** Years without activity after which a customer counts as inactive. */
  inactiveCustomerYears: number;
  /** Inactive customers without a balance lose their identity without anybody being asked. */
  autoAnonymizeInactive: boolean;
  updatedAt: string | null;
}

const POLICY = `SELECT evidence_retention_years AS evidenceRetentionYears,
    inactive_customer_years AS inactiveCustomerYears, auto_anonymize_inactive AS autoAnonymizeInactive,
    updated_at AS updatedAt
  FROM privacy_policy WHERE id = 1`;

/** One policy for every tenant of the database. */
export function getPrivacyPolicy(db: Db): PrivacyPolicy {
  const row = db.get<Omit<PrivacyPolicy, 'autoAnonymizeInactive'> & { autoAnonymizeInactive: number }>(
    POLICY,
  )!;
  return { ...row, autoAnonymizeInactive: row.autoAnonymizeInactive === 1 };
}

export interface SetPrivacyPolicy extends StaffRequest {
  /** What is left out stays as it is. */
  inactiveCustomerYears?: number | undefined;
  evidenceRetentionYears?: number | undefined;
  autoAnonymizeInactive?: boolean | undefined;
}

const SET_POLICY = `UPDATE privacy_policy SET inactive_customer_years = @inactiveCustomerYears,
    evidence_retention_years = @evidenceRetentionYears, auto_anonymize_inactive = @autoAnonymizeInactive,
    updated_at = @at, updated_by_staff_id = @staffId
  WHERE id = 1`;

export function setPrivacyPolicy(ctx: EngineContext, params: SetPrivacyPolicy): PrivacyPolicy {
  const author = permittedAuthor(ctx, params, 'privacy.policy', 'change the data-retention policy');
  const current = getPrivacyPolicy(ctx.db);
  const inactiveCustomerYears = params.inactiveCustomerYears ?? current.inactiveCustomerYears;
  const evidenceRetentionYears = params.evidenceRetentionYears ?? current.evidenceRetentionYears;
  const autoAnonymizeInactive = params.autoAnonymizeInactive ?? current.autoAnonymizeInactive;
  if (!isWholeNumber(inactiveCustomerYears, 1, INACTIVE_YEARS_MAX)) {
    throw new PrivacyPolicyInvalidError(`inactive-customer period must be 1 to ${INACTIVE_YEARS_MAX} years`);
  }
  if (!isWholeNumber(evidenceRetentionYears, EVIDENCE_YEARS_MIN, 50)) {
    throw new PrivacyPolicyInvalidError(`evidence retention must be at least ${EVIDENCE_YEARS_MIN} years`);
  }

  return withTransaction(ctx.db, () => {
    const at = new Date().toISOString();
    const years = { inactiveCustomerYears, evidenceRetentionYears };
    ctx.db.run(SET_POLICY, {
      ...years,
      autoAnonymizeInactive: autoAnonymizeInactive ? 1 : 0,
      at,
      staffId: author.staffId,
    });
    ctx.audit({
      ...author,
      action: 'privacy.policy_set',
      subjectType: 'privacy_policy',
      subjectId: '1',
      detail: { ...years, autoAnonymizeInactive },
      occurredAt: at,
    });
    return getPrivacyPolicy(ctx.db);
  });
}
