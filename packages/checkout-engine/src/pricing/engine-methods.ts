import type { Discount, SaleLineRequest } from '../basket/requests.ts';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { localOutletId } from '../lookups.ts';
import { type PricedBasket, type PricingOptions, priceBasket } from './price-basket.ts';
import {
  type CafeOrderQuote,
  type CafeOrderQuoteOptions,
  type Quote,
  type QuoteOptions,
  quote,
  quoteCafeOrder,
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

  quote(
    this: CheckoutEngine,
    tenantId: string,
    lines: readonly SaleLineRequest[],
    basketDiscount: Discount | null | undefined,
    opts: QuoteOptions = {},
  ): Quote {
    return quote(engineContext(this), { ...opts, tenantId, lines, basketDiscount });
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
