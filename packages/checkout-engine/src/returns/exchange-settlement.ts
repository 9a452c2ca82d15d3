import type { Fixed } from '@kavru/decimal/fixed';
import { smallerOf } from '../amounts.ts';
import type { SaleLineRequest } from '../basket/requests.ts';
import { findCustomerRow } from '../customers/customer-records.ts';
import type { PriceGroup } from '../customers/price-groups.ts';
import { getDevice, type PostingRequest } from '../devices/identity.ts';
import { sumLines } from '../pricing/line-calculation.ts';
import { type PricedBasket, priceBasket } from '../pricing/price-basket.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import type { ReturnLineRequest } from './return-request.ts';

// An exchange and the question what it would come to settle in the same way.

/** What comes back, and what leaves instead. */
export interface GoodsToExchange extends PostingRequest {
  originalSaleId: string;
  businessDate: string;
  reason: string;
  returnLines: ReturnLineRequest[];
  newLines: SaleLineRequest[];
  /** Whose group prices the new goods. Absent it is the earlier sale's customer; null is nobody. */
  priceCustomerId?: string | null | undefined;
}

export function assertGoodsBack({ returnLines }: GoodsToExchange): void {
  if (returnLines.length === 0) throw new RangeError('an exchange needs at least one returned line');
}

const PRICE_CUSTOMER = 'SELECT price_customer_id AS customerId FROM sale WHERE sale_id = ? AND tenant_id = ?';

/** The new goods cost what they would have cost with the first ones. A customer who has left since prices nothing. */
export function exchangePriceCustomer(
  db: Db,
  request: Pick<GoodsToExchange, 'priceCustomerId' | 'originalSaleId' | 'scope'>,
): string | null {
  if (request.priceCustomerId !== undefined) return request.priceCustomerId;
  const { tenantId } = request.scope;
  const earlier = db.get<{ customerId: string | null }>(PRICE_CUSTOMER, request.originalSaleId, tenantId);
  return unlessGone(db, tenantId, earlier?.customerId);
}

/** Null for a customer who has left since. */
export function unlessGone(db: Db, tenantId: string, customerId: string | null | undefined): string | null {
  const customer = customerId ? findCustomerRow(db, customerId) : undefined;
  return customer?.tenant_id === tenantId && customer.active === 1 ? customer.customer_id : null;
}

/** The new goods at the prices of `at`, in milliseconds. */
export function priceNewLines(
  db: Db,
  { scope, deviceId, newLines: lines, businessDate }: GoodsToExchange,
  { priceGroup, at }: { priceGroup: PriceGroup | null; at: number },
): { basket: PricedBasket; total: Fixed } {
  const { tenantId } = scope;
  const { outletId } = getDevice(db, deviceId, tenantId);
  const goods = { tenantId, lines, basketDiscount: null, businessDate, priceGroup };
  const basket = priceBasket(db, { ...goods, at, outletId });
  return { basket, total: sumLines(basket.lines, moneyScaleIn(db, tenantId)).total };
}

export interface ExchangeAmounts {
  /** The part of the refund that can pay for something: neither off the carnet nor in points. */
  refundTotal: string;
  newTotal: string;
  /** What the customer still pays. */
  netDue: string;
  /** What the customer gets out of the drawer. */
  netRefund: string;
}

export interface ExchangeSettlement {
  /** The part of the refund that pays for new goods. */
  applied: Fixed;
  netDue: Fixed;
  amounts: ExchangeAmounts;
}

export function settleExchange(refund: Fixed, newTotal: Fixed): ExchangeSettlement {
  const applied = smallerOf(refund, newTotal);
  const netDue = newTotal.sub(applied);
  return {
    applied,
    netDue,
    amounts: {
      refundTotal: refund.toString(),
      newTotal: newTotal.toString(),
      netDue: netDue.toString(),
      netRefund: refund.sub(applied).toString(),
    },
  };
}
