import type { EngineContext } from '../context-types.ts';
import { getCustomerBalanceInternal } from '../customers/credit-ledger.ts';
import { purgeNotifyData } from '../order-book/ready-notices.ts';
import { isMultiTill } from '../shared-tills/till-count.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { applyAnonymization } from './anonymisation.ts';
import { getPrivacyPolicy } from './policy.ts';
import { type NewRetentionFlag, raiseFlagInTx } from './retention-flags.ts';

export interface RetentionReview {
  /** Flags that were raised for the first time. */
  flagged: number;
  /** Customers who lost their identity. */
  anonymized: number;
  reviewedCustomers: number;
}

export interface StartRetentionReview {
  tenantId: string;
  deviceId: string;
  /** Left out by the daily run, which is nobody's. */
  sessionId?: string | undefined;
  /** An instant; by default now. */
  now?: string | undefined;
}

/** The review as it is started, by a person or every day by the till itself. */
export function startRetentionReview(ctx: EngineContext, params: StartRetentionReview): RetentionReview {
  const { tenantId, deviceId, sessionId, now = new Date().toISOString() } = params;
  let staffId: string | null = null;
  if (sessionId !== undefined) {
    staffId = ctx.auth(sessionId, tenantId, deviceId).staffId;
    ctx.requirePermission(staffId, 'privacy.retention', 'run the retention review');
  }
  purgeNotifyData(ctx.db, { tenantId, now: Date.parse(now) });
  return runRetentionReview(ctx, { tenantId, deviceId, staffId, now });
}

interface ReviewedCustomer {
  customerId: string;
  lastActivity: string;
}

/** Sales name a customer only when a part of them was bought on credit. Each last date is one step in a speed index. */
const CUSTOMERS = `SELECT customer_id AS customerId, MAX(created_at,
    COALESCE((SELECT MAX(e.occurred_at) FROM customer_ledger_entry e
      WHERE e.tenant_id = c.tenant_id AND e.customer_id = c.customer_id), ''),
    COALESCE((SELECT MAX(s.posted_at) FROM sale s
      WHERE s.tenant_id = c.tenant_id AND s.customer_id = c.customer_id), '')) AS lastActivity
  FROM customer c WHERE tenant_id = ? AND anonymized_at IS NULL`;

const SALES_BY_YEAR = `SELECT substr(business_date, 1, 4) AS year, COUNT(*) AS sales FROM sale
  WHERE tenant_id = ? AND business_date < ? GROUP BY year`;

/**
 * Applies the policy: finds what has passed its time, removes the identity of inactive customers when the policy
 * says so, and leaves everything else to a person. Nothing is deleted.
 */
function runRetentionReview(
  ctx: EngineContext,
  params: { tenantId: string; deviceId: string; staffId: string | null; now: string },
): RetentionReview {
  const { db } = ctx;
  const { tenantId, deviceId, staffId, now } = params;
  const policy = getPrivacyPolicy(ctx.db);
  const inactiveSince = yearsBefore(now, policy.inactiveCustomerYears);
  const evidenceSince = String(new Date(now).getUTCFullYear() - policy.evidenceRetentionYears);
  // This till sees only its own credit sales: with others about, the customer may owe money there.
  const mayAnonymise = policy.autoAnonymizeInactive && !isMultiTill(db, tenantId);

  return withTransaction(db, () => {
    const customers = db.all<ReviewedCustomer>(CUSTOMERS, tenantId);
    const inactive = customers.filter(({ lastActivity }) => lastActivity < inactiveSince);
    const flags: Omit<NewRetentionFlag, 'tenantId' | 'flaggedAt'>[] = [];
    let anonymized = 0;
    for (const { customerId, lastActivity } of inactive) {
      const balance = getCustomerBalanceInternal(ctx.db, tenantId, customerId);
      if (!balance.isZero()) {
        const detail = { lastActivity, balance: balance.toString() };
        flags.push({ kind: 'inactive_customer_with_balance', subjectId: customerId, detail });
      } else if (mayAnonymise) {
        const nothingOwed = { balance: '0.00', reason: null, method: 'retention_policy' } as const;
        applyAnonymization(ctx, { tenantId, deviceId, staffId, customerId, ...nothingOwed });
        anonymized += 1;
      } else {
        flags.push({ kind: 'inactive_customer', subjectId: customerId, detail: { lastActivity } });
      }
    }
    for (const { year, sales } of salesByYear(db, tenantId, evidenceSince)) {
      const detail = { sales, keptUntilReviewed: true };
      flags.push({ kind: 'evidence_past_retention', subjectId: year, detail });
    }

    const raised = flags.filter((flag) => raiseFlagInTx(db, { ...flag, tenantId, flaggedAt: now }));
    const review = {
      flagged: raised.length,
      anonymized,
      reviewedCustomers: customers.length,
    };
    ctx.audit({
      tenantId,
      deviceId,
      staffId,
      action: 'privacy.retention_review',
      subjectType: 'privacy_policy',
      subjectId: '1',
      detail: review,
    });
    return review;
  });
}

function salesByYear(db: Db, tenantId: string, before: string): { year: string; sales: number }[] {
  return db.all<{ year: string; sales: number }>(SALES_BY_YEAR, tenantId, before);
}

/** 29 February becomes 1 March in a year without it. */
function yearsBefore(instant: string, years: number): string {
  const date = new Date(instant);
  date.setUTCFullYear(date.getUTCFullYear() - years);
  return date.toISOString();
}
