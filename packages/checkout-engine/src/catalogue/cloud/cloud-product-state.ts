import { isFilledText, isTextList, isWholeNumber, membersOf } from '@kavru/domain/json-values';
import { isPlainAmount } from '@kavru/domain/money';
import { IMAGE_HASH_RE } from '@kavru/domain/product-image';
import type { Db } from '../../store/db.ts';
import { givenExtras } from '../product-editor.ts';
import {
  isProductUnit,
  type ProductUnit,
  readableCartonSize,
  readableDecimal,
  type SerialTracking,
} from '../product-record.ts';
import type { SerialSettings } from '../serial-tracking.ts';
import { sellablePrice } from './cloud-price.ts';

// A product in the form in which till and cloud exchange it.

/** The order of the fields is the one in which the audit trail lists what changed. */
export interface ProductState {
  sku: string;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  /** The base price, whatever this outlet sells at. */
  unitPrice: string;
  taxCategoryName: string | null;
  barcode: string | null;
  cartonSize: number | null;
  reorderThreshold: string | null;
  costBasis: string | null;
  active: boolean;
  categoryName: string | null;
  extraBarcodes: readonly string[];
  scaleCode: string | null;
  /** Named also while the picture itself is not on this till yet. */
  imageHash: string | null;
  brand: string | null;
  unitLabel: string | null;
  serialTracking: SerialTracking | null;
  warrantyMonths: number | null;
}

// What the till holds

/** A product of this till with how far the cloud knows it. */
export interface HeldProduct {
  productId: string;
  tenantId: string;
  /** Counts the local changes. Above `syncedRev` the cloud has not ruled on the last one yet. */
  rev: number;
  syncedRev: number;
  /** Null while the cloud has never confirmed the product. */
  cloudVersion: number | null;
  /** Whether the serial settings were changed here and the cloud has not ruled on it yet. */
  hasLocalSerialSettings: boolean;
  state: ProductState;
}

interface HeldRow extends Omit<ProductState, 'active' | 'extraBarcodes'> {
  productId: string;
  tenantId: string;
  rev: number;
  syncedRev: number;
  cloudVersion: number | null;
  serialSettingsLocal: number;
  active: number;
  extraBarcodes: string;
}

const SELECT_HELD = `SELECT p.product_id AS productId, p.tenant_id AS tenantId, p.catalogue_rev AS rev,
    p.catalogue_synced_rev AS syncedRev, p.cloud_version AS cloudVersion,
    p.serial_settings_local AS serialSettingsLocal, p.sku, p.name_fr AS nameFr, p.name_ar AS nameAr, p.unit,
    p.unit_price AS unitPrice, t.name AS taxCategoryName, p.barcode, p.carton_size AS cartonSize,
    p.reorder_threshold AS reorderThreshold, p.cost_basis AS costBasis, p.active, c.name_fr AS categoryName,
    (SELECT json_group_array(b.barcode ORDER BY b.barcode) FROM product_barcode b
      WHERE b.product_id = p.product_id) AS extraBarcodes,
    p.scale_code AS scaleCode, p.image_hash AS imageHash, p.brand, p.unit_label AS unitLabel,
    p.serial_tracking AS serialTracking, p.warranty_months AS warrantyMonths
  FROM product p LEFT JOIN tax_category t ON t.tax_category_id = p.tax_category_id
    LEFT JOIN category c ON c.category_id = p.category_id`;

const HELD_BY_ID = `${SELECT_HELD} WHERE p.product_id = ?`;

/** Of any tenant: the caller decides what a foreign product means. */
export function heldProduct(db: Db, productId: string): HeldProduct | null {
  const row = db.get<HeldRow>(HELD_BY_ID, productId);
  return row ? toHeldProduct(row) : null;
}

const CHANGED_HERE = `${SELECT_HELD}
  WHERE p.tenant_id = ? AND p.catalogue_rev > p.catalogue_synced_rev AND t.tax_category_id IS NOT NULL
  ORDER BY p.rowid LIMIT ?`;

/** The products with a change that the cloud has not ruled on, oldest product first. */
export function locallyChangedProducts(db: Db, tenantId: string, limit: number): HeldProduct[] {
  return db.all<HeldRow>(CHANGED_HERE, tenantId, limit).map(toHeldProduct);
}

function toHeldProduct(row: HeldRow): HeldProduct {
  const { productId, tenantId, rev, syncedRev, cloudVersion, serialSettingsLocal, ...state } = row;
  return {
    productId,
    tenantId,
    rev,
    syncedRev,
    cloudVersion,
    hasLocalSerialSettings: serialSettingsLocal === 1,
    state: {
      ...state,
      active: state.active === 1,
      extraBarcodes: JSON.parse(state.extraBarcodes) as string[],
    },
  };
}

