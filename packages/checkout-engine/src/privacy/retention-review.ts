import { DAY_MS } from '@kavru/domain/time/spans';
import type { EngineContext } from '../context-types.ts';
import { getCustomerBalanceInternal } from '../customers/credit-ledger.ts';
import { purgeNotifyData } from '../order-book/ready-notices.ts';
import { isMultiTill } from '../shared-tills/till-count.ts';
import type { Db } from '../store/db.ts';
import { REVIEWED_BESIDE_OTHERS, TELLS_OF_CUSTOMER } from '../store/speed-indexes.ts';
import { withTransaction } from '../store/transaction.ts';
import { applyAnonymization, finishRemovalsInTx } from './anonymisation.ts';
import { getPrivacyPolicy } from './policy.ts';
import { type Finding, isFlaggedSince, isKept, setFlagsInTx } from './retention-flags.ts';

export interface RetentionReview {
  /** Flags that this review raised. */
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

/**
 * A sale names the customer who owes a part of it, and the one whose own prices it has. Every change of their name,
 * phone, ceiling or price group goes to the outbox.
 */
const TRACES: [table: string, customer: string, at: string, condition?: string][] = [
  ['customer_ledger_entry', 'customer_id', 'occurred_at'],
  ['loyalty_ledger', 'customer_id', 'occurred_at'],
  ['sale', 'customer_id', 'posted_at'],
  ['sale', 'price_customer_id', 'posted_at'],
  ['sales_document', 'customer_id', 'issued_at'],
  ['sale_draft', 'customer_id', 'updated_at'],
  ['outbox', 'aggregate_id', 'created_at', TELLS_OF_CUSTOMER],
];
/** Each is a step or two in a speed index. */
const LAST_DATES = TRACES.map(
  ([table, customer, at, condition = 'TRUE']) => `COALESCE((SELECT MAX(${at}) FROM ${table}
    WHERE ${table}.tenant_id = c.tenant_id AND ${table}.${customer} = c.customer_id AND ${condition}), '')`,
);
const CUSTOMERS = `SELECT customer_id AS customerId, MAX(created_at, ${LAST_DATES.join(', ')}) AS lastActivity
  FROM customer c WHERE tenant_id = ? AND anonymized_at IS NULL`;

/** Nobody counts as inactive for longer than the till is there: the directory does not say who came before that. */
const ENROLLED = 'SELECT MAX(enrolled_at) AS at FROM device_identity WHERE tenant_id = ?';
/**
 * What was bought at another till never gets into this database, also when that till is given up. A review from the
 * future had a wrong clock.
 */
const LAST_BESIDE_OTHERS = `SELECT MAX(occurred_at) AS at FROM audit_event
  WHERE tenant_id = ? AND occurred_at <= ? AND ${REVIEWED_BESIDE_OTHERS}`;

/** How long the shop can read that a customer is about to be forgotten, before the daily run does it. */
const NOTICE_MS = 30 * DAY_MS;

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
  const policy = getPrivacyPolicy(db);
  const inactiveSince = yearsBefore(now, policy.inactiveCustomerYears);
  const evidenceSince = String(new Date(now).getUTCFullYear() - policy.evidenceRetentionYears);
  const noticeBefore = new Date(Date.parse(now) - NOTICE_MS).toISOString();
  const besideOthers = isMultiTill(db, tenantId);
  // This till sees only its own sales: with others about, the customer may owe money there.
  const mayAnonymise =
    policy.autoAnonymizeInactive &&
    !besideOthers &&
    instantOf(db, LAST_BESIDE_OTHERS, tenantId, now) < inactiveSince;
  const isDue = (finding: Finding): boolean =>
    staffId === null ? isFlaggedSince(db, tenantId, finding, noticeBefore) : !isKept(db, tenantId, finding);

  return withTransaction(db, () => {
    finishRemovalsInTx(ctx, params);
    const customers = db.all<ReviewedCustomer>(CUSTOMERS, tenantId);
    const enrolledAt = instantOf(db, ENROLLED, tenantId);
    const wasThere = enrolledAt < inactiveSince;
    const inactive = customers.filter(({ lastActivity }) => wasThere && lastActivity < inactiveSince);
    const findings: Finding[] = [];
    let anonymized = 0;
    for (const { customerId, lastActivity } of inactive) {
      const balance = getCustomerBalanceInternal(db, tenantId, customerId);
      const finding: Finding = { kind: 'inactive_customer', subjectId: customerId, detail: { lastActivity } };
      if (!balance.isZero()) {
        const detail = { lastActivity, balance: balance.toString() };
        findings.push({ kind: 'inactive_customer_with_balance', subjectId: customerId, detail });
      } else if (mayAnonymise && isDue(finding)) {
        const nothingOwed = { balance: '0.00', reason: null, method: 'retention_policy' } as const;
        applyAnonymization(ctx, { tenantId, deviceId, staffId, customerId, ...nothingOwed });
        anonymized += 1;
      } else {
        findings.push(finding);
      }
    }
    for (const { year, sales } of salesByYear(db, tenantId, evidenceSince)) {
      const detail = { sales, keptUntilReviewed: true };
      findings.push({ kind: 'evidence_past_retention', subjectId: year, detail });
    }

    const review = {
      // A clock from before the till was there finds nobody, and must not take back what was found by a right one.
      flagged: now < enrolledAt ? 0 : setFlagsInTx(db, tenantId, findings, now),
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
      detail: { ...review, ...(besideOthers && { besideOthers }) },
    });
    return review;
  });
}

/** Earlier than every instant when there is none. */
function instantOf(db: Db, latest: string, ...about: string[]): string {
  return db.get<{ at: string | null }>(latest, ...about)?.at ?? '';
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
