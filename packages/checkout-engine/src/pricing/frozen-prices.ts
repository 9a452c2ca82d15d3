import { Fixed } from '@kavru/decimal/fixed';
import { RATE_SCALE } from '@kavru/domain/scales';
import { sumOf } from '../amounts.ts';
import type { SaleLineRequest } from '../basket/requests.ts';
import { isDecimal } from '../catalogue/product-writes.ts';
import type { TaxCategory } from '../catalogue/tax-categories.ts';
import { CafeOrderPriceChangedError } from '../order-book/order-errors.ts';
import type { FrozenOrder } from '../order-book/order-records.ts';
import { promotionNameOf } from '../promotions/promotion-record.ts';
import type { Db } from '../store/db.ts';
import { allocateBasketDiscount } from './basket-allocation.ts';
import type { SpreadPromotion } from './price-basket.ts';

// An open café order is paid at the prices it was sent with. They are worked out again from the order, and the
// payment is refused when the result is not what the guest was told.

export function assertOwnLines(frozen: FrozenOrder, lines: readonly SaleLineRequest[]): void {
  const same =
    frozen.lines.length === lines.length &&
    lines.every((line, index) => line.productId === frozen.lines[index]?.input.productId);
  if (!same) throw new Error("frozen pricing needs the revision's own lines");
}

/** Until its first sale a shop may change its currency, and an order may have been sent in the earlier one. */
export function assertFrozenCurrency(frozen: FrozenOrder, scale: number): void {
  const index = frozen.lines.findIndex(({ priced }) => !isDecimal(priced.baseUnitPrice, scale));
  if (index >= 0) throw new CafeOrderPriceChangedError(frozen.orderId, 'unit_price', index);
}

export function assertFrozenTax(frozen: FrozenOrder, lineIndex: number, category: TaxCategory): void {
  const { taxRate, taxInclusive } = frozen.lines[lineIndex]!.priced;
  const rate = Fixed.fromString(category.ratePercent, RATE_SCALE);
  if (category.inclusive !== taxInclusive || !rate.eq(Fixed.fromString(taxRate, RATE_SCALE))) {
    throw new CafeOrderPriceChangedError(frozen.orderId, 'tax', lineIndex);
  }
}

export function assertFrozenUnitPrices(frozen: FrozenOrder, unitPrices: readonly Fixed[]): void {
  for (const [index, unitPrice] of unitPrices.entries()) {
    const sentAt = Fixed.fromString(frozen.lines[index]!.priced.effectiveUnitPrice, unitPrice.scale);
    if (!unitPrice.eq(sentAt)) throw new CafeOrderPriceChangedError(frozen.orderId, 'unit_price', index);
  }
}

/** `comboShares` has null for a line outside a formule. */
export function assertFrozenComboShares(frozen: FrozenOrder, comboShares: readonly (Fixed | null)[]): void {
  for (const [index, share] of comboShares.entries()) {
    const sentWith = frozen.lines[index]!.priced.comboShare;
    if (share && (sentWith === null || !share.eq(Fixed.fromString(sentWith, share.scale)))) {
      throw new CafeOrderPriceChangedError(frozen.orderId, 'combo_share', index);
    }
  }
}

export function assertFrozenTotal(frozen: FrozenOrder, grosses: readonly Fixed[], scale: number): void {
  if (!sumOf(grosses, scale).eq(Fixed.fromString(frozen.total, scale))) {
    throw new CafeOrderPriceChangedError(frozen.orderId, 'total');
  }
}

/** What a promotion took off a line, or off the whole basket. */
export interface AppliedPromotion {
  promotionId: string;
  name: string;
  discount: Fixed;
}

/** The promotions that the order was sent with, whether or not they still run. */
export function frozenLinePromotions(
  db: Db,
  frozen: FrozenOrder,
  scale: number,
): (AppliedPromotion | null)[] {
  return frozen.lines.map(({ priced: { promotion } }) => (promotion ? applied(db, promotion, scale) : null));
}

export function frozenBasketPromotion(
  db: Db,
  frozen: FrozenOrder,
  grosses: readonly Fixed[],
  scale: number,
): SpreadPromotion | null {
  const { promotion } = frozen.pricedBasket;
  if (!promotion) return null;
  const shares = allocateBasketDiscount(grosses, { kind: 'amount', value: promotion.discount }, scale);
  return { promotion: { ...applied(db, promotion, scale), discount: sumOf(shares, scale) }, shares };
}

function applied(
  db: Db,
  promotion: { promotionId: string; discount: string; name?: string | null },
  scale: number,
): AppliedPromotion {
  const { promotionId, discount, name } = promotion;
  return {
    promotionId,
    name: name || promotionNameOf(db, promotionId),
    discount: Fixed.fromString(discount, scale),
  };
}
