import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, writes } from '../contexts.ts';
import { listBarcodeProfiles, setBarcodeProfile } from './barcode-profiles.ts';
import { ensureCategory, findCategoryIdByName, listCategories, setCategory } from './categories.ts';
import { applyCentralPromotionsInTx } from './cloud/central-promotions.ts';
import { applyCloudCatalogue, getCatalogueSyncState } from './cloud/cloud-catalogue.ts';
import { acknowledgeCatalogueProposal, listCatalogueProposals } from './cloud/cloud-proposals.ts';
import { applyOutletOverrides, applyOutletOverridesInTx } from './cloud/outlet-overrides.ts';
import { assignVariant, listFamilies, saveFamily } from './families.ts';
import { postProductImport } from './import/import-posting.ts';
import { previewProductImport } from './import/import-preview.ts';
import { setProduct } from './product-editor.ts';
import {
  getImageBlob,
  getProductImage,
  listMissingProductImages,
  putImageBlob,
  storeProductImage,
} from './product-images.ts';
import {
  findProductIdBySku,
  getProduct,
  listProducts,
  listProductsInParts,
  productCategoryId,
  productsWhere,
} from './product-record.ts';
import { assertCodesFree, findCodeConflict, upsertProduct, writeProductExtras } from './product-writes.ts';
import { listQuickKeys, setQuickKeys } from './quick-keys.ts';
import { resolveScan } from './scan.ts';
import { applyScheduledPricesInTx, dueScheduledPrices, listScheduledPrices } from './scheduled-prices.ts';
import {
  findTaxCategoryIdByName,
  getTaxCategory,
  listTaxCategories,
  type ModeRates,
  normalizeModeRates,
  setTaxCategory,
  setTaxCategoryModeRates,
  upsertTaxCategory,
} from './tax-categories.ts';

export const catalogueMethods = {
  // Tax categories
  setTaxCategory: writes(setTaxCategory),
  setTaxCategoryModeRates: writes(setTaxCategoryModeRates),
  normalizeModeRates(this: CheckoutEngine, rates: unknown, inclusive: boolean): ModeRates | null {
    return normalizeModeRates(rates, inclusive);
  },
  getTaxCategory: reads(getTaxCategory),
  listTaxCategories: reads(listTaxCategories),
  findTaxCategoryIdByName: reads(findTaxCategoryIdByName),
  upsertTaxCategory: reads(upsertTaxCategory),

  // Categories
  setCategory: writes(setCategory),
  listCategories: reads(listCategories),
  findCategoryIdByName: reads(findCategoryIdByName),
  ensureCategory: reads(ensureCategory),

  // Products
  setProduct: writes(setProduct),
  getProduct: reads(getProduct),
  productsWhere: reads(productsWhere),
  listProducts: reads(listProducts),
  listProductsInParts: reads(listProductsInParts),
  findProductIdBySku: reads(findProductIdBySku),
  productCategoryId: reads(productCategoryId),
  upsertProduct: reads(upsertProduct),
  writeProductExtras: reads(writeProductExtras),
  findCodeConflict: reads(findCodeConflict),
  assertCodesFree: reads(assertCodesFree),

  // Product images
  putImageBlob: reads(putImageBlob),
  getImageBlob: reads(getImageBlob),
  getProductImage: reads(getProductImage),
  storeProductImage: reads(storeProductImage),
  listMissingProductImages: reads(listMissingProductImages),

  // Scanning and quick-sale keys
  resolveScan: reads(resolveScan),
  setBarcodeProfile: writes(setBarcodeProfile),
  listBarcodeProfiles: reads(listBarcodeProfiles),
  setQuickKeys: writes(setQuickKeys),
  listQuickKeys: reads(listQuickKeys),

  // Prices of the outlet and planned prices
  applyOutletOverrides: reads(applyOutletOverrides),
  applyOutletOverridesInTx: reads(applyOutletOverridesInTx),
  applyScheduledPricesInTx: reads(applyScheduledPricesInTx),
  dueScheduledPrices: reads((db, tenantId: string, at: number) => dueScheduledPrices(db, tenantId, at)),
  listScheduledPrices: reads(listScheduledPrices),

  // What comes from the cloud and from files
  applyCloudCatalogue: writes(applyCloudCatalogue),
  getCatalogueSyncState: reads(getCatalogueSyncState),
  applyCentralPromotionsInTx: reads(applyCentralPromotionsInTx),
  listCatalogueProposals: reads(listCatalogueProposals),
  acknowledgeCatalogueProposal: reads(acknowledgeCatalogueProposal),
  previewProductImport: writes(previewProductImport),
  postProductImport: writes(postProductImport),

  // Families
  listFamilies: reads(listFamilies),
  saveFamily: writes(saveFamily),
  assignVariant: writes(assignVariant),
};
