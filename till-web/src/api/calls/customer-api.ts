import type { PrivacyPolicy } from '../records/customers.ts';
import { addressOf, call } from '../request.ts';
import type { Body } from '../routes.ts';

/** The part of `tillApi` about customers, their credit and their data, and about suppliers. */
export const customerOperations = {
  customers: () => call('GET /api/customers'),
  customerGroups: () => call('GET /api/customer-groups'),
  setCustomerGroup: (customerId: string, groupId: string | null) =>
    call('POST /api/customers/:customerId/group', { customerId, groupId }),
  /** A consent without a phone number would be a consent to nothing. */
  createCustomer: (displayName: string, phone?: string | null, consent?: boolean, requestId?: string) =>
    call(
      'POST /api/customers',
      { displayName, phone, ...(phone && { contactConsent: consent === true }) },
      { requestId },
    ),
  setCeiling: (customerId: string, ceiling: string) =>
    call('POST /api/customers/:customerId/ceiling', { customerId, ceiling }),
  repay: (
    customerId: string,
    repayment: Omit<Body<'POST /api/customers/:customerId/repay'>, 'cash'>,
    requestId?: string,
  ) =>
    call(
      'POST /api/customers/:customerId/repay',
      { ...repayment, customerId, cash: repayment.method === 'cash' },
      { requestId },
    ),
  ledger: (customerId: string) => call('GET /api/customers/:customerId/ledger', { customerId }),
  statement: (customerId: string, from: string, to: string) =>
    call('GET /api/customers/:customerId/statement', { customerId, from, to }),
  adjustBalance: (
    customerId: string,
    correction: Body<'POST /api/customers/:customerId/adjust'>,
    requestId?: string,
  ) => call('POST /api/customers/:customerId/adjust', { ...correction, customerId }, { requestId }),

  customerPrivacy: (customerId: string) => call('GET /api/customers/:customerId/privacy', { customerId }),
  /** An address to download from. */
  customerExportUrl: (customerId: string, format: 'csv' | 'json') =>
    addressOf('GET /api/customers/:customerId/export', { customerId, format }),
  correctCustomer: (
    customerId: string,
    correction: { displayName?: string; phone?: string | null; contactConsent?: boolean },
  ) => call('POST /api/customers/:customerId/correct', { ...correction, customerId }),
  setContactConsent: (customerId: string, granted: boolean, phone?: string) =>
    call('POST /api/customers/:customerId/consent', { customerId, granted, ...(phone && { phone }) }),
  /** `confirm` is the word that the user typed. */
  anonymizeCustomer: (customerId: string, confirm: string, reason?: string) =>
    call('POST /api/customers/:customerId/anonymize', { customerId, confirm, ...(reason && { reason }) }),

  privacyPolicy: () => call('GET /api/privacy/policy'),
  setPrivacyPolicy: (policy: Partial<Omit<PrivacyPolicy, 'updatedAt'>>) =>
    call('POST /api/privacy/policy', policy),
  retentionFlags: () => call('GET /api/privacy/retention-flags'),
  runRetentionReview: () => call('POST /api/privacy/retention-review'),
  resolveRetentionFlag: (flagId: string, resolution: string) =>
    call('POST /api/privacy/retention-flags/:flagId/resolve', { flagId, resolution }),

  suppliers: () => call('GET /api/suppliers'),
  createSupplier: (supplier: Body<'POST /api/suppliers'>, requestId?: string) =>
    call('POST /api/suppliers', supplier, { requestId }),
};
