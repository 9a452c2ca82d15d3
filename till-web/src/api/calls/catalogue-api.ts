import { readCatalogue } from '../read-catalogue.ts';
import type { ImeiOverride, StockAdjustment, StockReceipt } from '../records/stock.ts';
import { call } from '../request.ts';
import type { Fields } from '../routes.ts';

/** An absent field keeps what is stored; `null` clears it. The product is found by its SKU. */
export type ProductEdit = Fields<'POST /api/products'>;

/** The part of `tillApi` about products, stock and serial numbers. */
export const catalogueOperations = {
  catalogue: (all = false) => readCatalogue(all),
  productOfSku: (sku: string) => call('GET /api/products', { sku }),
  saveCategory: (category: Fields<'POST /api/categories'>, requestId?: string) =>
    call('POST /api/categories', category, { requestId }),
  setQuickKeys: (productIds: readonly string[]) => call('POST /api/quick-keys', { productIds }),
  barcodeProfiles: () => call('GET /api/barcode-profiles'),
  saveBarcodeProfile: (profile: Fields<'POST /api/barcode-profiles'>, requestId?: string) =>
    call('POST /api/barcode-profiles', profile, { requestId }),
  scan: (code: string) => call('GET /api/scan', { code }),
  saveProduct: (product: ProductEdit) => call('POST /api/products', product),
  saveTaxCategory: (category: Fields<'POST /api/tax-categories'>) =>
    call('POST /api/tax-categories', category),
  setTaxModeRates: (taxCategoryId: string, rates: Readonly<Record<string, string>> | null) =>
    call('POST /api/tax-categories/:taxCategoryId/mode-rates', { taxCategoryId, rates }),
  importPreview: (csvText: string) =>
    call('POST /api/catalogue/import/preview', { csvText }, { silent: true }),
  importPost: (batchId: string) => call('POST /api/catalogue/import/:batchId/post', { batchId }),

  stockAlerts: () => call('GET /api/stock/alerts'),
  movements: (productId: string) => call('GET /api/stock/:productId/movements', { productId }),
  receiveStock: (receipt: StockReceipt, requestId?: string) =>
    call('POST /api/stock/receive', receipt, { requestId }),
  adjustStock: (adjustment: StockAdjustment, requestId?: string) =>
    call('POST /api/stock/adjust', adjustment, { requestId }),

  productSerials: (productId: string) => call('GET /api/products/:productId/serials', { productId }),
  checkSerial: (productId: string, serial: string) =>
    call('POST /api/serials/check', { productId, serial }, { silent: true }),
  lookupSerials: (q: string) => call('GET /api/serials/lookup', { q }),
  countSerials: (productId: string, serials: readonly string[], note?: string, imeiOverride?: ImeiOverride) =>
    call('POST /api/products/:productId/serial-count', {
      productId,
      serials,
      ...(note && { note }),
      ...(imeiOverride && { imeiOverride }),
    }),
};
