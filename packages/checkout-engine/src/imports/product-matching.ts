import { foldText } from '@kavru/domain/text-folds';
import type { Product } from '../catalogue/product-record.ts';
import type { Db } from '../store/db.ts';

export type KnownProduct = Pick<Product, 'productId' | 'sku' | 'nameFr' | 'nameAr' | 'unit'>;

const PRODUCTS = `SELECT product_id AS productId, sku, name_fr AS nameFr, name_ar AS nameAr, unit
  FROM product WHERE tenant_id = ?`;

/** Archived ones too: a file of the past names them. */
export function knownProducts(db: Db, tenantId: string): KnownProduct[] {
  return db.all<KnownProduct>(PRODUCTS, tenantId);
}

export type ProductFinder = (cell: string) => KnownProduct | undefined;

/** Case counts only between two products that nothing else tells apart. */
export function finderBySku(products: readonly KnownProduct[]): ProductFinder {
  const exact = new Map(products.map((product) => [product.sku, product]));
  const anyCase = new Map(products.map((product) => [product.sku.toLowerCase(), product]));
  return (sku) => (sku === '' ? undefined : (exact.get(sku) ?? anyCase.get(sku.toLowerCase())));
}

/** By the French or the Arabic name. One that two products bear finds neither. */
export function finderByName(products: readonly KnownProduct[]): ProductFinder {
  const byName = new Map<string, KnownProduct | undefined>();
  for (const product of products) {
    for (const name of new Set([foldText(product.nameFr), foldText(product.nameAr ?? '')])) {
      byName.set(name, name === '' || byName.has(name) ? undefined : product);
    }
  }
  return (name) => byName.get(foldText(name));
}
