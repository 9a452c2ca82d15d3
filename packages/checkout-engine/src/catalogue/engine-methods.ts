import { withContext, withContextAndPauses, withDb } from '../contexts.ts';
import { listBarcodeProfiles, setBarcodeProfile } from './barcode-profiles.ts';
import { ensureCategory, listCategories, setCategory } from './categories.ts';
import { applyCloudCatalogue, getCatalogueSyncState } from './cloud/cloud-catalogue.ts';
import { acknowledgeCatalogueProposal, listCatalogueProposals } from './cloud/cloud-proposals.ts';
import { applyOutletOverrides } from './cloud/outlet-overrides.ts';
import { assignVariant, listFamilies, saveFamily } from './families.ts';
import { postProductImport } from './import/import-posting.ts';
import { previewProductImport } from './import/import-preview.ts';
import { setProduct } from './product-editor.ts';
import {
  getImageBlob,
  getProductImage,
  listMissingProductImages,
  storeProductImage,
} from './product-images.ts';
import { findProductIdBySku, getProduct, listProducts, listProductsInParts } from './product-record.ts';
import { upsertProduct } from './product-writes.ts';
import { listQuickKeys, setQuickKeys } from './quick-keys.ts';
import { resolveScan } from './scan.ts';
import { listScheduledPrices } from './scheduled-prices.ts';
import {
  listTaxCategories,
  setTaxCategory,
  setTaxCategoryModeRates,
  upsertTaxCategory,
} from './tax-categories.ts';

export const catalogueMethods = {
  // Tax categories
  setTaxCategory: withContext(setTaxCategory),
  setTaxCategoryModeRates: withContext(setTaxCategoryModeRates),
  listTaxCategories: withDb(listTaxCategories),
  upsertTaxCategory: withDb(upsertTaxCategory),

  // Categories
  setCategory: withContext(setCategory),
  listCategories: withDb(listCategories),
  ensureCategory: withDb(ensureCategory),

  // Products
  setProduct: withContext(setProduct),
  getProduct: withDb(getProduct),
  findProductIdBySku: withDb(findProductIdBySku),
  listProducts: withDb(listProducts),
  listProductsInParts: withDb(listProductsInParts),
  upsertProduct: withDb(upsertProduct),

  // Product images
  getImageBlob: withDb(getImageBlob),
  getProductImage: withDb(getProductImage),
  storeProductImage: withDb(storeProductImage),
  listMissingProductImages: withDb(listMissingProductImages),

  // Scanning and quick-sale keys
  resolveScan: withDb(resolveScan),
  setBarcodeProfile: withContext(setBarcodeProfile),
  listBarcodeProfiles: withDb(listBarcodeProfiles),
  setQuickKeys: withContext(setQuickKeys),
  listQuickKeys: withDb(listQuickKeys),

  // Prices of the outlet and planned prices
  applyOutletOverrides: withDb(applyOutletOverrides),
  listScheduledPrices: withDb(listScheduledPrices),

  // What comes from the cloud and from files
  applyCloudCatalogue: withContext(applyCloudCatalogue),
  getCatalogueSyncState: withDb(getCatalogueSyncState),
  listCatalogueProposals: withDb(listCatalogueProposals),
  acknowledgeCatalogueProposal: withDb(acknowledgeCatalogueProposal),
  previewProductImport: withContextAndPauses(previewProductImport),
  postProductImport: withContext(postProductImport),

  // Families
  listFamilies: withDb(listFamilies),
  saveFamily: withContext(saveFamily),
  assignVariant: withContext(assignVariant),
};
