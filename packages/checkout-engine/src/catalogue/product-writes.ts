import { Fixed } from '@kavru/decimal/fixed';
import { BRAND_MAX, UNIT_LABEL_MAX } from '@kavru/domain/input-limits';
import { asText } from '@kavru/domain/json-values';
import { isTooMuch } from '../amounts.ts';
import type { Db } from '../store/db.ts';
import { MAIN_BARCODE } from '../store/speed-indexes.ts';
import { ensureCategory } from './categories.ts';
import { BarcodeInUseError } from './errors.ts';
import type { ProductUnit, SerialTracking } from './product-record.ts';

/** What a product may have beside its base data. A field that is left out stays as it is; null clears it. */
export interface ProductExtras {
  serialTracking?: SerialTracking | null | undefined;
  warrantyMonths?: number | null | undefined;
  brand?: string | null | undefined;
  unitLabel?: string | null | undefined;
  /** A name that the shop does not have yet makes a new category. */
  categoryName?: string | null | undefined;
  scaleCode?: string | null | undefined;
  extraBarcodes?: readonly string[] | undefined;
}

export interface ProductValues extends ProductExtras {
  productId: string;
  tenantId: string;
  sku: string;
  barcode: string | null;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  /** The base price: the record's `unitPrice` may be the outlet's. */
  unitPrice: string;
  taxCategoryId: string;
  active: boolean;
  cartonSize: number | null;
  reorderThreshold: string | null;
  costBasis: string | null;
}

const UPSERT_PRODUCT = `INSERT INTO product (product_id, tenant_id, sku, barcode, name_fr, name_ar, unit, unit_price,
    tax_category_id, active, carton_size, reorder_threshold, cost_basis)
  VALUES (@productId, @tenantId, @sku, @barcode, @nameFr, @nameAr, @unit, @unitPrice,
    @taxCategoryId, @active, @cartonSize, @reorderThreshold, @costBasis)
  ON CONFLICT (product_id) DO UPDATE SET sku = excluded.sku, barcode = excluded.barcode,
    name_fr = excluded.name_fr, name_ar = excluded.name_ar, unit = excluded.unit,
    unit_price = excluded.unit_price, tax_category_id = excluded.tax_category_id, active = excluded.active,
    carton_size = excluded.carton_size, reorder_threshold = excluded.reorder_threshold,
    cost_basis = excluded.cost_basis, catalogue_rev = catalogue_rev + 1`;

/**
 * Writes a product as one local change, which the till then proposes to the cloud. It checks nothing: its callers
 * have, or bring the first products of a new shop. Inside the caller's transaction.
 */
export function upsertProduct(db: Db, product: ProductValues): void {
  db.run(UPSERT_PRODUCT, {
    productId: product.productId,
    tenantId: product.tenantId,
    sku: product.sku,
    barcode: product.barcode,
    nameFr: product.nameFr,
    nameAr: product.nameAr,
    unit: product.unit,
    unitPrice: product.unitPrice,
    taxCategoryId: product.taxCategoryId,
    active: product.active ? 1 : 0,
    cartonSize: product.cartonSize,
    reorderThreshold: product.reorderThreshold,
    costBasis: product.costBasis,
  });
  writeProductExtras(db, product.tenantId, product.productId, product);
}

const SET_SERIAL_TRACKING = 'UPDATE product SET serial_tracking = ? WHERE product_id = ?';
const SET_WARRANTY = 'UPDATE product SET warranty_months = ? WHERE product_id = ?';
const SET_BRAND = 'UPDATE product SET brand = ? WHERE product_id = ?';
const SET_UNIT_LABEL = 'UPDATE product SET unit_label = ? WHERE product_id = ?';
const SET_CATEGORY = 'UPDATE product SET category_id = ? WHERE product_id = ?';
const SET_SCALE_CODE = 'UPDATE product SET scale_code = ? WHERE product_id = ?';
const DELETE_BARCODES = 'DELETE FROM product_barcode WHERE product_id = ?';
const INSERT_BARCODE = 'INSERT INTO product_barcode (tenant_id, barcode, product_id) VALUES (?, ?, ?)';

/** Does not count as a local change by itself. Inside the caller's transaction. */
export function writeProductExtras(db: Db, tenantId: string, productId: string, extras: ProductExtras): void {
  const { serialTracking, warrantyMonths, brand, unitLabel, categoryName, scaleCode, extraBarcodes } = extras;
  if (serialTracking !== undefined) db.run(SET_SERIAL_TRACKING, serialTracking, productId);
  if (warrantyMonths !== undefined) db.run(SET_WARRANTY, warrantyMonths, productId);
  if (brand !== undefined) db.run(SET_BRAND, normaliseBrand(brand), productId);
  if (unitLabel !== undefined) db.run(SET_UNIT_LABEL, normaliseUnitLabel(unitLabel), productId);
  if (categoryName !== undefined) {
    const named = categoryName?.trim();
    db.run(SET_CATEGORY, named ? ensureCategory(db, tenantId, named) : null, productId);
  }
  if (scaleCode !== undefined) db.run(SET_SCALE_CODE, scaleCode?.trim() || null, productId);
  if (extraBarcodes !== undefined) {
    db.run(DELETE_BARCODES, productId);
    for (const barcode of normaliseBarcodes(extraBarcodes))
      db.run(INSERT_BARCODE, tenantId, barcode, productId);
  }
}

