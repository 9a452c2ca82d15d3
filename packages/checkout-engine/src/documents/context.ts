import type { CountryPack } from '@kavru/domain/country-packs';
import type { Product } from '../catalogue/product-record.ts';
import type { EngineContext } from '../context-types.ts';
import type { Device } from '../devices/identity.ts';
import type { Quote } from '../pricing/quotes.ts';
import type { Draft, ParkBasket } from '../sales/parked-baskets.ts';
import type { Discount, Sale, SaleLineRequest } from '../sales/sale-types.ts';

/** What invoices, quotes and delivery notes are made from. */
export interface SalesDocumentsContext extends EngineContext {
  /** Refuses an unknown, foreign or revoked device. */
  device(deviceId: string, tenantId: string): Device;
  sale(tenantId: string, saleId: string): Sale | null;
  /** Refuses an unknown product and one of another tenant. */
  product(productId: string, tenantId: string): Product;
  /** At the prices that the customer gets, with the rights that the same basket needs at the counter. */
  quote(
    tenantId: string,
    lines: readonly SaleLineRequest[],
    basketDiscount: Discount | null | undefined,
    deviceId: string,
    customerId: string | null | undefined,
    staffId: string,
  ): Quote;
  park(basket: ParkBasket): Draft;
  /** Refuses an unknown customer and one of another tenant. */
  customerExists(customerId: string, tenantId: string): void;
  /** Today, where the shop is. */
  businessDate(tenantId: string): string;
  countryPack(tenantId: string): CountryPack;
}
