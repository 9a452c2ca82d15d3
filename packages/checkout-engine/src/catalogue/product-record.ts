import { isWholeNumber } from '@kavru/domain/json-values';
import { assertSameTenant } from '../input-rules.ts';
import type { Db, SqlParams } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { sellablePrice } from './cloud/cloud-price.ts';
import { ProductNotFoundError } from './errors.ts';
import { type DuePrices, dueScheduledPrices } from './scheduled-prices.ts';

const PRODUCT_UNITS = ['piece', 'kg', 'litre'] as const;
export type ProductUnit = (typeof PRODUCT_UNITS)[number];

export function isProductUnit(value: unknown): value is ProductUnit {
  return PRODUCT_UNITS.some((unit) => unit === value);
}

/** How the units of a product are told apart, where they are. */
export type SerialTracking = 'serial' | 'imei';

/** A product as every reader gets it, at the price this till sells it at. */
export interface Product {
  productId: string;
  tenantId: string;
  sku: string;
  barcode: string | null;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  /** `outletPrice` where there is one, else `basePrice`. */
  unitPrice: string;
  /** The price of every outlet that has none of its own. */
  basePrice: string;
  outletPrice: string | null;
  /** False when this outlet does not sell the product. */
  listed: boolean;
  taxCategoryId: string;
  active: boolean;
  cartonSize: number | null;
  reorderThreshold: string | null;
  costBasis: string | null;
  categoryName: string | null;
  extraBarcodes: string[];
  scaleCode: string | null;
  /** Null also while the picture itself is not on this till yet. */
  imageHash: string | null;
  quickKeyOrder: number | null;
  trackLots: boolean;
  familyId: string | null;
  variantAttributes: Record<string, string> | null;
  stockMin: string | null;
  stockMax: string | null;
  preferredSupplierId: string | null;
  contentQty: string | null;
  contentUnit: 'kg' | 'L' | null;
  // Left out where they are not set.
  brand?: string;
  unitLabel?: string;
  serialTracking?: SerialTracking;
  warrantyMonths?: number;
}

interface ProductRow {
  product_id: string;
  tenant_id: string;
  sku: string;
  barcode: string | null;
  name_fr: string;
  name_ar: string | null;
  unit: ProductUnit;
  unit_price: string;
  tax_category_id: string;
  active: number;
  carton_size: number | null;
  reorder_threshold: string | null;
  cost_basis: string | null;
  scale_code: string | null;
  image_hash: string | null;
  quick_key_order: number | null;
  track_lots: number;
  family_id: string | null;
  variant_attrs: string | null;
  stock_min: string | null;
  stock_max: string | null;
  preferred_supplier_id: string | null;
  content_qty: string | null;
  content_unit: 'kg' | 'L' | null;
  brand: string | null;
  unit_label: string | null;
  serial_tracking: SerialTracking | null;
  warranty_months: number | null;
  category_name: string | null;
  outlet_unit_price: string | null;
  outlet_listed: number | null;
  image_present: number | null;
  foreign_ingredient: number | null;
  extra_barcodes: string;
}

/** How tills number the ingredients of a café. */
export const NUMBERED_INGREDIENT = "sku GLOB 'ING-[0-9]*' AND sku NOT GLOB 'ING-*[^0-9]*'";

/** Of another till's ingredient the cloud tells no more than of an article: that number, and no price. */
const FOREIGN_INGREDIENT_COL = `CASE WHEN ${NUMBERED_INGREDIENT} THEN NOT EXISTS (
  SELECT 1 FROM cafe_ingredient i WHERE i.product_id = p.product_id) END AS foreign_ingredient`;

const OVERRIDE_JOIN = 'LEFT JOIN outlet_product_override o ON o.product_id = p.product_id';
const OVERRIDE_COLS = 'o.unit_price AS outlet_unit_price, o.listed AS outlet_listed';
const IMAGE_PRESENT_COL = `(SELECT 1 FROM product_image i
  WHERE i.tenant_id = p.tenant_id AND i.image_hash = p.image_hash) AS image_present`;

