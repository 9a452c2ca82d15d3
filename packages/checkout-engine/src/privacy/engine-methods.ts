import { reads, writes } from '../contexts.ts';
import { anonymizeCustomer, customerAnonymizedAt } from './anonymisation.ts';
import { correctCustomer, setContactConsent } from './customer-details.ts';
import { exportCustomerData } from './data-export.ts';
import { getPrivacyPolicy, setPrivacyPolicy } from './policy.ts';
import { listRetentionFlags, resolveRetentionFlag } from './retention-flags.ts';
import { startRetentionReview } from './retention-review.ts';

export const privacyMethods = {
  setContactConsent: writes(setContactConsent),
  correctCustomer: writes(correctCustomer),
  exportCustomerData: writes(exportCustomerData),
  anonymizeCustomer: writes(anonymizeCustomer),
  customerAnonymizedAt: reads(customerAnonymizedAt),

  getPrivacyPolicy: reads(getPrivacyPolicy),
  setPrivacyPolicy: writes(setPrivacyPolicy),
  runRetentionReview: writes(startRetentionReview),
  listRetentionFlags: reads(listRetentionFlags),
  resolveRetentionFlag: writes(resolveRetentionFlag),
};
