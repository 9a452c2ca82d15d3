/*
 * Turns customer, credit, privacy and supplier actions into calls to the local `/api` routes.
 * Methods about one customer put the escaped id in the path and the rest in the body or query, and
 * hold no state of their own. `customerExportUrl` is the exception: it sends nothing and returns a
 * path.
 */
import type { MobileMoneyProvider } from '@kavru/domain/payment-methods';
import type {
  Customer,
  CustomerGroup,
  CustomerWithBalance,
  LedgerEntry,
  PrivacyPolicy,
  RepaymentMethod,
  StatementAnswer,
  Supplier,
} from './records/customers.ts';
import { apiGet, apiPost, queryString } from './request.ts';

const id = encodeURIComponent;

/** The part of `tillApi` about customers, their credit and their data, and about suppliers. */
export const customerOperations = {
  customers: () => apiGet<readonly CustomerWithBalance[]>('/api/customers'),
  customerGroups: () => apiGet<{ groups: readonly CustomerGroup[] }>('/api/customer-groups'),
  // `null` travels in the body as the new group, which is how a customer is left without one.
  setCustomerGroup: (customerId: string, groupId: string | null) =>
    apiPost<{ customerId: string; groupId: string | null }>(`/api/customers/${id(customerId)}/group`, {
      groupId,
    }),
  /** A consent without a phone number would be a consent to nothing. */
  createCustomer: (displayName: string, phone?: string | null, consent?: boolean) =>
    apiPost<Customer>('/api/customers', {
      displayName,
      phone,
      ...(phone && { contactConsent: consent === true }),
    }),
  setCeiling: (customerId: string, ceiling: string) =>
    apiPost<{ ok: true }>(`/api/customers/${id(customerId)}/ceiling`, { ceiling }),
  // `cash` is derived from `method`, so the two cannot disagree: 'cash' gives `cash: true`, and
  // any other method gives false. `note` and `reference` are passed on as given, even when `null`,
  // whereas `provider` is left out unless it has a value.
  repay: (
    customerId: string,
    amount: string,
    method: RepaymentMethod,
    note?: string | null,
    reference?: string | null,
    provider?: MobileMoneyProvider | null,
  ) =>
    apiPost<LedgerEntry>(`/api/customers/${id(customerId)}/repay`, {
      amount,
      cash: method === 'cash',
      method,
      note,
      reference,
      ...(provider && { provider }),
    }),
  ledger: (customerId: string) =>
    apiGet<{ balance: string; entries: readonly LedgerEntry[] }>(`/api/customers/${id(customerId)}/ledger`),
  statement: (customerId: string, from: string, to: string) =>
    apiGet<StatementAnswer>(`/api/customers/${id(customerId)}/statement${queryString({ from, to })}`),
  // The sign is carried by `direction`, not by `amount`: lowering a balance by 50 is 'decrease'
  // with "50".
  adjustBalance: (customerId: string, direction: 'increase' | 'decrease', amount: string, reason: string) =>
    apiPost<LedgerEntry>(`/api/customers/${id(customerId)}/adjust`, { direction, amount, reason }),

  customerPrivacy: <Consent>(customerId: string) =>
    apiGet<{ consents: readonly Consent[]; anonymizedAt: string | null }>(
      `/api/customers/${id(customerId)}/privacy`,
    ),
  /** An address to download from. */
  customerExportUrl: (customerId: string, format: 'csv' | 'json') =>
    `/api/customers/${id(customerId)}/export?format=${format}`,
  // The fields given are passed on unchanged, so a `phone` of `null` stays distinct from a `phone`
  // that is absent.
  correctCustomer: (
    customerId: string,
    correction: { displayName?: string; phone?: string | null; contactConsent?: boolean },
  ) => apiPost<{ ok: true }>(`/api/customers/${id(customerId)}/correct`, correction),
  // `granted` is sent even when false, so a withdrawal is explicit. An empty `phone` is left out,
  // so this call cannot blank a number; `correctCustomer` can send `null`.
  setContactConsent: (customerId: string, granted: boolean, phone?: string) =>
    apiPost<{ ok: true }>(`/api/customers/${id(customerId)}/consent`, { granted, ...(phone && { phone }) }),
  /** `confirm` is the word that the user typed. */
  anonymizeCustomer: (customerId: string, confirm: string, reason?: string) =>
    apiPost<unknown>(`/api/customers/${id(customerId)}/anonymize`, { confirm, ...(reason && { reason }) }),

  privacyPolicy: () => apiGet<PrivacyPolicy>('/api/privacy/policy'),
  setPrivacyPolicy: (policy: Partial<PrivacyPolicy>) => apiPost<PrivacyPolicy>('/api/privacy/policy', policy),
  // `Flag` is chosen by the caller and is not checked against the answer at run time.
  retentionFlags: <Flag>() => apiGet<{ flags: readonly Flag[] }>('/api/privacy/retention-flags'),
  runRetentionReview: <Review>() => apiPost<Review>('/api/privacy/retention-review'),
  // `resolution` is free text as far as the type goes, so the compiler will not catch a misspelt
  // value.
  resolveRetentionFlag: (flagId: string, resolution: string) =>
    apiPost<{ ok: true }>(`/api/privacy/retention-flags/${id(flagId)}/resolve`, { resolution }),

  suppliers: () => apiGet<readonly Supplier[]>('/api/suppliers'),
  // Unlike `createCustomer`, this sends no consent field, whether or not a phone is given.
  createSupplier: (displayName: string, phone?: string | null) =>
    apiPost<Supplier>('/api/suppliers', { displayName, phone }),
};
