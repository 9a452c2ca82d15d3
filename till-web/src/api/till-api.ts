/*
 * Gathers the till's operations into the single object `tillApi`, which pages call instead of
 * writing paths themselves. Four groups are defined here; the catalogue, sales and customer groups
 * come from their own modules. They are merged by spreading, so if two groups used the same name,
 * the later one would silently win. Operations only build a path and a body and leave sending and
 * failures to the request module. The two URL builders send nothing: they return an address for
 * the browser to download.
 */
import type { MobileMoneyProvider } from '@kavru/domain/payment-methods';
import { newUuid } from '../rules/new-uuid.ts';
import { catalogueOperations } from './catalogue-api.ts';
import { customerOperations } from './customer-api.ts';
import type {
  AuditEvent,
  KitchenSettings,
  PrintAnswer,
  PrinterSettings,
  PrinterSummary,
  PrintJob,
  PrintJobsAnswer,
  SyncView,
} from './records/device.ts';
import type { DocumentCopy } from './records/documents.ts';
import type { DailyReport, MobileMoneyRange, MobileMoneyReport, StatementMatch } from './records/reports.ts';
import type {
  DeviceSummary,
  LocaleSettings,
  PermissionsAnswer,
  Role,
  SecondFactorEnrolment,
  SessionSummary,
  StaffMember,
} from './records/session.ts';
import { apiGet, apiPost, queryString } from './request.ts';
import { saleOperations } from './sales-api.ts';

/**
 * Escapes ids for the path, so that a slash or a space in one cannot change which route is
 * addressed.
 */
const id = encodeURIComponent;

/** A new job for each call: asked twice, a receipt prints twice. */
export function newJobId(): string {
  // Called inside each print operation, so calling the operation again after a lost answer makes a
  // new job and may print a second copy.
  return newUuid();
}

const sessionOperations = {
  device: () => apiGet<DeviceSummary>('/api/device'),
  // The code of the second factor is left out when it is empty or missing, so a person without one
  // sends only id and PIN.
  login: (staffId: string, pin: string, totpCode?: string) =>
    apiPost<SessionSummary>('/api/login', { staffId, pin, ...(totpCode && { totpCode }) }, { silent: true }),
  logout: () => apiPost<{ ok: true }>('/api/logout', {}, { silent: true }),
  me: () => apiGet<SessionSummary>('/api/me'),
  enrollMfa: () => apiPost<SecondFactorEnrolment>('/api/mfa/enroll'),
  locale: () => apiGet<LocaleSettings>('/api/settings/locale'),
  // Both fields are optional: one left out is not sent at all.
  setLocale: (settings: { timeZone?: string; currency?: string }) =>
    apiPost<LocaleSettings>('/api/settings/locale', settings),
};

const staffOperations = {
  staff: () => apiGet<readonly StaffMember[]>('/api/staff'),
  // `role` is always sent; `roleId` goes along only when it is given and not empty.
  addStaff: (displayName: string, role: Role, pin: string, roleId?: string) =>
    apiPost<{ staffId: string }>('/api/staff', { displayName, role, pin, ...(roleId && { roleId }) }),
  permissions: () => apiGet<PermissionsAnswer>('/api/permissions'),
  resetMfa: (staffId: string) => apiPost<{ ok: true }>(`/api/staff/${id(staffId)}/mfa-reset`),
  // The PIN and code of the person acting are separate from `newPin`, which is meant for the staff
  // member named in the path.
  resetStaffPin: (staffId: string, request: { newPin: string; actorPin?: string; actorTotpCode?: string }) =>
    apiPost<{ ok: true }>(`/api/staff/${id(staffId)}/pin`, request),
  changeOwnPin: (currentPin: string, newPin: string) =>
    apiPost<{ ok: true }>('/api/me/pin', { currentPin, newPin }),
  ownerLinkCode: (totpCode: string) =>
    apiPost<{ code: string; expiresAt: string; labelsPushed: number }>('/api/owner/link-code', { totpCode }),
  ownerRecoveryCode: (email: string, totpCode: string) =>
    apiPost<{ code: string; expiresAt: string }>('/api/owner/recovery-code', { email, totpCode }),
};

