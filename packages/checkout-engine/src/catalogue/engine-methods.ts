import { reads, writes, writesWithPauses } from '../contexts.ts';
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
  setTaxCategory: writes(setTaxCategory),
  setTaxCategoryModeRates: writes(setTaxCategoryModeRates),
  listTaxCategories: reads(listTaxCategories),
  upsertTaxCategory: reads(upsertTaxCategory),

  // Categories
  setCategory: writes(setCategory),
  listCategories: reads(listCategories),
  ensureCategory: reads(ensureCategory),

  // Products
  setProduct: writes(setProduct),
  getProduct: reads(getProduct),
  findProductIdBySku: reads(findProductIdBySku),
  listProducts: reads(listProducts),
  listProductsInParts: reads(listProductsInParts),
  upsertProduct: reads(upsertProduct),

  // Product images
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
  listScheduledPrices: reads(listScheduledPrices),

  // What comes from the cloud and from files
  applyCloudCatalogue: writes(applyCloudCatalogue),
  getCatalogueSyncState: reads(getCatalogueSyncState),
  listCatalogueProposals: reads(listCatalogueProposals),
  acknowledgeCatalogueProposal: reads(acknowledgeCatalogueProposal),
  previewProductImport: writesWithPauses(previewProductImport),
  postProductImport: writes(postProductImport),

  // Families
  listFamilies: reads(listFamilies),
  saveFamily: writes(saveFamily),
  assignVariant: writes(assignVariant),
};
