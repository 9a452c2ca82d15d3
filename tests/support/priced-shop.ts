import type { PricedBasket, PricingOptions } from '@kavru/checkout-engine/pricing/price-basket';
import type { Discount, SaleLineRequest } from '@kavru/checkout-engine/sales/sale-types';
import type { SqlValue } from '@kavru/checkout-engine/store/db';
import { insertRow } from './rows.ts';
import { openTestShop, type TestShop } from './shop.ts';

/** Noon on the wall of a shop in Casablanca, on 15 January 2026. */
export const NOON = Date.parse('2026-01-15T11:00:00Z');

export interface PricedShop extends TestShop {
  /** Prices a basket at `NOON`. */
  price(lines: SaleLineRequest[], basketDiscount?: Discount | null, opts?: PricingOptions): PricedBasket;
}

/** A shop whose products are named by their id and whose prices include 20 % of tax. */
export function openPricedShop(products: Record<string, string> = {}): PricedShop {
  // Every line that a test prices is also worked out again from its parts.
  process.env.KAVRU_ASSERT_PRICING = '1';
  const shop = openTestShop();
  addTax(shop, 'vat20', '20', true);
  for (const [productId, unitPrice] of Object.entries(products)) addProduct(shop, productId, { unitPrice });

  return {
    ...shop,
    price: (lines, basketDiscount, opts) =>
      shop.engine.priceLines(shop.tenantId, lines, basketDiscount, NOON, undefined, opts),
  };
}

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
