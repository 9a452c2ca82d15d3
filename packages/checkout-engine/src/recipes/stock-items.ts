import type { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { compareFrench } from '@kavru/domain/text-order';
import { quantityOfMilli } from '../amounts.ts';
import type { ProductUnit } from '../catalogue/product-record.ts';
import type { Db } from '../store/db.ts';

/** A product as the kitchen's store room sees it. */
export interface StockItem {
  productId: string;
  sku: string;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  active: boolean;
  trackLots: boolean;
  stockMin: string | null;
  /** "archived" was an ingredient once: the flag is never deleted. */
  flag: 'none' | 'ingredient' | 'archived';
  /** Of an ingredient: it is also sold at the till. */
  sellable: boolean;
  hasRecipe: boolean;
  hasFormula: boolean;
}

export type StockItems = ReadonlyMap<string, StockItem>;

type Switch = 'active' | 'trackLots' | 'sellable' | 'hasRecipe' | 'hasFormula';
type ItemRow = Omit<StockItem, Switch> & Record<Switch, number | null>;

/**
 * A list of ids travels as one JSON text, since a statement takes only so many values. `json_each(?) id CROSS JOIN`
 * then makes the list lead, so that not every row of the shop is held against it.
 */
export function idList(ids: Iterable<string>): string {
  return JSON.stringify([...new Set(ids)]);
}

const ITEM_COLUMNS = `p.product_id AS productId, p.sku, p.name_fr AS nameFr, p.name_ar AS nameAr, p.unit, p.active,
  p.track_lots AS trackLots, p.stock_min AS stockMin, i.sellable,
  CASE WHEN i.product_id IS NULL THEN 'none' WHEN i.archived_at IS NULL THEN 'ingredient' ELSE 'archived' END AS flag,
  (SELECT active FROM recipe WHERE product_id = p.product_id) AS hasRecipe,
  (SELECT active FROM cafe_preparation WHERE product_id = p.product_id) AS hasFormula`;

const ITEMS_OF_IDS = `SELECT ${ITEM_COLUMNS} FROM json_each(?) id CROSS JOIN product p ON p.product_id = id.value
  LEFT JOIN cafe_ingredient i ON i.product_id = p.product_id WHERE p.tenant_id = ?`;

/** What is no product of the tenant is not among them. */
export function stockItems(db: Db, tenantId: string, productIds: Iterable<string>): StockItems {
  const rows = db.all<ItemRow>(ITEMS_OF_IDS, idList(productIds), tenantId);
  return new Map(rows.map((row) => [row.productId, toItem(row)]));
}

export function stockItem(db: Db, tenantId: string, productId: unknown): StockItem | undefined {
  return typeof productId === 'string' ? stockItems(db, tenantId, [productId]).get(productId) : undefined;
}

/** The item that a field of a request names, whatever came in that field. */
export function namedItem(items: StockItems, id: unknown): StockItem | undefined {
  return typeof id === 'string' ? items.get(id) : undefined;
}

const FLAGGED = `SELECT ${ITEM_COLUMNS} FROM cafe_ingredient i CROSS JOIN product p ON p.product_id = i.product_id
  WHERE i.tenant_id = ? ORDER BY p.name_fr COLLATE NOCASE, p.sku`;

/** All that is or was an ingredient. */
export function flaggedItems(db: Db, tenantId: string): StockItem[] {
  return db.all<ItemRow>(FLAGGED, tenantId).map(toItem);
}

export function currentIngredients(db: Db, tenantId: string): StockItem[] {
  return flaggedItems(db, tenantId).filter((item) => item.flag === 'ingredient');
}

function toItem(row: ItemRow): StockItem {
  return {
    ...row,
    active: row.active === 1,
    trackLots: row.trackLots === 1,
    sellable: row.sellable === 1,
    hasRecipe: row.hasRecipe === 1,
    hasFormula: row.hasFormula === 1,
  };
}

/** Recipes never pick lots, and a quantity means nothing in another unit than it was written in. */
export function fitsUnit(item: StockItem | undefined, writtenIn: string | null): boolean {
  return item?.flag === 'ingredient' && !item.trackLots && item.unit === writtenIn;
}

export function isKeptFromSale(item: StockItem): boolean {
  return item.flag === 'ingredient' && !item.sellable;
}

// Showing them

/** The screens show thousandths of a kilogram or litre as whole numbers. */
export const DISPLAY_UNITS = { kg: 'g', litre: 'ml', piece: 'pce' } as const;
export type DisplayUnit = (typeof DISPLAY_UNITS)[ProductUnit];

/** French order of names; `tieOf` decides between equal ones. */
export function byFrenchName<Entry extends { nameFr: string }>(tieOf: (entry: Entry) => string) {
  return (a: Entry, b: Entry): number =>
    compareFrench(a.nameFr, b.nameFr) || compareFrench(tieOf(a), tieOf(b));
}

export const byNameAndSku = byFrenchName<{ nameFr: string; sku: string }>((entry) => entry.sku);

// Quantities

export function storedQuantity(text: string): Fixed {
  return storedAmount(text, QUANTITY_SCALE);
}

const ON_HAND = `SELECT s.product_id AS productId, s.on_hand_milli AS milli
  FROM json_each(?) id CROSS JOIN stock_on_hand s ON s.tenant_id = ? AND s.outlet_id = ? AND s.product_id = id.value`;

/** Reads the stock of these products now. One that never moved at the outlet has none. */
export function readOnHand(
  db: Db,
  tenantId: string,
  outletId: string,
  productIds: Iterable<string>,
): (productId: string) => Fixed {
  const rows = db.all<{ productId: string; milli: number }>(ON_HAND, idList(productIds), tenantId, outletId);
  const milli = new Map(rows.map((row) => [row.productId, row.milli]));
  return (productId) => quantityOfMilli(milli.get(productId) ?? 0);
}