const reportOperations = {
  dailyReport: (date: string) => apiGet<DailyReport>(`/api/reports/daily${queryString({ date })}`),
  // `queryString` skips undefined but would write null as the text "null", so a null provider is
  // turned into undefined first. From 2025-01-01 to 2025-01-31 with no provider gives
  // "?from=2025-01-01&to=2025-01-31".
  reportsMobileMoney: ({ from, to, provider }: MobileMoneyRange) =>
    apiGet<MobileMoneyReport>(
      `/api/reports/mobile-money${queryString({ from, to, provider: provider ?? undefined })}`,
    ),
  /** An address to download from. */
  mobileMoneyExportUrl: (range: MobileMoneyRange & { delimiter?: string }, format?: string) =>
    `/api/reports/mobile-money.csv${queryString({
      from: range.from,
      to: range.to,
      provider: range.provider ?? undefined,
      delimiter: range.delimiter ?? 'semicolon',
      format,
    })}`,
  // A POST because the text of the statement is too large for a query; silent because other
  // screens need not reload after it.
  matchMobileMoney: (request: {
    from: string;
    to: string;
    provider?: MobileMoneyProvider | null;
    csvText: string;
  }) => {
    // Names the fields one by one, so surplus properties of the object passed in are not sent. A
    // null provider is left out.
    const { from, to, provider, csvText } = request;
    const body = { from, to, ...(provider && { provider }), csvText };
    return apiPost<StatementMatch>('/api/reports/mobile-money/match', body, { silent: true });
  },
  // Asks for 200 events unless the caller gives another limit.
  audit: (limit = 200) => apiGet<readonly AuditEvent[]>(`/api/audit${queryString({ limit })}`),
  sync: () => apiGet<SyncView>('/api/sync'),
  // The empty object is there only to reach the third argument, which holds the options.
  syncNow: () => apiPost<{ ok: true }>('/api/sync/now', {}, { silent: true }),
};

const printOperations = {
  printer: () => apiGet<PrinterSummary>('/api/printer'),
  printerSettings: () => apiGet<PrinterSettings>('/api/settings/printer'),
  savePrinterSettings: (settings: Partial<PrinterSettings>) =>
    apiPost<PrinterSettings>('/api/settings/printer', settings),
  // The destination goes into the query although this is a POST: "kitchen:bar" becomes
  // "?destination=kitchen%3Abar". Without one there is no query.
  printerTest: (destination?: string) =>
    apiPost<{ printed: true }>(`/api/printer/test${queryString({ destination })}`),
  kitchenSettings: () => apiGet<KitchenSettings>('/api/settings/kitchen'),
  saveKitchenSettings: (settings: Partial<KitchenSettings>) =>
    apiPost<KitchenSettings>('/api/settings/kitchen', settings),
  // Prints a duplicate unless told otherwise, so a caller that wants another kind of copy must
  // name it.
  printSale: (saleId: string, copy: DocumentCopy = 'duplicate') =>
    apiPost<PrintAnswer>(`/api/sales/${id(saleId)}/print`, { copy, jobId: newJobId() }),
  printCreditNote: (returnId: string, copy: DocumentCopy = 'duplicate') =>
    apiPost<PrintAnswer>(`/api/returns/${id(returnId)}/print`, { copy, jobId: newJobId() }),
  // Sends the period along with the job id, since a statement is defined by its customer and both
  // dates.
  printStatement: (customerId: string, from: string, to: string) =>
    apiPost<PrintAnswer>(`/api/customers/${id(customerId)}/statement/print`, { from, to, jobId: newJobId() }),
  printJobs: () => apiGet<PrintJobsAnswer>('/api/print-jobs'),
  // Names an existing job and creates no new id, unlike the print operations above.
  retryPrintJob: (jobId: string) => apiPost<PrintJob>(`/api/print-jobs/${id(jobId)}/retry`),
  cancelPrintJob: (jobId: string) => apiPost<PrintJob>(`/api/print-jobs/${id(jobId)}/cancel`),
  // Without a sale the body is empty, so the drawer can be opened on its own. Silent, as no data
  // shown elsewhere changes.
  openDrawer: (saleId?: string) =>
    apiPost<{ opened: true }>('/api/drawer/open', saleId ? { saleId } : {}, { silent: true }),
};

/** Every core operation of the engine, one request each. */
export const tillApi = {
  ...sessionOperations,
  ...staffOperations,
  ...catalogueOperations,
  ...saleOperations,
  ...customerOperations,
  ...reportOperations,
  ...printOperations,
};

/** The address of an export to download: "archive.tar", or a kind and ".csv". */
export function exportUrl(
  file: string,
  range: { from: string; to: string; delimiter: string },
  format?: string,
): string {
  // `file` enters the path as it is, while `URLSearchParams` escapes the other values. `format` is
  // added only when given, because `URLSearchParams` would write undefined as the text
  // "undefined".
  const { from, to, delimiter } = range;
  return `/api/exports/${file}?${new URLSearchParams({ from, to, delimiter, ...(format && { format }) })}`;
}
