import type { SaleLineRequest } from '@kavru/checkout-engine/basket/requests';
import type { SetProduct } from '@kavru/checkout-engine/catalogue/product-editor';
import type { SqlValue } from '@kavru/checkout-engine/store/db';
import { insertRow } from './rows.ts';
import type { TestShop } from './shop.ts';

/** A tax category whose name is its id. */
export function addTax(shop: TestShop, taxCategoryId: string, ratePercent: string, inclusive: boolean): void {
  const { engine, tenantId } = shop;
  const effectiveFrom = '2026-01-01';
  engine.upsertTaxCategory({
    taxCategoryId,
    tenantId,
    name: taxCategoryId,
    ratePercent,
    inclusive,
    effectiveFrom,
  });
}

/** A row of the catalogue as it stands in the database, whatever way it came there. */
export function addProduct(
  shop: TestShop,
  productId: string,
  { unitPrice, ...more }: { unitPrice: string } & Record<string, SqlValue>,
): void {
  insertRow(shop.db, 'product', {
    product_id: productId,
    tenant_id: shop.tenantId,
    sku: `SKU-${productId}`,
    name_fr: productId,
    unit: 'piece',
    unit_price: unitPrice,
    tax_category_id: 'vat20',
    ...more,
  });
}

/** The owner writes a product at the till, which has to have the tax `vat20`. Gives the product's id. */
export function editProduct(shop: TestShop, sku: string, more: Partial<SetProduct> = {}): string {
  const saved = shop.engine.setProduct({
    ...shop.owner,
    sku,
    nameFr: sku,
    unit: 'piece',
    unitPrice: '10.00',
    taxCategoryName: 'vat20',
    ...more,
  });
  return saved.productId;
}

export function addPromotion(shop: TestShop, values: Record<string, SqlValue>): void {
  insertRow(shop.db, 'promotion', {
    tenant_id: shop.tenantId,
    name: 'Promo',
    kind: 'percent_off',
    target_kind: 'all',
    value: '10',
    ...values,
  });
}

/** A line of a basket. */
export const of = (
  productId: string,
  quantity: string,
  more: Partial<SaleLineRequest> = {},
): SaleLineRequest => ({ productId, quantity, ...more });
