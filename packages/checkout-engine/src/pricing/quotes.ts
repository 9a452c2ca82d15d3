import { Fixed } from '@kavru/decimal/fixed';
import { HUNDRED } from '@kavru/domain/percent';
import { RATE_SCALE } from '@kavru/domain/scales';
import type { Discount, SaleLineRequest } from '../basket/requests.ts';
import type { EngineContext } from '../context-types.ts';
import { ticketPriceGroup } from '../customers/price-groups.ts';
import { getDevice } from '../devices/identity.ts';
import { localOutletId } from '../lookups.ts';
import { CafeOrderNotOpenError, CafeOrderPriceChangedError } from '../order-book/order-errors.ts';
import {
  frozenOf,
  linesToAnswerFor,
  loadOrder,
  loadRevision,
  pricingInputs,
} from '../order-book/order-records.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withoutBrokenCombos } from './cafe/combo-instances.ts';
import { assertTakenOverSnapshot } from './cafe/taken-over-orders.ts';
import { sumLines } from './line-calculation.ts';
import { type BasketToPrice, type PricingOptions, priceBasket } from './price-basket.ts';
import type { BasketPromotion, PricedLine } from './priced-line.ts';

/** What a basket would cost if it were sold now. Amounts are text at the money scale. */
export interface Quote {
  lines: PricedLine[];
  subtotal: string;
  taxTotal: string;
  total: string;
  /** Null without a basket discount given by hand. */
  basketDiscountTotal: string | null;
  promotionBasket: BasketPromotion | null;
  /** Only for a customer with an active price group, whether or not it lowers a price here. */
  priceGroup?: { groupId: string; name: string };
}

export interface QuoteOptions {
  /** The asking device: the promotions of its outlet count. */
  deviceId?: string | null | undefined;
  /** Whose group prices apply. */
  priceCustomerId?: string | null | undefined;
  /** Who asks; needed for group prices. */
  staffId?: string | null | undefined;
  at?: number | undefined;
  businessDate?: string | undefined;
  /** The café order that these lines revise: what it holds already need no longer be on sale. */
  cafeOrderId?: string | null | undefined;
  /** The revision of that order which these lines still are. */
  cafeOrderRevision?: number | undefined;
}

export interface BasketToQuote extends QuoteOptions {
  tenantId: string;
  lines: readonly SaleLineRequest[];
  basketDiscount: Discount | null | undefined;
}

export function quote(ctx: EngineContext, p: BasketToQuote): Quote {
  const asSent = quoteAsSent(ctx.db, p);
  if (asSent) return asSent;
  const { tenantId, lines, basketDiscount, businessDate, at = Date.now() } = p;
  const outletId = p.deviceId
    ? getDevice(ctx.db, p.deviceId, tenantId).outletId
    : localOutletId(ctx.db, tenantId);
  const priceGroup = ticketPriceGroup(ctx, tenantId, p.priceCustomerId, p.staffId);
  const result = quoteWith(ctx.db, {
    tenantId,
    lines,
    basketDiscount,
    at,
    outletId,
    businessDate,
    priceGroup,
    ...(p.cafeOrderId ? asRevisionOf(ctx.db, tenantId, p.cafeOrderId, lines) : {}),
  });
  if (!priceGroup) return result;
  return { ...result, priceGroup: { groupId: priceGroup.groupId, name: priceGroup.name } };
}

/**
 * An order that nobody has touched is paid at the prices at which it was sent, whatever has changed since. Null when it
 * must be sent again first, which takes today's prices.
 */
function quoteAsSent(db: Db, p: BasketToQuote): Quote | null {
  const { tenantId, cafeOrderId: orderId, cafeOrderRevision, basketDiscount, at } = p;
  if (!orderId || cafeOrderRevision === undefined) return null;
  const { status, currentRevision } = loadOrder(db, tenantId, orderId);
  if (status !== 'open' || currentRevision !== cafeOrderRevision) return null;
  try {
    return quoteCafeOrder(db, { tenantId, orderId, basketDiscount, at });
  } catch (error) {
    if (error instanceof CafeOrderPriceChangedError) return null;
    throw error;
  }
}

