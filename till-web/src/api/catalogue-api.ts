/*
 * Turns product, stock and serial-number actions into calls to the local `/api` routes. Each
 * method builds a path and a body, hands them to `apiGet` or `apiPost` and returns that promise,
 * except `catalogue`, which goes through `readCatalogue`. Nothing is kept between calls, so a
 * caller that needs fresh data after a save must read it again or use the answer.
 */
import { readCatalogue } from './read-catalogue.ts';
import type {
  BarcodeProfile,
  Category,
  ImportPreview,
  Product,
  ProductUnit,
  ScanResult,
  SerialKind,
  TaxCategory,
} from './records/catalogue.ts';
import type {
  ImeiOverride,
  PostedMovement,
  SerialUnit,
  SerialVerdict,
  StockAdjustment,
  StockAlerts,
  StockMovement,
  StockReceipt,
} from './records/stock.ts';
import { apiGet, apiPost, queryString } from './request.ts';

/**
 * Ids go into the path as one segment: `a/b` becomes `a%2Fb` and cannot select another route.
 */
const id = encodeURIComponent;

/** An absent field keeps what is stored; `null` clears it. The product is found by its SKU. */
export interface ProductEdit {
  sku: string;
  nameFr: string;
  nameAr?: string | null;
  unit: ProductUnit;
  /**
   * Amounts are text, so a price such as "12.10" is never rounded as a floating-point number on
   * its way through here.
   */
  unitPrice: string;
  taxCategoryName: string;
  barcode?: string | null;
  costBasis?: string | null;
  cartonSize?: number | string | null;
  reorderThreshold?: string | null;
  active?: boolean;
  categoryName?: string | null;
  extraBarcodes?: readonly string[];
  scaleCode?: string | null;
  brand?: string | null;
  unitLabel?: string | null;
  serialTracking?: SerialKind | null;
  warrantyMonths?: number | string | null;
  /** A data URL sets the photo, `null` removes it. */
  image?: string | null;
}

/** The part of `tillApi` about products, stock and serial numbers. */
export const catalogueOperations = {
  catalogue: (all = false) => readCatalogue(all),
  saveCategory: (
    category: Partial<Pick<Category, 'categoryId' | 'nameAr' | 'sortOrder' | 'active' | 'parentId'>> & {
      nameFr: string;
    },
  ) => apiPost<Category>('/api/categories', category),
  setQuickKeys: (productIds: readonly string[]) =>
    apiPost<{ quickKeys: readonly string[] }>('/api/quick-keys', { productIds }),
  barcodeProfiles: () => apiGet<readonly BarcodeProfile[]>('/api/barcode-profiles'),
  // `profileId` is made optional so that a profile that has no id yet can be sent through the same
  // call.
  saveBarcodeProfile: (profile: Omit<BarcodeProfile, 'profileId'> & { profileId?: string }) =>
    apiPost<BarcodeProfile>('/api/barcode-profiles', profile),
  scan: (code: string) => apiGet<ScanResult>(`/api/scan${queryString({ code })}`),
  saveProduct: (product: ProductEdit) => apiPost<Product>('/api/products', product),
  saveTaxCategory: (category: {
    name: string;
    ratePercent: string;
    inclusive?: boolean;
    effectiveFrom?: string;
  }) => apiPost<TaxCategory>('/api/tax-categories', category),
  // `null` is sent as the value of `rates`, not left out, so it stays distinct from an empty set
  // of rates.
  setTaxModeRates: (taxCategoryId: string, rates: Readonly<Record<string, string>> | null) =>
    apiPost<TaxCategory>(`/api/tax-categories/${id(taxCategoryId)}/mode-rates`, { rates }),
  importPreview: (csvText: string) =>
    apiPost<ImportPreview>('/api/catalogue/import/preview', { csvText }, { silent: true }),
  // Only the batch id is sent; the CSV text given to `importPreview` is not sent again.
  importPost: (batchId: string) => apiPost<{ posted: number }>(`/api/catalogue/import/${id(batchId)}/post`),

  stockAlerts: () => apiGet<StockAlerts>('/api/stock/alerts'),
  movements: (productId: string) =>
    apiGet<{ onHand: string; movements: readonly StockMovement[] }>(`/api/stock/${id(productId)}/movements`),
  receiveStock: (request: StockReceipt) => apiPost<PostedMovement>('/api/stock/receive', request),
  adjustStock: (request: StockAdjustment) => apiPost<PostedMovement>('/api/stock/adjust', request),

  productSerials: (productId: string) =>
    apiGet<{ serials: readonly SerialUnit[]; onHand: string }>(`/api/products/${id(productId)}/serials`),
  checkSerial: (productId: string, serial: string) =>
    apiPost<SerialVerdict>('/api/serials/check', { productId, serial }, { silent: true }),
  // The caller picks `Found`. It exists only at compile time, so a wrong choice is not noticed
  // here when the answer arrives.
  lookupSerials: <Found>(q: string) =>
    apiGet<{ results: readonly Found[]; today: string }>(`/api/serials/lookup${queryString({ q })}`),
  // An empty `note` is falsy and its key is left out: `countSerials('p1', ['A'], '')` sends just
  // `{ serials: ['A'] }`. An empty `serials` list is still sent.
  countSerials: <Count>(
    productId: string,
    serials: readonly string[],
    note?: string,
    imeiOverride?: ImeiOverride,
  ) =>
    apiPost<Count>(`/api/products/${id(productId)}/serial-count`, {
      serials,
      ...(note && { note }),
      ...(imeiOverride && { imeiOverride }),
    }),
};
