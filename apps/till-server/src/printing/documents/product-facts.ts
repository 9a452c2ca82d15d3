import type { Product, ProductUnit } from '@kavru/checkout-engine/catalogue/product-record';

/** What the documents read of a catalogue product. */
export type ProductSource = Pick<
  Product,
  'sku' | 'nameFr' | 'nameAr' | 'unit' | 'unitLabel' | 'serialTracking'
>;

export interface ProductFacts {
  nameFr: string;
  nameAr: string | null;
  sku: string | null;
  unit: ProductUnit | null;
  /** The shop's own word for one piece, such as "bouteille". */
  unitLabel?: string;
}

/** A product of another till's sale may be unknown here; its line is then printed under the product's id. */
export function productFacts(productId: string, product: ProductSource | undefined): ProductFacts {
  if (!product) return { nameFr: productId, nameAr: null, sku: null, unit: null };
  const { nameFr, nameAr, sku, unit, unitLabel } = product;
  return { nameFr, nameAr, sku, unit, ...(unit === 'piece' && unitLabel && { unitLabel }) };
}
