import type { Discount, SaleLineRequest } from '../basket/requests.ts';
import type { Author, EngineContext } from '../context-types.ts';
import { groupPricingCustomer } from '../customers/price-groups.ts';
import { type Quote, quote } from '../pricing/quotes.ts';
import { assertPricingAuthority } from '../sales/sale-request.ts';

export interface CustomerBasket extends Author {
  customerId: string | null | undefined;
  lines: readonly SaleLineRequest[];
  basketDiscount: Discount | null | undefined;
}

/** At the prices that the customer gets, with the rights that the same basket needs at the counter. */
export function quoteForCustomer(ctx: EngineContext, basket: CustomerBasket): Quote {
  const { tenantId, deviceId, staffId, lines, basketDiscount } = basket;
  assertPricingAuthority(ctx, lines, basketDiscount, staffId);
  const priceCustomerId = groupPricingCustomer(ctx.db, tenantId, basket.customerId);
  return quote(ctx, { tenantId, deviceId, staffId, priceCustomerId, lines, basketDiscount });
}
