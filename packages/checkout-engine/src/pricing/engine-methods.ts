import type { Discount, SaleLineRequest } from '../basket/requests.ts';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext, reads } from '../contexts.ts';
import { localOutletId } from '../lookups.ts';
import { type PricedBasket, type PricingOptions, priceBasket } from './price-basket.ts';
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
    return priceBasket(this.db, { ...opts, tenantId, lines, basketDiscount, at, outletId });
  },
  cafeOrderOutletId: reads(cafeOrderOutletId),

  quote(
    this: CheckoutEngine,
    tenantId: string,
    lines: readonly SaleLineRequest[],
    basketDiscount: Discount | null | undefined,
    opts: QuoteOptions = {},
  ): Quote {
    return quote(engineContext(this), { ...opts, tenantId, lines, basketDiscount });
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
    return quoteWith(this.db, { ...priceOpts, tenantId, lines, basketDiscount, at, outletId });
  },
  quoteCafeOrder(
    this: CheckoutEngine,
    tenantId: string,
    orderId: string,
    opts: CafeOrderQuoteOptions = {},
  ): CafeOrderQuote {
    return quoteCafeOrder(this.db, { ...opts, tenantId, orderId });
  },
};
