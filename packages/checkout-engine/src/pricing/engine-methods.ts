import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { localOutletId } from '../lookups.ts';
import type { Discount, SaleLineRequest } from '../sales/sale-types.ts';
import type { PricingContext } from './context.ts';
import { type PricedBasket, type PricingOptions, priceBasket } from './price-basket.ts';
import {
  hydratePromotion,
  livePromotions,
  type Promotion,
  type PromotionRow,
  promotionNameOf,
} from './promotion-record.ts';
import {
  type CafeOrderQuote,
  type CafeOrderQuoteOptions,
  cafeOrderOutletId,
  type Quote,
  type QuoteOptions,
  quote,
  quoteCafeOrder,
  quoteWith,
} from './quotes.ts';

export const pricingMethods = {
  pricingCtx(this: CheckoutEngine): PricingContext {
    return { ...engineContext(this), moneyScale: (tenantId) => this.moneyScaleOf(tenantId) };
  },

  /** Prices a basket without selling it. `outletId` is this till's outlet unless given. */
  priceLines(
    this: CheckoutEngine,
    tenantId: string,
    lines: readonly SaleLineRequest[],
    basketDiscount: Discount | null | undefined,
    at: number = Date.now(),
    outletId: string | null = localOutletId(this.db, tenantId),
    opts: PricingOptions = {},
  ): PricedBasket {
    return priceBasket(this.pricingCtx(), { ...opts, tenantId, lines, basketDiscount, at, outletId });
  },
  cafeOrderOutletId(this: CheckoutEngine, order: { tenantId: string; deviceId: string }): string {
    return cafeOrderOutletId(this.pricingCtx(), order);
  },

  quote(
    this: CheckoutEngine,
    tenantId: string,
    lines: readonly SaleLineRequest[],
    basketDiscount: Discount | null | undefined,
    opts: QuoteOptions = {},
  ): Quote {
    return quote(this.pricingCtx(), { ...opts, tenantId, lines, basketDiscount });
  },
  quoteWith(
    this: CheckoutEngine,
    tenantId: string,
    lines: readonly SaleLineRequest[],
    basketDiscount: Discount | null | undefined,
    at: number,
    outletId: string | null,
    priceOpts: PricingOptions = {},
  ): Quote {
    return quoteWith(this.pricingCtx(), { ...priceOpts, tenantId, lines, basketDiscount, at, outletId });
  },
  quoteCafeOrder(
    this: CheckoutEngine,
    tenantId: string,
    orderId: string,
    opts: CafeOrderQuoteOptions = {},
  ): CafeOrderQuote {
    return quoteCafeOrder(this.pricingCtx(), { ...opts, tenantId, orderId });
  },

  livePromotions(
    this: CheckoutEngine,
    tenantId: string,
    at: number,
    outletId: string | null | undefined,
  ): Promotion[] {
    return livePromotions(this.db, tenantId, at, outletId ?? null);
  },
  hydratePromotion(this: CheckoutEngine, row: PromotionRow): Promotion {
    return hydratePromotion(row);
  },
  promotionNameOf(this: CheckoutEngine, promotionId: string): string {
    return promotionNameOf(this.db, promotionId);
  },
};