// What the cloud sends

/** The part of a state that decides whether it concerns this till at all. The rest is not checked yet. */
export interface CloudProductHead {
  productId: string;
  sku: string;
  nameFr: string;
  unit: ProductUnit;
  unitPrice: string;
  /** The cloud's version of this product. */
  version: number;
  taxCategoryName?: unknown;
  serialTracking?: unknown;
  warrantyMonths?: unknown;
  updatedBy?: unknown;
}

/** A whole state. Of the fields from `categoryName` on, one that is left out stays as it is on the till. */
export interface CloudProduct extends CloudProductHead {
  nameAr?: string | null;
  barcode?: string | null;
  cartonSize?: unknown;
  reorderThreshold?: unknown;
  costBasis?: unknown;
  active?: unknown;
  categoryName?: string | null;
  extraBarcodes?: string[];
  scaleCode?: string | null;
  imageHash?: string | null;
  brand?: string | null;
  unitLabel?: string | null;
}

export function assertCloudProductHead(entry: unknown): asserts entry is CloudProductHead {
  const { productId, sku, nameFr, unit, unitPrice, version } = membersOf(entry);
  if (![productId, sku, nameFr].every(isFilledText)) {
    throw new RangeError(`malformed cloud catalogue entry ${JSON.stringify(productId)}`);
  }
  const isSellable =
    isProductUnit(unit) && isPlainAmount(unitPrice) && isWholeNumber(version, 1, Number.MAX_SAFE_INTEGER);
  if (!isSellable) throw new RangeError(`malformed cloud catalogue entry ${productId}`);
}

const TEXTS = ['nameAr', 'barcode', 'categoryName', 'scaleCode'] as const;

export function assertCloudProduct(entry: CloudProductHead): asserts entry is CloudProduct {
  const state: Partial<Record<keyof CloudProduct, unknown>> = entry;
  const { extraBarcodes, imageHash } = state;
  const fault =
    (extraBarcodes !== undefined && !isTextList(extraBarcodes) && 'extraBarcodes') ||
    (imageHash != null && !(typeof imageHash === 'string' && IMAGE_HASH_RE.test(imageHash)) && 'imageHash') ||
    TEXTS.find((field) => state[field] != null && typeof state[field] !== 'string');
  if (fault) throw new RangeError(`malformed cloud catalogue entry ${entry.productId} (${fault})`);
}

// From one to the other

/** What a cloud state makes of a product. */
export interface StateChange {
  /** Null for a product that is new on this till. */
  before: ProductState | null;
  after: ProductState;
  /** What the state itself says, without what the till keeps. */
  given: Omit<ProductState, keyof typeof UNSET> & Partial<ProductState>;
}

const UNSET = {
  categoryName: null,
  extraBarcodes: [],
  scaleCode: null,
  imageHash: null,
  brand: null,
  unitLabel: null,
  serialTracking: null,
  warrantyMonths: null,
};

/** `serials` is null when the state says nothing about serial numbers. */
export function stateChange(
  entry: CloudProduct & { taxCategoryName: string },
  before: ProductState | null,
  serials: SerialSettings | null,
  moneyScale: number,
): StateChange {
  const base = {
    sku: entry.sku,
    nameFr: entry.nameFr,
    nameAr: entry.nameAr ?? null,
    unit: entry.unit,
    unitPrice: sellablePrice(entry.unitPrice, moneyScale),
    taxCategoryName: entry.taxCategoryName,
    barcode: entry.barcode?.trim() || null,
    // The product's price and name must reach the counter also when one of these is no number.
    cartonSize: readableCartonSize(entry.cartonSize),
    reorderThreshold: readableDecimal(entry.reorderThreshold),
    costBasis: readableDecimal(entry.costBasis),
    active: entry.active !== false,
  };
  const given = {
    ...base,
    ...givenExtras(entry),
    ...(entry.imageHash !== undefined && { imageHash: entry.imageHash }),
    ...(serials && { serialTracking: serials.tracking, warrantyMonths: serials.warrantyMonths }),
  };
  return { before, after: { ...(before ?? { ...base, ...UNSET }), ...given }, given };
}

/** Each field that differs, as [before, after]. A new product lists them all. */
export function changedFields({ before, after }: Pick<StateChange, 'before' | 'after'>): FieldChanges {
  const old = before && new Map(Object.entries(comparable(before)));
  const changed = Object.entries(comparable(after)).filter(([field, value]) => old?.get(field) !== value);
  return Object.fromEntries(changed.map(([field, value]) => [field, [old?.get(field) ?? null, value]]));
}

export type FieldChanges = Record<string, [before: unknown, after: unknown]>;

function comparable(state: ProductState): Record<string, unknown> {
  return { ...state, extraBarcodes: state.extraBarcodes.join(' ') };
}
