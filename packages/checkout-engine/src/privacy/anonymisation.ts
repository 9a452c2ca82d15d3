import type { EngineContext } from '../context-types.ts';
import { insertConsent, listConsents } from '../customers/consent.ts';
import { getCustomerBalanceInternal } from '../customers/credit-ledger.ts';
import { AnonymizationReasonRequiredError } from '../customers/errors.ts';
import { customerPseudonym } from '../customers/pseudonym.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { type CustomerRequest, openCustomer, requireNotAnonymized } from './customer-request.ts';
import { ANONYMIZED_NOTE, eraseTracesInTx } from './traces.ts';

// Removing a customer's identity for good. Amounts, sales and the decisions about the phone stay, so the accounts
// remain exact and an open balance can still be paid.

export interface AnonymizeCustomer extends CustomerRequest {
  /** Why, when the customer still has a balance. */
  reason?: string | null | undefined;
}

export interface Anonymized {
  pseudonym: string;
  notesCleared: number;
}

/** At the customer's request. While money is owed, either way, only the owner may decide it and has to say why. */
export function anonymizeCustomer(
  ctx: EngineContext,
  params: AnonymizeCustomer,
): Anonymized & { balance: string } {
  const { tenantId, customerId } = params;
  const { author, customer } = openCustomer(ctx, params, 'anonymize a customer');
  requireNotAnonymized(customer);
  const due = getCustomerBalanceInternal(ctx.db, tenantId, customerId);
  const balance = due.toString();
  const reason = params.reason?.trim() || null;
  if (!due.isZero()) {
    const action = 'anonymize a customer who still has a balance';
    ctx.requirePermission(author.staffId, 'customer.anonymize_balance', action);
    if (reason === null) {
      throw new AnonymizationReasonRequiredError(
        `customer ${customerId} has a balance of ${balance}: record why the identity is removed while the balance stays`,
      );
    }
  }

  return withTransaction(ctx.db, () => {
    const method = 'owner_request';
    const request = { ...author, customerId, balance, reason, method } as const;
    return { ...applyAnonymization(ctx, request), balance };
  });
}

const ANONYMIZED_AT = 'SELECT anonymized_at AS at FROM customer WHERE tenant_id = ? AND customer_id = ?';

/** Null for a customer who still has a name, and for an unknown one. */
export function customerAnonymizedAt(db: Db, tenantId: string, customerId: string): string | null {
  return db.get<{ at: string | null }>(ANONYMIZED_AT, tenantId, customerId)?.at ?? null;
}

export interface Anonymization {
  tenantId: string;
  deviceId: string;
  /** Null for the daily review. */
  staffId: string | null;
  customerId: string;
  balance: string;
  reason: string | null;
  /** The last one is no decision of this till's, so the cloud is not told of it. */
  method: 'owner_request' | 'retention_policy' | 'other_till';
}

const SET_PSEUDONYM = `UPDATE customer SET display_name = ?, phone = NULL, active = 0, anonymized_at = ?
  WHERE customer_id = ?`;
const CLEAR_NOTES = `UPDATE customer_ledger_entry SET note = @note
  WHERE tenant_id = @tenantId AND customer_id = @customerId AND note IS NOT NULL AND note <> @note`;
const RESOLVE_FLAGS = `UPDATE retention_flag SET resolved_at = ?, resolution = 'anonymized'
  WHERE tenant_id = ? AND kind IN ('inactive_customer', 'inactive_customer_with_balance') AND subject_id = ?
    AND resolved_at IS NULL`;

/** Removes everything that identifies the customer, inside the caller's transaction. */
export function applyAnonymization(ctx: EngineContext, params: Anonymization): Anonymized {
  const { db } = ctx;
  const { tenantId, deviceId, staffId, customerId, method } = params;
  const pseudonym = customerPseudonym(customerId);
  const at = new Date().toISOString();
  db.run(SET_PSEUDONYM, pseudonym, at, customerId);
  const notesCleared = db.run(CLEAR_NOTES, { note: ANONYMIZED_NOTE, tenantId, customerId }).changes;
  eraseTracesInTx(db, { tenantId, customerId, pseudonym });
  if (listConsents(db, tenantId, customerId).at(-1)?.granted) {
    const decision = { tenantId, customerId, staffId: staffId ?? 'system', at };
    insertConsent(db, { ...decision, granted: false, method: 'anonymization' });
  }
  db.run(RESOLVE_FLAGS, at, tenantId, customerId);

  const { balance: balanceAtAnonymization, reason } = params;
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action: 'customer.anonymized',
    subjectType: 'customer',
    subjectId: customerId,
    detail: { pseudonym, method, balanceAtAnonymization, notesCleared, reason },
    occurredAt: at,
  });
  if (method !== 'other_till') {
    ctx.enqueue({
      tenantId,
      deviceId,
      aggregateId: customerId,
      eventType: 'customer.anonymized',
      payload: { customerAnonymization: { customerId, pseudonym, anonymizedAt: at, method } },
      occurredAt: at,
    });
  }
  return { pseudonym, notesCleared };
}

/** The rest waits for the next review: the till stands still meanwhile. */
const FINISHED_AT_ONCE = 500;
const UNFINISHED = `SELECT customer_id AS customerId, display_name AS displayName FROM customer
  WHERE tenant_id = ? AND anonymized_at IS NULL AND display_name GLOB 'Client #??????'`;

/**
 * Removes what this till still holds of customers whom another one has anonymised. The directory brought their
 * pseudonym, but notes, parked baskets and the consent are each till's own.
 */
export function finishRemovalsInTx(
  ctx: EngineContext,
  { tenantId, deviceId }: Pick<Anonymization, 'tenantId' | 'deviceId'>,
): void {
  // A shop may number its customers in the same form.
  const customers = ctx.db
    .all<{ customerId: string; displayName: string }>(UNFINISHED, tenantId)
    .filter(({ customerId, displayName }) => displayName === customerPseudonym(customerId));
  for (const { customerId } of customers.slice(0, FINISHED_AT_ONCE)) {
    const balance = getCustomerBalanceInternal(ctx.db, tenantId, customerId).toString();
    const decidedThere = { staffId: null, reason: null, method: 'other_till' } as const;
    applyAnonymization(ctx, { tenantId, deviceId, customerId, balance, ...decidedThere });
  }
}
