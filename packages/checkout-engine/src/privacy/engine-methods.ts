/*
 * Binds the privacy functions to the engine, so that callers use them as its methods without
 * passing a context or database.
 */
import { withContext, withDb } from '../contexts.ts';
import { anonymizeCustomer, customerAnonymizedAt } from './anonymisation.ts';
import { correctCustomer, setContactConsent } from './customer-details.ts';
import { exportCustomerData } from './data-export.ts';
import { getPrivacyPolicy, setPrivacyPolicy } from './policy.ts';
import { listRetentionFlags, resolveRetentionFlag } from './retention-flags.ts';
import { startRetentionReview } from './retention-review.ts';

/**
 * The wrapper must fit the function's first parameter: `withContext` for those that take an
 * `EngineContext` to check permissions and write the audit trail, `withDb` for reads that need
 * only the database.
 */
export const privacyMethods = {
  setContactConsent: withContext(setContactConsent),
  correctCustomer: withContext(correctCustomer),
  exportCustomerData: withContext(exportCustomerData),
  anonymizeCustomer: withContext(anonymizeCustomer),
  customerAnonymizedAt: withDb(customerAnonymizedAt),

  getPrivacyPolicy: withDb(getPrivacyPolicy),
  setPrivacyPolicy: withContext(setPrivacyPolicy),
  runRetentionReview: withContext(startRetentionReview),
  listRetentionFlags: withDb(listRetentionFlags),
  resolveRetentionFlag: withContext(resolveRetentionFlag),
};
