import type { ProductImage } from '@kavru/domain/product-image';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import type { SqlParams } from '../store/db.ts';
import {
  type BarcodeProfile,
  listBarcodeProfiles,
  type SetBarcodeProfile,
  setBarcodeProfile,
} from './barcode-profiles.ts';
import { catalogueVersion, type StockChange, stockSince } from './catalogue-version.ts';
import {
  type Category,
  ensureCategory,
  findCategoryIdByName,
  listCategories,
  type SetCategory,
  setCategory,
} from './categories.ts';
import { applyOutletOverrides, applyOutletOverridesInTx } from './outlet-overrides.ts';
import { type SavedProduct, type SetProduct, setProduct } from './product-editor.ts';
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
  type Product,
  productCategoryId,
  productsWhere,
} from './product-record.ts';
import {
  assertCodesFree,
  type CodeConflict,
  findCodeConflict,
  type ProductCodes,
  type ProductExtras,
  type ProductValues,
  upsertProduct,
  writeProductExtras,
} from './product-writes.ts';
import { listQuickKeys, type SetQuickKeys, setQuickKeys } from './quick-keys.ts';
import { resolveScan, type ScanResult } from './scan.ts';
import {
  applyScheduledPricesInTx,
  type DuePrices,
  dueScheduledPrices,
  listScheduledPrices,
  type ScheduledPrice,
} from './scheduled-prices.ts';
import { catalogueSyncMethods } from './sync-engine-methods.ts';
import {
  findTaxCategoryIdByName,
  getTaxCategory,
  listTaxCategories,
  type ModeRates,
  normalizeModeRates,
  type SetTaxCategory,
  type SetTaxCategoryModeRates,
  setTaxCategory,
  setTaxCategoryModeRates,
  type TaxCategory,
  upsertTaxCategory,
} from './tax-categories.ts';

