import type {
  Discount,
  SaleLineRequest,
  SaleRequest,
  TenderRequest,
} from '@kavru/checkout-engine/basket/requests';
import type { PricedBasket, PricingOptions } from '@kavru/checkout-engine/pricing/price-basket';
import type { Return } from '@kavru/checkout-engine/returns/return-record';
import type { ReturnRequest } from '@kavru/checkout-engine/returns/return-request';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import type { SqlValue } from '@kavru/checkout-engine/store/db';
import { newId } from '@kavru/domain/ids-and-hashes';
import { addProduct, addTax } from './catalogue.ts';
import { insertRow } from './rows.ts';
import { openTestShop, type TestShop } from './shop.ts';

/** Noon on the wall of a shop in Casablanca, on 15 January 2026. */
export const NOON = Date.parse('2026-01-15T11:00:00Z');

/** A line of a sale by its place, and how much of it comes back. */
type Back = readonly [index: number, quantity: string];

export interface SellingShop extends TestShop {
  /** Prices a basket at `NOON`. */
  price(lines: SaleLineRequest[], basketDiscount?: Discount | null, opts?: PricingOptions): PricedBasket;
  saleRequest(lines: SaleLineRequest[], tenders: TenderRequest[], more?: Partial<SaleRequest>): SaleRequest;
  /** The owner sells. */
  sell(lines: SaleLineRequest[], tenders: TenderRequest[], more?: Partial<SaleRequest>): Sale;
  returnRequest(sale: Sale, back: readonly Back[], more?: Partial<ReturnRequest>): ReturnRequest;
  takeBack(sale: Sale, back: readonly Back[], more?: Partial<ReturnRequest>): Return;
}

/**
 * A shop with an open shift that takes tips. Its products are named by their id, and their prices include 20 % of
 * tax. Without another currency it sells in dirhams.
 */
export function openSellingShop(
  products: Record<string, string> = {},
  currency = 'MAD',
  beside?: TestShop,
): SellingShop {
  // Every line that a test prices is also worked out again from its parts.
  process.env.KAVRU_ASSERT_PRICING = '1';
  const shop = openTestShop(beside);
  addTax(shop, 'vat20', '20', true);
  for (const [productId, unitPrice] of Object.entries(products)) addProduct(shop, productId, { unitPrice });
  const { engine, db, tenantId, device, owner } = shop;
  if (currency !== 'MAD') {
    const locale = {
      time_zone: 'Africa/Dakar',
      currency,
      country: 'SN',
      updated_at: '2026-01-05T08:00:00.000Z',
    };
    insertRow(db, 'locale_setting', { tenant_id: tenantId, ...locale });
  }
  engine.openShift({ ...owner, scope: device, openingFloat: '0' });
  engine.setTipSetting({ ...owner, enabled: true });
  const { legalEntityId, outletId, registerId, deviceEpoch } = device;
  const here = {
    scope: { tenantId, legalEntityId, outletId, registerId },
    deviceId: device.deviceId,
    deviceEpoch,
    sessionId: owner.sessionId,
    businessDate: '2026-01-15',
  };

  const saleRequest: SellingShop['saleRequest'] = (lines, tenders, more) => ({
    checkoutId: newId(),
    ...here,
    lines,
    tenders,
    ...more,
  });
  const returnRequest: SellingShop['returnRequest'] = (sale, back, more) => ({
    returnId: newId(),
    originalSaleId: sale.saleId,
    ...here,
    reason: 'trop petit',
    lines: back.map(([index, quantity]) => ({ originalLineId: sale.lines[index]!.lineId, quantity })),
    ...more,
  });
  return {
    ...shop,
    price: (lines, basketDiscount, opts) =>
      engine.priceLines(tenantId, lines, basketDiscount, NOON, undefined, opts),
    saleRequest,
    sell: (lines, tenders, more) => engine.checkout(saleRequest(lines, tenders, more)),
    returnRequest,
    takeBack: (sale, back, more) => engine.returnSale(returnRequest(sale, back, more)),
  };
}

export const cash = (amount: string): TenderRequest => ({ method: 'cash', amount });
export const card = (amount: string): TenderRequest => ({ method: 'external_terminal', amount });
export const credit = (amount: string): TenderRequest => ({ method: 'credit', amount });
export const points = (amount: string): TenderRequest => ({ method: 'loyalty', amount });
export const wave = (amount: string, reference = 'TX 1'): TenderRequest => ({
  method: 'mobile_money',
  amount,
  provider: 'wave',
  reference,
});

export function addCustomer(shop: TestShop, customerId: string, values: Record<string, SqlValue> = {}): void {
  const customer = { customer_id: customerId, tenant_id: shop.tenantId, display_name: customerId, active: 1 };
  insertRow(shop.db, 'customer', { ...customer, ...values });
}

/** Points are earned, one for each unit of money, and ten of them are worth one unit. The customer has some. */
export function usePoints(shop: TestShop, customerId: string, balance: number): void {
  const { engine, db, owner, tenantId } = shop;
  engine.setLoyaltyProgram({ ...owner, enabled: true, pointsPerMad: '1' });
  engine.setLoyaltyRedemption({
    ...owner,
    enabled: true,
    pointsPerMad: '10',
    minPoints: 0,
    maxPerSale: null,
    approvalAbove: null,
  });
  const entry = { tenant_id: tenantId, customer_id: customerId, kind: 'earn', points: balance };
  insertRow(db, 'loyalty_ledger', entry);
}
