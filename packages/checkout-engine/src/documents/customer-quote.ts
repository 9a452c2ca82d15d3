import type { Discount, SaleLineRequest } from '../basket/requests.ts';
import type { Author, EngineContext } from '../context-types.ts';
import { groupPricingCustomer } from '../customers/price-groups.ts';
import { getLocaleSettings } from '../locale/settings.ts';
import { type Quote, quote } from '../pricing/quotes.ts';
import { assertPricingAuthority, assertSaleAmounts } from '../sales/sale-request.ts';

export interface CustomerBasket extends Author {
  customerId: string | null | undefined;
  lines: SaleLineRequest[];
  basketDiscount: Discount | null | undefined;
}

/** At the prices that the customer gets. What could not be sold at the counter by the same person is not offered. */
export function quoteForCustomer(ctx: EngineContext, basket: CustomerBasket): Quote {
  const { db } = ctx;
  const { tenantId, deviceId, staffId, lines, basketDiscount } = basket;
  assertPricingAuthority(ctx, lines, basketDiscount, staffId);
  const { currency, moneyScale: scale } = getLocaleSettings(db, tenantId);
  assertSaleAmounts({ lines, basketDiscount, tenders: [] }, { currency, scale });
  const priceCustomerId = groupPricingCustomer(db, tenantId, basket.customerId);
  return quote(ctx, { tenantId, deviceId, staffId, priceCustomerId, lines, basketDiscount });
}
