import { Fixed } from '@kavru/decimal/fixed';
import { quantityOf } from '../amounts.ts';
import type { Product } from '../catalogue/product-record.ts';
import { getProduct } from '../catalogue/product-record.ts';
import { isTaxOnTop } from '../catalogue/tax-categories.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';

export interface ShelfLabel
  extends Pick<Product, 'productId' | 'sku' | 'nameFr' | 'nameAr' | 'unit' | 'barcode' | 'unitPrice'> {
  /** Customers pay tax on top of these prices. */
  beforeTax: boolean;
  /** Price of one kilogram or litre. */
  referencePrice: string | null;
  referenceUnit: 'kg' | 'L' | null;
  /** "M / Rouge", or null for a product without variants. */
  variant: string | null;
}

/** One label for each id, in the order given. One unknown product refuses them all. */
export function labelData(db: Db, tenantId: string, productIds: readonly string[]): ShelfLabel[] {
  const scale = moneyScaleIn(db, tenantId);
  return productIds.map((id) => {
    const product = getProduct(db, id, tenantId);
    const { productId, sku, nameFr, nameAr, unit, barcode, unitPrice, variantAttributes } = product;
    return {
      productId,
      sku,
      nameFr,
      nameAr,
      unit,
      barcode,
      unitPrice,
      beforeTax: isTaxOnTop(db, product.taxCategoryId),
      ...referenceOf(product, scale),
      variant: variantAttributes && Object.values(variantAttributes).join(' / '),
    };
  });
}

function referenceOf(
  { unit, unitPrice, contentQty, contentUnit }: Product,
  scale: number,
): Pick<ShelfLabel, 'referencePrice' | 'referenceUnit'> {
  if (unit !== 'piece') return { referencePrice: unitPrice, referenceUnit: unit === 'kg' ? 'kg' : 'L' };
  if (contentQty === null || contentUnit === null) return { referencePrice: null, referenceUnit: null };
  const price = Fixed.fromString(unitPrice, scale).div(quantityOf(contentQty), scale);
  return { referencePrice: price.toString(), referenceUnit: contentUnit };
}