const SELECT_PRODUCTS = `SELECT p.*, c.name_fr AS category_name, ${OVERRIDE_COLS}, ${IMAGE_PRESENT_COL}, ${FOREIGN_INGREDIENT_COL},
    (SELECT json_group_array(b.barcode ORDER BY b.barcode) FROM product_barcode b
      WHERE b.product_id = p.product_id) AS extra_barcodes
  FROM product p LEFT JOIN category c ON c.category_id = p.category_id ${OVERRIDE_JOIN}`;

const PRODUCT_BY_ID = `${SELECT_PRODUCTS} WHERE p.product_id = ?`;

/** The product with the prices in force at `at`, in milliseconds. */
export function getProduct(db: Db, productId: string, tenantId: string, at: number = Date.now()): Product {
  const row = db.get<ProductRow>(PRODUCT_BY_ID, productId);
  if (!row) throw new ProductNotFoundError(`product ${productId} not found`);
  assertSameTenant(row.tenant_id, tenantId, `product ${productId}`);
  const due = dueScheduledPrices(db, tenantId, at, productId);
  return productFromRow(row, due.get(productId), moneyScaleIn(db, tenantId));
}

/**
 * The products of one tenant that meet a condition, at the prices in force now. Condition and order are SQL over
 * `p`, the product, and `o`, this outlet's override of it; values stand in `params`. The number of queries does
 * not depend on the number of products.
 */
export function productsWhere(db: Db, condition: string, params: SqlParams, order: string): Product[] {
  const rows = db.all<ProductRow>(`${SELECT_PRODUCTS} WHERE ${condition} ORDER BY ${order}`, ...params);
  const tenantId = rows[0]?.tenant_id;
  if (tenantId === undefined) return [];
  const due = dueScheduledPrices(db, tenantId, Date.now());
  const scale = moneyScaleIn(db, tenantId);
  return rows.map((row) => productFromRow(row, due.get(row.product_id), scale));
}

export function listProducts(
  db: Db,
  tenantId: string,
  { includeArchived = false }: { includeArchived?: boolean | undefined } = {},
): Product[] {
  const condition = includeArchived ? 'p.tenant_id = ?' : 'p.tenant_id = ? AND p.active = 1';
  return productsWhere(db, condition, [tenantId], 'p.name_fr');
}

const IDS_PER_QUERY = 500;

const ACTIVE_IN_ORDER = 'SELECT product_id FROM product WHERE tenant_id = ? AND active = 1 ORDER BY name_fr';
const ALL_IN_ORDER = 'SELECT product_id FROM product WHERE tenant_id = ? ORDER BY name_fr';

/**
 * The list of `listProducts` in parts. Between two of them the reader can let others have their turn; each is read
 * when it is asked for.
 */
export function* listProductsInParts(
  db: Db,
  tenantId: string,
  { includeArchived = false }: { includeArchived?: boolean | undefined } = {},
): Generator<Product[]> {
  const rows = db.all<{ product_id: string }>(includeArchived ? ALL_IN_ORDER : ACTIVE_IN_ORDER, tenantId);
  const ids = rows.map((row) => row.product_id);
  for (let start = 0; start < ids.length; start += IDS_PER_QUERY) {
    yield productsOfIds(db, tenantId, ids.slice(start, start + IDS_PER_QUERY), 'p.name_fr');
  }
}

/** The products of these ids, as far as they exist, ordered by id within each group of 500. */
export function productsByIds(db: Db, tenantId: string, productIds: readonly string[]): Product[] {
  const found: Product[] = [];
  for (let start = 0; start < productIds.length; start += IDS_PER_QUERY) {
    found.push(
      ...productsOfIds(db, tenantId, productIds.slice(start, start + IDS_PER_QUERY), 'p.product_id'),
    );
  }
  return found;
}

function productsOfIds(db: Db, tenantId: string, ids: readonly string[], order: string): Product[] {
  // The plus keeps SQLite from walking through all products of the tenant instead of looking up the ids.
  const condition = 'p.product_id IN (SELECT value FROM json_each(?)) AND +p.tenant_id = ?';
  return productsWhere(db, condition, [JSON.stringify(ids), tenantId], order);
}

