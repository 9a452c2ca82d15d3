import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { type AnonymizeCustomer, type Anonymized, anonymizeCustomer } from './anonymisation.ts';
import { type Consent, listConsents } from './consent.ts';
import type { CustomerRequest, PrivacyContext } from './context.ts';
import {
  type CorrectCustomer,
  correctCustomer,
  type SetContactConsent,
  setContactConsent,
} from './customer-details.ts';
import { type CustomerDataExport, exportCustomerData } from './data-export.ts';
import { getPrivacyPolicy, type PrivacyPolicy, type SetPrivacyPolicy, setPrivacyPolicy } from './policy.ts';
import {
  listRetentionFlags,
  type ResolveRetentionFlag,
  type RetentionFlag,
  resolveRetentionFlag,
} from './retention-flags.ts';
import { type RetentionReview, type StartRetentionReview, startRetentionReview } from './retention-review.ts';

export const privacyMethods = {
  privacyCtx(this: CheckoutEngine): PrivacyContext {
    return {
      ...engineContext(this),
      customerRow: (customerId, tenantId) => this.getCustomerRow(customerId, tenantId),
      balance: (tenantId, customerId) => this.getCustomerBalanceInternal(tenantId, customerId),
    };
  },

  listCustomerConsents(this: CheckoutEngine, tenantId: string, customerId: string): Consent[] {
    return listConsents(this.privacyCtx(), tenantId, customerId);
  },
  setContactConsent(this: CheckoutEngine, params: SetContactConsent): void {
    setContactConsent(this.privacyCtx(), params);
  },
  correctCustomer(this: CheckoutEngine, params: CorrectCustomer): void {
    correctCustomer(this.privacyCtx(), params);
  },
  exportCustomerData(this: CheckoutEngine, params: CustomerRequest): CustomerDataExport {
    return exportCustomerData(this.privacyCtx(), params);
  },
  anonymizeCustomer(this: CheckoutEngine, params: AnonymizeCustomer): Anonymized & { balance: string } {
    return anonymizeCustomer(this.privacyCtx(), params);
  },

  /** One policy for every tenant of the database. */
  getPrivacyPolicy(this: CheckoutEngine): PrivacyPolicy {
    return getPrivacyPolicy(this.privacyCtx());
  },
  setPrivacyPolicy(this: CheckoutEngine, params: SetPrivacyPolicy): PrivacyPolicy {
    return setPrivacyPolicy(this.privacyCtx(), params);
  },
  runRetentionReview(this: CheckoutEngine, params: StartRetentionReview): RetentionReview {
    return startRetentionReview(this.privacyCtx(), params);
  },
  listRetentionFlags(
    this: CheckoutEngine,
    tenantId: string,
    opts?: { includeResolved?: boolean },
  ): RetentionFlag[] {
    return listRetentionFlags(this.privacyCtx(), tenantId, opts);
  },
  resolveRetentionFlag(this: CheckoutEngine, params: ResolveRetentionFlag): void {
    resolveRetentionFlag(this.privacyCtx(), params);
  },
};