function asRevisionOf(
  db: Db,
  tenantId: string,
  orderId: string,
  lines: readonly SaleLineRequest[],
): PricingOptions & Pick<BasketToPrice, 'lines'> {
  const { status, currentRevision } = loadOrder(db, tenantId, orderId);
  const held = loadRevision(db, orderId, currentRevision).lines.map((line) => line.input);
  const toPrice = (some: readonly SaleLineRequest[]) =>
    status === 'paid' ? withoutBrokenCombos(db, tenantId, some) : some;
  return {
    lines: toPrice(lines),
    validateAvailability: 'added-only',
    baseLines: toPrice(held),
    cafeSale: true,
  };
}

/** Permissions and reasons are not asked for: they belong to the sale, not to the question what it would cost. */
function quoteWith(db: Db, basket: BasketToPrice): Quote {
  for (const { discount } of basket.lines) assertDiscountValue(discount);
  assertDiscountValue(basket.basketDiscount);

  const { lines, basketTotal, promotionBasket } = priceBasket(db, basket);
  const totals = sumLines(lines, moneyScaleIn(db, basket.tenantId));
  return {
    lines,
    subtotal: totals.subtotal.toString(),
    taxTotal: totals.taxTotal.toString(),
    total: totals.total.toString(),
    basketDiscountTotal: basketTotal?.toString() ?? null,
    promotionBasket: promotionBasket && { ...promotionBasket, total: promotionBasket.total.toString() },
  };
}

function assertDiscountValue(discount: Discount | null | undefined): void {
  if (!discount) return;
  const value = Fixed.fromString(discount.value, RATE_SCALE);
  const tooMuch = discount.kind === 'percent' && value.cmp(HUNDRED.rescale(RATE_SCALE)) > 0;
  if (value.isNegative() || tooMuch) throw new RangeError(`invalid discount value ${discount.value}`);
}

export interface CafeOrderQuote extends Quote {
  orderId: string;
  revision: number;
  /** Before promotions and discounts on the whole basket. */
  revisionTotal: string;
  /** Another till gave something on the house: only who may give discounts can take this payment. */
  needsDiscountRight?: true;
}

export interface CafeOrderQuoteOptions {
  basketDiscount?: Discount | null | undefined;
  at?: number | undefined;
}

/** What paying an open café order would charge now. */
export function quoteCafeOrder(
  db: Db,
  p: CafeOrderQuoteOptions & { tenantId: string; orderId: string },
): CafeOrderQuote {
  const { tenantId, orderId, basketDiscount, at = Date.now() } = p;
  const order = loadOrder(db, tenantId, orderId);
  if (order.status !== 'open') throw new CafeOrderNotOpenError(orderId, order.status);
  const revision = loadRevision(db, orderId, order.currentRevision);
  const outletId = cafeOrderOutletId(db, order);
  assertTakenOverSnapshot(db, { order, revision, outletId, at });
  const result = quoteWith(db, {
    tenantId,
    lines: pricingInputs(revision.lines),
    basketDiscount,
    at,
    outletId,
    frozen: frozenOf(order, revision),
    cafeSale: true,
  });
  const needsDiscountRight = linesToAnswerFor(db, order, revision).some(({ discount }) => discount);
  return {
    ...result,
    orderId,
    revision: revision.revision,
    revisionTotal: revision.total,
    ...(needsDiscountRight && { needsDiscountRight }),
  };
}

const DEVICE_ON_THIS_TILL = 'SELECT 1 FROM device_identity WHERE device_id = ? AND tenant_id = ?';

/** A café order keeps the outlet of the till that took it; one that came from another till belongs to this outlet. */
export function cafeOrderOutletId(db: Db, order: { tenantId: string; deviceId: string }): string {
  const { tenantId, deviceId } = order;
  if (db.get(DEVICE_ON_THIS_TILL, deviceId, tenantId)) {
    return getDevice(db, deviceId, tenantId).outletId;
  }
  const outletId = localOutletId(db, tenantId);
  if (outletId === null) throw new Error('no enrolled device on this till');
  return outletId;
}
