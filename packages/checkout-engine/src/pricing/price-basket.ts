import { Fixed } from '@kavru/decimal/fixed';
import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { sumOf } from '../amounts.ts';
import type { Discount, SaleLineRequest } from '../basket/requests.ts';
import { productCategoryId } from '../catalogue/product-record.ts';
import { CustomerGroupPricingError, type PriceGroup } from '../customers/price-groups.ts';
import { businessDateNow } from '../locale/settings.ts';
import type { FrozenOrder } from '../order-book/order-records.ts';
import { livePromotions, type Promotion } from '../promotions/promotion-record.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { allocateBasketDiscount } from './basket-allocation.ts';
import { frozenCafePlan } from './cafe/frozen-plan.ts';
import {
  type AvailabilityMode,
  assertPricedLineIdentity,
  availabilityFilter,
  buildLineSnapshot,
  type CafePlan,
  planCafePricing,
  startCafePricing,
} from './cafe/pricing-plan.ts';
import {
  type AppliedPromotion,
  assertFrozenComboShares,
  assertFrozenCurrency,
  assertFrozenTotal,
  assertFrozenUnitPrices,
  assertOwnLines,
  frozenBasketPromotion,
  frozenLinePromotions,
} from './frozen-prices.ts';
import { calculateLine, lineBaseGross, lineGrossAfterItemDiscount } from './line-calculation.ts';
import { type PreparedLine, prepareLines } from './prepare-lines.ts';
import type { PricedLine } from './priced-line.ts';
import { chooseBasketPromotion, chooseLinePromotions, type PromotionLine } from './promotions.ts';
import { comboShares, type SellingLine, sellingPrices } from './selling-prices.ts';

export interface PricingOptions {
  /** Whose sold-out marks count; the business date of the pricing instant unless given. */
  businessDate?: string | undefined;
  /** "all" unless given; "added-only" compares with `baseLines`. */
  validateAvailability?: AvailabilityMode | undefined;
  baseLines?: readonly SaleLineRequest[] | undefined;
  /** A café order is priced: its lines are café lines even where they look like any other. */
  cafeSale?: boolean | undefined;
  /** Given when the order is paid. */
  orderMode?: OrderMode | null | undefined;
  /** The order to charge at the prices it was sent with. */
  frozen?: FrozenOrder | null | undefined;
  priceGroup?: PriceGroup | null | undefined;
}

export interface BasketToPrice extends PricingOptions {
  tenantId: string;
  lines: readonly SaleLineRequest[];
  basketDiscount: Discount | null | undefined;
  /** Prices and promotions of this instant, in milliseconds. */
  at: number;
  /** Whose promotions count. */
  outletId: string | null;
}

export interface PricedBasket {
  /** One for each requested line, in the same order. */
  lines: PricedLine[];
  /** What the discount given by hand takes off the basket; null without one. */
  basketTotal: Fixed | null;
  promotionBasket: { promotionId: string; name: string; total: Fixed } | null;
  /** Some line is taxed at the rate of the order mode. */
  modeRated: boolean;
  /** Some line sells at the price of the customer's group. */
  groupPriced: boolean;
}

/** Somebody takes more off by hand than the goods cost, perhaps since an article has left the ticket. */
export class DiscountTooLargeError extends RangeError {
  readonly reason = 'discount_too_large';
}

/** A promotion on the whole basket, with one share for each line. */
export interface SpreadPromotion {
  promotion: AppliedPromotion;
  shares: Fixed[];
}

/**
 * The one place where a basket gets its price: previews, sales, exchanges and café orders all come here. It writes
 * nothing. What is taken off a line comes in this order: promotion, discount by hand, formule, then the line's
 * shares of the basket promotion and of the basket discount by hand.
 */
