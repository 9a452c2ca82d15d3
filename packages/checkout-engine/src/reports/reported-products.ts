import { listProductsInParts, type Product } from '../catalogue/product-record.ts';
import type { Sliced } from '../slices.ts';
import type { Db } from '../store/db.ts';

export type Catalogue = ReadonlyMap<string, Product>;

/** Archived products too: they were sold, and may lie in stock. */
export function* wholeCatalogue(db: Db, tenantId: string): Sliced<Catalogue> {
  const catalogue = new Map<string, Product>();
  for (const part of listProductsInParts(db, tenantId, { includeArchived: true })) {
    for (const product of part) catalogue.set(product.productId, product);
    yield;
  }
  return catalogue;
}

export type ProductLabel = Pick<Product, 'productId' | 'sku' | 'nameFr' | 'nameAr' | 'categoryName'>;

/** A product that the catalogue does not hold goes by its id. */
export function labelOf(catalogue: Catalogue, productId: string): ProductLabel {
  const {
    sku = productId,
    nameFr = productId,
    nameAr = null,
    categoryName = null,
  } = catalogue.get(productId) ?? {};
  return { productId, sku, nameFr, nameAr, categoryName };
}

const LAST_SALE_DATE =
  'SELECT business_date AS date FROM product_last_sale WHERE tenant_id = ? AND product_id = ?';

/** Of all time; null when it was never sold. */
export function lastSaleDate(db: Db, tenantId: string, productId: string): string | null {
  return db.get<{ date: string }>(LAST_SALE_DATE, tenantId, productId)?.date ?? null;
}
