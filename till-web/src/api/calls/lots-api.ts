/*
 * Covers the care of stock beyond plain quantities: lots and their recall, product families, bins,
 * reorder proposals and labels. Its functions send requests through one client that announces
 * changes. `reorderCsvUrl` is the exception: a plain string, built once when the module loads, so
 * it is read and not called.
 */
import { addressOf, tillRequests } from '../request.ts';
import type { Body } from '../routes.ts';

const call = tillRequests({ sessionAware: false, announcing: true });

/** How many days ahead a lot counts as expiring, unless somebody asks for another number. */
export const EXPIRY_DAYS = 30;

/** Lots, families, bins, labels and what to order. */
export const lotsApi = {
  // The default stands in only for `undefined`: without an argument the request asks for '30',
  // while 0 is kept and goes out as '0'.
  lots: (productId: string, within = EXPIRY_DAYS) =>
    call('GET /api/products/:productId/lots', { productId, within: String(within) }),
  expiry: (within = EXPIRY_DAYS) => call('GET /api/stock/expiry', { within: String(within) }),
  recall: (lotId: string, reason: string) => call('POST /api/lots/:lotId/recall', { lotId, reason }),
  // A `lotId` that is not empty decides, and a `lotNumber` beside it is dropped. Otherwise the
  // number is used; with neither, the request still goes out with an empty `lotNumber`.
  recallLookup: ({ lotId, lotNumber = '' }: { lotId?: string; lotNumber?: string }) =>
    lotId ? call('GET /api/lots/recall', { lotId }) : call('GET /api/lots/recall', { lotNumber }),

  /** An absent field stays as it is; an empty text clears it. */
  saveStockSettings: (productId: string, settings: Body<'POST /api/products/:productId/stock-settings'>) =>
    call('POST /api/products/:productId/stock-settings', { ...settings, productId }),
  families: () => call('GET /api/families'),
  saveFamily: (family: Body<'POST /api/families'>, requestId?: string) =>
    call('POST /api/families', family, { requestId }),
  assignVariant: (productId: string, familyId: string | null, attributes: Readonly<Record<string, string>>) =>
    call('POST /api/products/:productId/variant', { productId, familyId, attributes }),
  familyReport: (from: string, to: string) => call('GET /api/reports/families', { from, to }),

  reorder: () => call('GET /api/stock/reorder'),
  reorderCsvUrl: addressOf('GET /api/stock/reorder', { format: 'csv' }),
  bins: () => call('GET /api/stock/bins'),
  setBin: (productId: string, bin: string | null) =>
    call('POST /api/products/:productId/bin', { productId, bin }),

  labelPreview: (productIds: readonly string[]) => call('POST /api/labels/preview', { productIds }),
  printLabels: (productIds: readonly string[], kind: 'shelf' | 'barcode', copies: number) =>
    call('POST /api/labels/print', { productIds, kind, copies }),
};
