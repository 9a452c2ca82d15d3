import type { CartonBreakdown } from '../basket/requests.ts';
import type { CafeLineSnapshot } from '../cafe-menu/line-snapshot.ts';

/** "list" is the group's own price for the product, "percent" its percentage off the shop's price. */
export type GroupPriceKind = 'list' | 'percent';

/**
 * A line with everything that makes up its price. Amounts are text at the money scale; null means "none".
 * The optional fields are left out of lines that they do not concern: receipts, exports and the cloud rely on it.
 */
export interface PricedLine extends Partial<CafeLineSnapshot> {
  /** Empty until the sale is stored. */
  lineId: string;
  productId: string;
  /** With three decimals. */
  quantity: string;
  unitPrice: string;
  /** Without tax. */
  lineSubtotal: string;
  taxCategoryId: string;
  /** As the tax category writes it: "20" stays "20". */
  taxRatePercent: string;
  taxAmount: string;
  /** What the customer pays, tax included. */
  lineTotal: string;
  overrideReason: string | null;
  cartonBreakdown: CartonBreakdown | null;
  discountAmount: string | null;
  discountReason: string | null;
  /** A share of zero is "0.00"; null only where the basket has no manual discount. */
  basketDiscountShare: string | null;
  labelPrice: string | null;
  promotionId: string | null;
  promotionName: string | null;
  promotionDiscount: string | null;
  promotionBasketShare: string | null;
  /** The shop's own price, only on a line sold at the price of a customer group. */
  listUnitPrice?: string;
  groupPriceKind?: GroupPriceKind;
}

/** The promotion that a basket got as a whole. */
export interface BasketPromotion {
  promotionId: string;
  name: string;
  total: string;
}
