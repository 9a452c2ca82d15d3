/*
 * Gathers the till's core requests into one object, `tillApi`. The groups for sessions, staff,
 * reports and printing are defined here; those for the catalogue, customers and sales are
 * imported. They are merged by spreading, so of two functions with the same name the later group's
 * would silently win. Print requests get a fresh job id on every call, and downloads are given as
 * addresses.
 */
import { newUuid } from '../../base/new-uuid.ts';
import type { KitchenSettings, PrinterSettings } from '../records/device.ts';
import type { DocumentCopy } from '../records/documents.ts';
import type { MobileMoneyRange } from '../records/reports.ts';
import { addressOf, call } from '../request.ts';
import type { Body } from '../routes.ts';
import { catalogueOperations } from './catalogue-api.ts';
import { customerOperations } from './customer-api.ts';
import { saleOperations } from './sales-api.ts';

/** A new job for each call: asked twice, a receipt prints twice. */
function newJobId(): string {
  return newUuid();
}

const sessionOperations = {
  device: () => call('GET /api/device'),
  // The code is left out when absent or empty, so the body then holds just `staffId` and `pin`.
  login: (staffId: string, pin: string, totpCode?: string) =>
    call('POST /api/login', { staffId, pin, ...(totpCode && { totpCode }) }, { silent: true }),
  logout: () => call('POST /api/logout', {}, { silent: true }),
  me: () => call('GET /api/me'),
  enrollMfa: () => call('POST /api/mfa/enroll'),
  locale: () => call('GET /api/settings/locale'),
  setLocale: (settings: { timeZone?: string; currency?: string }) =>
    call('POST /api/settings/locale', settings),
};

const staffOperations = {
  staff: () => call('GET /api/staff'),
  addStaff: (member: Body<'POST /api/staff'>, requestId?: string) =>
    call('POST /api/staff', member, { requestId }),
  permissions: () => call('GET /api/permissions'),
  resetMfa: (staffId: string) => call('POST /api/staff/:staffId/mfa-reset', { staffId }),
  // `staffId` follows the spread, so the argument settles whose PIN is reset.
  resetStaffPin: (staffId: string, request: { newPin: string; actorPin?: string; actorTotpCode?: string }) =>
    call('POST /api/staff/:staffId/pin', { ...request, staffId }),
  changeOwnPin: (currentPin: string, newPin: string, requestId?: string) =>
    call('POST /api/me/pin', { currentPin, newPin }, { requestId }),
  // Asks for a current one-time code, as `ownerRecoveryCode` does, so the caller has to prompt for
  // it first.
  ownerLinkCode: (totpCode: string) => call('POST /api/owner/link-code', { totpCode }),
  ownerRecoveryCode: (email: string, totpCode: string) =>
    call('POST /api/owner/recovery-code', { email, totpCode }),
};

const reportOperations = {
  dailyReport: (date: string) => call('GET /api/reports/daily', { date }),
  // A provider of `null` becomes `undefined`, which stands for no filter by provider.
  reportsMobileMoney: ({ from, to, provider }: MobileMoneyRange) =>
    call('GET /api/reports/mobile-money', { from, to, provider: provider ?? undefined }),
  /** An address to download from. */
  mobileMoneyExportUrl: (range: MobileMoneyRange & { delimiter?: string }, format?: string) =>
    addressOf('GET /api/reports/mobile-money.csv', {
      from: range.from,
      to: range.to,
      provider: range.provider ?? undefined,
      delimiter: range.delimiter ?? 'semicolon',
      format,
    }),
  matchMobileMoney: (request: MobileMoneyRange & { csvText: string }) => {
    const { from, to, provider, csvText } = request;
    // The fields are picked one by one, so others on `request` are not sent. Here a missing
    // provider is dropped as a key, while the report above passes it as `undefined`.
    const body = { from, to, ...(provider && { provider }), csvText };
    return call('POST /api/reports/mobile-money/match', body, { silent: true });
  },
  audit: (limit = 200) => call('GET /api/audit', { limit }),
  sync: () => call('GET /api/sync'),
  syncNow: () => call('POST /api/sync/now', {}, { silent: true }),
};

const printOperations = {
  printer: () => call('GET /api/printer'),
  printerSettings: () => call('GET /api/settings/printer'),
  savePrinterSettings: (settings: Partial<PrinterSettings>) => call('POST /api/settings/printer', settings),
  // The destination goes into the query and the body stays empty, hence the two separate objects.
  printerTest: (destination?: string) => call('POST /api/printer/test', {}, { query: { destination } }),
  kitchenSettings: () => call('GET /api/settings/kitchen'),
  saveKitchenSettings: (settings: Partial<KitchenSettings>) => call('POST /api/settings/kitchen', settings),
  // Without a `copy` the print is a duplicate, so the caller has to ask for an original. The job
  // id is made inside the function: calling twice makes two jobs, not a repeat of one.
  printSale: (saleId: string, copy: DocumentCopy = 'duplicate') =>
    call('POST /api/sales/:saleId/print', { saleId, copy, jobId: newJobId() }),
  printCreditNote: (returnId: string, copy: DocumentCopy = 'duplicate') =>
    call('POST /api/returns/:returnId/print', { returnId, copy, jobId: newJobId() }),
  printStatement: (customerId: string, from: string, to: string) =>
    call('POST /api/customers/:customerId/statement/print', { customerId, from, to, jobId: newJobId() }),
  printJobs: () => call('GET /api/print-jobs'),
  // Works on the id of an existing job. To print again after a failure, use this and not another
  // `printSale`, which would start a new job.
  retryPrintJob: (jobId: string) => call('POST /api/print-jobs/:jobId/retry', { jobId }),
  cancelPrintJob: (jobId: string) => call('POST /api/print-jobs/:jobId/cancel', { jobId }),
  // Without a sale the body is an empty object, not one with an undefined `saleId`.
  openDrawer: (saleId?: string) => call('POST /api/drawer/open', saleId ? { saleId } : {}, { silent: true }),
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
  // Picks three fields, so that a wider object passed as `range` adds no parameters to the
  // address.
  const { from, to, delimiter } = range;
  // `format` is added only when it is not empty: 'xlsx' gives `format: 'xlsx'`, while '' and
  // `undefined` give no such field.
  return addressOf('GET /api/exports/:file', { file, from, to, delimiter, ...(format && { format }) });
}