export function priceBasket(db: Db, p: BasketToPrice): PricedBasket {
  const scale = moneyScaleIn(db, p.tenantId);
  const frozen = p.frozen ?? null;
  if (frozen) {
    assertOwnLines(frozen, p.lines);
    assertFrozenCurrency(frozen, scale);
  }

  const { prepared, plan } = prepareWithCafePlan(db, p, scale);
  if (p.priceGroup && plan?.cafeMode) {
    throw new CustomerGroupPricingError('customer group prices do not apply to café or restaurant orders');
  }
  const lines = sellingPrices(prepared, plan, p.priceGroup ?? null, scale);
  if (frozen) {
    assertFrozenUnitPrices(
      frozen,
      lines.map((line) => line.listPrice),
    );
  }
  const formules = comboShares(lines, plan, scale);
  if (frozen) assertFrozenComboShares(frozen, formules);

  const live = frozen ? [] : livePromotions(db, p.tenantId, p.at, p.outletId);
  const promotions = frozen
    ? frozenLinePromotions(db, frozen, scale)
    : bestLinePromotions(db, live, lines, scale);
  const grosses = lines.map((line, index) => grossOf(line, promotions[index]!, formules[index]!, scale));
  if (frozen) assertFrozenTotal(frozen, grosses, scale);

  const basketPromotion = frozen
    ? frozenBasketPromotion(db, frozen, grosses, scale)
    : bestBasketPromotion(live, lines, grosses, scale);
  const payable = grosses.map((gross, index) =>
    gross.sub(basketPromotion?.shares[index] ?? Fixed.zero(scale)),
  );
  const handShares = p.basketDiscount ? spreadByHand(p.basketDiscount, payable, scale) : null;

  return {
    lines: lines.map((line, index) =>
      pricedLine(line, scale, {
        promotion: promotions[index]!,
        comboShare: formules[index]!,
        promotionBasketShare: basketPromotion?.shares[index] ?? null,
        basketShare: handShares?.[index] ?? null,
        cafeMode: plan?.cafeMode ?? false,
      }),
    ),
    basketTotal: handShares && sumOf(handShares, scale),
    promotionBasket: basketPromotion && {
      promotionId: basketPromotion.promotion.promotionId,
      name: basketPromotion.promotion.name,
      total: basketPromotion.promotion.discount,
    },
    modeRated: lines.some((line) => line.modeRated),
    groupPriced: lines.some((line) => line.groupPrice !== null),
  };
}

/** Looks the lines up and checks them; on a café till it also makes the plan of their options and formules. */
function prepareWithCafePlan(
  db: Db,
  p: BasketToPrice,
  scale: number,
): { prepared: PreparedLine[]; plan: CafePlan | null } {
  const { tenantId, lines, at, orderMode } = p;
  const lookUp = { tenantId, lines, at, scale, orderMode };
  if (p.frozen) {
    const prepared = prepareLines(db, {
      ...lookUp,
      frozen: p.frozen,
      needsAvailability: () => null,
      soldOut: new Set(),
    });
    return { prepared, plan: frozenCafePlan(p.frozen.lines, scale) };
  }
  const mode = p.validateAvailability ?? 'all';
  const start = startCafePricing(db, {
    tenantId,
    lines,
    businessDate: () => p.businessDate ?? businessDateNow(db, tenantId, at),
    mode,
    baseLines: p.baseLines,
  });
  const prepared = prepareLines(db, {
    ...lookUp,
    frozen: null,
    needsAvailability: start?.needsAvailability ?? availabilityFilter(lines, mode, p.baseLines),
    soldOut: start?.soldOut ?? new Set(),
  });
  const plan =
    start && planCafePricing(db, start, { tenantId, lines: prepared, cafeSale: p.cafeSale ?? false, scale });
  return { prepared, plan };
}

function bestLinePromotions(
  db: Db,
  live: readonly Promotion[],
  lines: readonly SellingLine[],
  scale: number,
): (AppliedPromotion | null)[] {
  if (live.length === 0) return lines.map(() => null);
  const candidates = lines.map((line): PromotionLine => {
    const { input, product, cafe } = line;
    return {
      productId: product.productId,
      categoryId: productCategoryId(db, product.productId),
      quantity: Fixed.fromString(input.quantity, QUANTITY_SCALE),
      ...lineBaseGross(line.price, input, scale),
      eligible: input.unitPriceOverride == null && !cafe?.combo && !line.groupPrice,
      labelPriced: Boolean(input.labelPrice),
      ...(cafe?.deltas.length ? { baseUnitPrice: line.basePrice } : {}),
    };
  });
  return chooseLinePromotions(live, candidates, scale).map(
    (chosen) =>
      chosen && {
        promotionId: chosen.promotion.promotionId,
        name: chosen.promotion.name,
        discount: chosen.discount,
      },
  );
}