// Codes

export interface ProductCodes {
  /** The primary barcode first, then the extra ones. */
  barcodes: readonly string[];
  scaleCode?: string | null | undefined;
}

export interface CodeConflict {
  code: string;
  productId: string | null;
  sku: string;
}

interface CodeHolder {
  productId: string;
  sku: string;
}

const OTHER_WITH_BARCODE = `SELECT product_id AS productId, sku FROM product
  WHERE tenant_id = ? AND barcode IS NOT NULL AND ${MAIN_BARCODE} = ? AND product_id IS NOT ?
  ORDER BY rowid LIMIT 1`;
const OTHER_WITH_EXTRA_BARCODE = `SELECT p.product_id AS productId, p.sku
  FROM product_barcode b JOIN product p ON p.product_id = b.product_id
  WHERE b.tenant_id = ? AND b.barcode = ? AND b.product_id IS NOT ?`;
const OTHER_WITH_SCALE_CODE = `SELECT product_id AS productId, sku FROM product
  WHERE tenant_id = ? AND scale_code = ? AND product_id IS NOT ? ORDER BY rowid LIMIT 1`;

/**
 * The first code that another product bears already, or that stands twice among these. Barcodes are compared with
 * barcodes only, scale codes with scale codes. `productId` is null for a product that does not exist yet.
 */
export function findCodeConflict(
  db: Db,
  tenantId: string,
  productId: string | null,
  codes: ProductCodes,
): CodeConflict | null {
  const seen = new Set<string>();
  for (const code of codes.barcodes) {
    if (seen.has(code)) return { code, productId, sku: '(same product)' };
    seen.add(code);
    const holder =
      db.get<CodeHolder>(OTHER_WITH_BARCODE, tenantId, code, productId) ??
      db.get<CodeHolder>(OTHER_WITH_EXTRA_BARCODE, tenantId, code, productId);
    if (holder) return { code, ...holder };
  }
  const scaleCode = codes.scaleCode?.trim();
  if (!scaleCode) return null;
  const holder = db.get<CodeHolder>(OTHER_WITH_SCALE_CODE, tenantId, scaleCode, productId);
  return holder ? { code: codes.scaleCode!, ...holder } : null;
}

export function assertCodesFree(
  db: Db,
  tenantId: string,
  productId: string | null,
  codes: ProductCodes,
): void {
  const conflict = findCodeConflict(db, tenantId, productId, codes);
  if (conflict) {
    throw new BarcodeInUseError(`code ${conflict.code} already belongs to product ${conflict.sku}`);
  }
}

// Values

export function normaliseBarcodes(codes: readonly unknown[]): string[] {
  return [...new Set(codes.map((code) => asText(code).trim()))].filter((code) => code !== '');
}

export function normaliseBrand(value: unknown): string | null {
  return shortName(value, BRAND_MAX, 'a brand');
}

export function normaliseUnitLabel(value: unknown): string | null {
  return shortName(value, UNIT_LABEL_MAX, 'a unit name');
}

function shortName(value: unknown, limit: number, what: string): string | null {
  const name = typeof value === 'string' ? value.trim().replace(/\s+/g, ' ') : '';
  if (name.length > limit) throw new RangeError(`${what} is at most ${limit} characters`);
  return name === '' ? null : name;
}

/** What keeps a text from being a price or quantity that can be sold; null when nothing does. */
export function decimalFault(what: string, text: string, scale: number): string | null {
  if (!isDecimal(text, scale)) return `${what} is not a valid exact decimal: "${text}"`;
  const value = Fixed.fromString(text, scale);
  if (value.isNegative()) return `${what} cannot be negative: ${text}`;
  return isTooMuch(value) ? `${what} is too large: ${text}` : null;
}

/** With all the decimals of its scale, or null for what is no price or quantity. */
export function canonicalDecimal(text: string, scale: number): string | null {
  return decimalFault('', text, scale) === null ? Fixed.fromString(text, scale).toString() : null;
}

export function isDecimal(text: unknown, scale: number): text is string {
  const literal = typeof text === 'string' ? /^-?[0-9]+(?:\.([0-9]+))?$/.exec(text.trim()) : null;
  return literal !== null && (literal[1]?.length ?? 0) <= scale;
}

/** What a scale prints on its labels to name the product. */
export function isScaleCode(text: string): boolean {
  return /^[0-9]{1,12}$/.test(text);
}
