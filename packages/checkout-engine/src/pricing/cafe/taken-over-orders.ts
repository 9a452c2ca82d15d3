import { storedAmount } from '@kavru/domain/money';
import { RATE_SCALE } from '@kavru/domain/scales';
import { sumOf } from '../../amounts.ts';
import { CafeOrderPriceChangedError, type PriceChange } from '../../order-book/order-errors.ts';
import {
  type CafeOrder,
  type OrderRevision,
  pricingInputs,
  type RevisionLine,
} from '../../order-book/order-records.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';
import { isDatabaseFailure } from '../../store/transaction.ts';
import { type PricedBasket, priceBasket } from '../price-basket.ts';
import type { PricedLine } from '../priced-line.ts';
import { lineGrossOf } from './line-gross.ts';

interface OrderToPay {
  order: CafeOrder;
  revision: OrderRevision;
  outletId: string;
  /** That of `at` unless given. */
  businessDate?: string;
  at: number;
}

/**
 * An order taken over from another till has prices that this till never worked out. They are charged only when this
 * till comes to the same. The till's own orders keep their prices whatever the catalogue says.
 */
export function assertTakenOverSnapshot(db: Db, toPay: OrderToPay): void {
  const { order, revision } = toPay;
  if (!order.takenOverAt) return;
  const scale = moneyScaleIn(db, order.tenantId);
  const live = livePrices(db, toPay);
  for (const [index, line] of revision.lines.entries()) {
    const change = changeOf(line, live.lines[index], scale);
    if (change) throw new CafeOrderPriceChangedError(order.orderId, change, index);
  }

  const grosses = revision.lines.map((line) => storedAmount(line.priced.lineGross, scale));
  const { promotion } = revision.pricedBasket;
  const addsUp =
    sameAmount(sumOf(grosses, scale).toString(), revision.total) &&
    promotion?.promotionId === live.promotionBasket?.promotionId &&
    sameAmount(promotion?.discount, live.promotionBasket?.total.toString());
  if (!addsUp) throw new CafeOrderPriceChangedError(order.orderId, 'total');
}

function livePrices(db: Db, { order, revision, outletId, businessDate, at }: OrderToPay): PricedBasket {
  try {
    return priceBasket(db, {
      tenantId: order.tenantId,
      lines: pricingInputs(revision.lines),
      basketDiscount: null,
      at,
      outletId,
      businessDate,
      cafeSale: true,
      validateAvailability: 'none',
    });
  } catch (error) {
    if (isDatabaseFailure(error)) throw error;
    throw new CafeOrderPriceChangedError(order.orderId, 'unit_price');
  }
}

function changeOf(
  { input, combo, priced }: RevisionLine,
  live: PricedLine | undefined,
  scale: number,
): PriceChange | null {
  if (live?.productId !== input.productId) return 'unit_price';
  if (!sameAmount(priced.taxRate, live.taxRatePercent) || priced.taxCategoryId !== live.taxCategoryId)
    return 'tax';
  if (!sameAmount(priced.baseUnitPrice, live.baseUnitPrice ?? live.unitPrice)) return 'unit_price';
  if (!sameAmount(priced.effectiveUnitPrice, live.unitPrice)) return 'unit_price';
  if (combo && !sameAmount(priced.comboShare ?? '0', live.comboShare ?? '0')) return 'combo_share';
  const isSame =
    sameAmount(priced.lineGross, lineGrossOf(live, scale).toString()) &&
    (priced.promotion?.promotionId ?? null) === live.promotionId &&
    sameAmount(priced.promotion?.discount, live.promotionId && (live.promotionDiscount ?? '0'));
  return isSame ? null : 'unit_price';
}

function sameAmount(a: string | null | undefined, b: string | null | undefined): boolean {
  return a && b ? storedAmount(a, RATE_SCALE).eq(storedAmount(b, RATE_SCALE)) : !a && !b;
}