const ID_OF_SKU = 'SELECT product_id FROM product WHERE tenant_id = ? AND sku = ?';

/** Upper and lower case make two SKUs. */
export function findProductIdBySku(db: Db, tenantId: string, sku: string): string | null {
  return db.get<{ product_id: string }>(ID_OF_SKU, tenantId, sku)?.product_id ?? null;
}

const CATEGORY_OF_PRODUCT = 'SELECT category_id FROM product WHERE product_id = ?';

/** The product record names its category; promotions ask for the id. */
export function productCategoryId(db: Db, productId: string): string | null {
  return db.get<{ category_id: string | null }>(CATEGORY_OF_PRODUCT, productId)?.category_id ?? null;
}

const NO_PRICE = /^0+(?:\.0+)?$/;

function productFromRow(row: ProductRow, due: DuePrices | undefined, scale: number): Product {
  const prices = pricesInForce(row, due, scale);
  const isForeignIngredient = row.foreign_ingredient === 1 && NO_PRICE.test(prices.unitPrice);
  return {
    productId: row.product_id,
    tenantId: row.tenant_id,
    sku: row.sku,
    barcode: row.barcode?.trim() || null,
    nameFr: row.name_fr,
    nameAr: row.name_ar,
    unit: row.unit,
    ...prices,
    listed: row.outlet_listed !== 0 && !isForeignIngredient,
    taxCategoryId: row.tax_category_id,
    active: row.active === 1,
    cartonSize: readableCartonSize(row.carton_size),
    reorderThreshold: readableDecimal(row.reorder_threshold),
    costBasis: readableDecimal(row.cost_basis),
    categoryName: row.category_name,
    extraBarcodes: JSON.parse(row.extra_barcodes) as string[],
    scaleCode: row.scale_code,
    imageHash: row.image_present ? row.image_hash : null,
    quickKeyOrder: row.quick_key_order,
    trackLots: row.track_lots === 1,
    familyId: row.family_id,
    variantAttributes: row.variant_attrs === null ? null : JSON.parse(row.variant_attrs),
    stockMin: row.stock_min,
    stockMax: row.stock_max,
    preferredSupplierId: row.preferred_supplier_id,
    contentQty: row.content_qty,
    contentUnit: row.content_unit,
    ...(row.brand !== null && { brand: row.brand }),
    ...(row.unit_label !== null && { unitLabel: row.unit_label }),
    ...(row.serial_tracking !== null && { serialTracking: row.serial_tracking }),
    ...(row.warranty_months !== null && { warrantyMonths: row.warranty_months }),
  };
}

const DECIMAL = /^-?[0-9]{1,12}(?:\.[0-9]+)?$/;

/**
 * A threshold or cost that the cloud or an earlier version wrote. What is no number counts as none: it would make every
 * page fail that lists the product, and with it the one that could correct it.
 */
export function readableDecimal(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : '';
  return DECIMAL.test(text) ? text : null;
}

/** The same for how many units a carton holds. */
export function readableCartonSize(value: unknown): number | null {
  return isWholeNumber(value, 1, Number.MAX_SAFE_INTEGER) ? value : null;
}

/** A price change of the outlet that is due without a price means: back to the base price. */
function pricesInForce(
  row: ProductRow,
  due: DuePrices | undefined,
  scale: number,
): Pick<Product, 'unitPrice' | 'basePrice' | 'outletPrice'> {
  const basePrice = sellablePrice(due?.base ?? row.unit_price, scale);
  const outlet = due?.outlet ? due.outlet.unitPrice : row.outlet_unit_price;
  const outletPrice = outlet === null ? null : sellablePrice(outlet, scale);
  return { unitPrice: outletPrice ?? basePrice, basePrice, outletPrice };
}

const PRODUCT_EXISTS = 'SELECT 1 FROM product WHERE product_id = ? AND tenant_id = ?';

export function productExists(db: Db, tenantId: string, productId: string): boolean {
  return db.get(PRODUCT_EXISTS, productId, tenantId) !== undefined;
}