export const catalogueMethods = {
  ...catalogueSyncMethods,

  // Tax categories

  setTaxCategory(this: CheckoutEngine, params: SetTaxCategory): Omit<TaxCategory, 'rateByMode'> {
    return setTaxCategory(engineContext(this), params);
  },
  setTaxCategoryModeRates(this: CheckoutEngine, params: SetTaxCategoryModeRates): TaxCategory {
    return setTaxCategoryModeRates(engineContext(this), params);
  },
  normalizeModeRates(this: CheckoutEngine, rates: unknown, inclusive: boolean): ModeRates | null {
    return normalizeModeRates(rates, inclusive);
  },
  getTaxCategory(this: CheckoutEngine, taxCategoryId: string, tenantId: string): TaxCategory {
    return getTaxCategory(this.db, taxCategoryId, tenantId);
  },
  listTaxCategories(this: CheckoutEngine, tenantId: string): TaxCategory[] {
    return listTaxCategories(this.db, tenantId);
  },
  findTaxCategoryIdByName(this: CheckoutEngine, tenantId: string, name: string): string | null {
    return findTaxCategoryIdByName(this.db, tenantId, name);
  },
  upsertTaxCategory(this: CheckoutEngine, category: Omit<TaxCategory, 'rateByMode'>): void {
    upsertTaxCategory(this.db, category);
  },

  // Categories

  setCategory(this: CheckoutEngine, params: SetCategory): Category {
    return setCategory(engineContext(this), params);
  },
  listCategories(this: CheckoutEngine, tenantId: string): Category[] {
    return listCategories(this.db, tenantId);
  },
  findCategoryIdByName(
    this: CheckoutEngine,
    tenantId: string,
    nameFr: string,
    exceptId?: string,
  ): string | null {
    return findCategoryIdByName(this.db, tenantId, nameFr, exceptId);
  },
  ensureCategory(this: CheckoutEngine, tenantId: string, nameFr: string): string {
    return ensureCategory(this.db, tenantId, nameFr);
  },

  // Products

  setProduct(this: CheckoutEngine, params: SetProduct): SavedProduct {
    return setProduct(engineContext(this), params);
  },
  /** The product at the prices in force at `at`, in milliseconds: by default now. */
  getProduct(this: CheckoutEngine, productId: string, tenantId: string, at?: number): Product {
    return getProduct(this.db, productId, tenantId, at);
  },
  productsWhere(this: CheckoutEngine, condition: string, params: SqlParams, order: string): Product[] {
    return productsWhere(this.db, condition, params, order);
  },
  listProducts(this: CheckoutEngine, tenantId: string, options?: { includeArchived?: boolean }): Product[] {
    return listProducts(this.db, tenantId, options);
  },
  listProductsInParts(
    this: CheckoutEngine,
    tenantId: string,
    options?: { includeArchived?: boolean },
  ): Generator<Product[]> {
    return listProductsInParts(this.db, tenantId, options);
  },
  catalogueVersion(this: CheckoutEngine, tenantId: string): string {
    return catalogueVersion(this.db, tenantId);
  },
  stockSince(this: CheckoutEngine, tenantId: string, outletId: string, version: string): StockChange | null {
    return stockSince(this.db, tenantId, outletId, version);
  },
  findProductIdBySku(this: CheckoutEngine, tenantId: string, sku: string): string | null {
    return findProductIdBySku(this.db, tenantId, sku);
  },
  productCategoryId(this: CheckoutEngine, productId: string): string | null {
    return productCategoryId(this.db, productId);
  },
  upsertProduct(this: CheckoutEngine, product: ProductValues): void {
    upsertProduct(this.db, product);
  },
  writeProductExtras(this: CheckoutEngine, tenantId: string, productId: string, extras: ProductExtras): void {
    writeProductExtras(this.db, tenantId, productId, extras);
  },
  findCodeConflict(
    this: CheckoutEngine,
    tenantId: string,
    productId: string | null,
    codes: ProductCodes,
  ): CodeConflict | null {
    return findCodeConflict(this.db, tenantId, productId, codes);
  },
  assertCodesFree(
    this: CheckoutEngine,
    tenantId: string,
    productId: string | null,
    codes: ProductCodes,
  ): void {
    assertCodesFree(this.db, tenantId, productId, codes);
  },

  // Product images

  putImageBlob(this: CheckoutEngine, tenantId: string, image: ProductImage): void {
    putImageBlob(this.db, tenantId, image);
  },
  getImageBlob(this: CheckoutEngine, tenantId: string, hash: string): ProductImage | null {
    return getImageBlob(this.db, tenantId, hash);
  },
  getProductImage(this: CheckoutEngine, tenantId: string, productId: string): ProductImage | null {
    return getProductImage(this.db, tenantId, productId);
  },
  storeProductImage(this: CheckoutEngine, tenantId: string, expectedHash: string, bytes: Uint8Array): void {
    storeProductImage(this.db, tenantId, expectedHash, bytes);
  },
  listMissingProductImages(this: CheckoutEngine, tenantId: string): string[] {
    return listMissingProductImages(this.db, tenantId);
  },

  // Scanning and quick-sale keys

  resolveScan(this: CheckoutEngine, tenantId: string, code: string): ScanResult | null {
    return resolveScan(this.db, tenantId, code);
  },
  setBarcodeProfile(this: CheckoutEngine, params: SetBarcodeProfile): BarcodeProfile {
    return setBarcodeProfile(engineContext(this), params);
  },
  listBarcodeProfiles(this: CheckoutEngine, tenantId: string): BarcodeProfile[] {
    return listBarcodeProfiles(this.db, tenantId);
  },
  setQuickKeys(this: CheckoutEngine, params: SetQuickKeys): void {
    setQuickKeys(engineContext(this), params);
  },
  listQuickKeys(this: CheckoutEngine, tenantId: string): Product[] {
    return listQuickKeys(this.db, tenantId);
  },

  // Prices of the outlet and planned prices

  applyOutletOverrides(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    overrides: readonly unknown[],
  ): number {
    return applyOutletOverrides(this.db, tenantId, deviceId, overrides);
  },
  applyOutletOverridesInTx(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    overrides: readonly unknown[],
  ): number {
    return applyOutletOverridesInTx(this.db, tenantId, deviceId, overrides);
  },
  applyScheduledPricesInTx(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    schedules: readonly unknown[],
  ): number {
    return applyScheduledPricesInTx(this.db, tenantId, deviceId, schedules);
  },
  dueScheduledPrices(this: CheckoutEngine, tenantId: string, at: number): Map<string, DuePrices> {
    return dueScheduledPrices(this.db, tenantId, at);
  },
  listScheduledPrices(
    this: CheckoutEngine,
    tenantId: string,
    opts?: { includeHistory?: boolean; productId?: string },
  ): ScheduledPrice[] {
    return listScheduledPrices(this.db, tenantId, opts);
  },
};