function grossOf(
  line: SellingLine,
  promotion: AppliedPromotion | null,
  comboShare: Fixed | null,
  scale: number,
): Fixed {
  const discounted = lineGrossAfterItemDiscount(line.price, line.input, promotion?.discount ?? null, scale);
  const gross = comboShare ? discounted.gross.sub(comboShare) : discounted.gross;
  if (discounted.discountAmount && gross.isNegative()) {
    const before = gross.add(discounted.discountAmount);
    throw new DiscountTooLargeError(
      `discount ${discounted.discountAmount} exceeds line gross ${before} for product ${line.product.productId}`,
    );
  }
  return gross;
}

/** Lines at a customer group's price neither count towards a basket promotion nor get a share of it. */
function bestBasketPromotion(
  live: readonly Promotion[],
  lines: readonly SellingLine[],
  grosses: readonly Fixed[],
  scale: number,
): SpreadPromotion | null {
  const countsAt = lines.flatMap((line, index) => (line.groupPrice ? [] : [index]));
  const chosen = chooseBasketPromotion(
    live,
    countsAt.map((index) => grosses[index]!),
    scale,
  );
  if (!chosen) return null;
  const shares = lines.map(() => Fixed.zero(scale));
  for (const [place, index] of countsAt.entries()) shares[index] = chosen.shares[place]!;
  const { promotionId, name } = chosen.promotion;
  return { promotion: { promotionId, name, discount: chosen.total }, shares };
}

function spreadByHand(discount: Discount, payable: readonly Fixed[], scale: number): Fixed[] {
  const basket = sumOf(payable, scale);
  if (discount.kind === 'amount' && Fixed.fromString(discount.value, scale).cmp(basket) > 0) {
    throw new DiscountTooLargeError(
      `basket discount ${discount.value} exceeds the basket's gross ${basket} after item discounts`,
    );
  }
  return allocateBasketDiscount(payable, discount, scale);
}

interface Settled {
  promotion: AppliedPromotion | null;
  comboShare: Fixed | null;
  promotionBasketShare: Fixed | null;
  basketShare: Fixed | null;
  /** The line keeps what a café order needs to remember. */
  cafeMode: boolean;
}

function pricedLine(line: SellingLine, scale: number, settled: Settled): PricedLine {
  const { input, taxCategory, groupPrice, cafe } = line;
  const { promotion, comboShare, promotionBasketShare, basketShare, cafeMode } = settled;
  const priced = calculateLine({
    product: line.price,
    taxCategory,
    input,
    promotion,
    comboShare,
    // A line without a share of the promotion has null there; a share of the discount by hand is kept even at zero.
    promotionBasketShare: promotionBasketShare?.isZero() ? null : promotionBasketShare,
    basketShare,
    scale,
  });
  if (process.env.KAVRU_ASSERT_PRICING === '1') {
    assertPricedLineIdentity(priced, {
      baseUnitPrice: (groupPrice?.unitPrice ?? line.basePrice).toString(),
      deltas: groupPrice ? [] : (cafe?.deltas ?? []).map(String),
      comboShare: comboShare?.toString() ?? null,
      inclusive: taxCategory.inclusive,
      overridden: input.unitPriceOverride != null,
      scale,
    });
  }
  return {
    ...priced,
    ...(groupPrice ? { listUnitPrice: line.listPrice.toString(), groupPriceKind: groupPrice.kind } : {}),
    ...(cafe && cafeMode ? buildLineSnapshot({ ...cafe, comboShare }, line.basePrice, scale) : {}),
  };
}
