import { Fixed } from '@kavru/decimal/fixed';
import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import { storedAmount } from '@kavru/domain/money';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { sumOf } from '../amounts.ts';
import { calculationVersionFor } from '../basket/calculation-version.ts';
import { expandOptionIds } from '../basket/option-keys.ts';
import type { SaleRequest, TenderRequest } from '../basket/requests.ts';
import { getCafeSetting } from '../cafe/pack-switch.ts';
import type { EngineContext } from '../context-types.ts';
import { getCustomerBalanceInternal } from '../customers/credit-ledger.ts';
import { getActiveCustomerRow } from '../customers/customer-records.ts';
import { type PriceGroup, ticketPriceGroup } from '../customers/price-groups.ts';
import { getDevice } from '../devices/identity.ts';
import { getLocaleSettings } from '../locale/settings.ts';
import { checkLoyaltyTender, type Redemption } from '../loyalty/redemption.ts';
import type { FrozenOrder } from '../order-book/order-records.ts';
import { type BasketTotals, sumLines } from '../pricing/line-calculation.ts';
import { type PricedBasket, priceBasket } from '../pricing/price-basket.ts';
import { loadSaleRecipePlan, type SaleRecipePlan } from '../recipes/sale-recipes.ts';
import { assertNoDuplicates, type SerialPlan, serialsForLine } from '../serials/line-check.ts';
import { assertInStock } from '../serials/units.ts';
import { assertCreditAllowance } from '../shared-tills/credit-share.ts';
import { isMultiTill } from '../shared-tills/till-count.ts';
import type { Db } from '../store/db.ts';
import {
  CreditCeilingExceededError,
  CustomerRequiredForCreditError,
  NoCreditCeilingError,
  TenderMismatchError,
} from './errors.ts';
import { assertSaleAmounts, type Money } from './sale-request.ts';
import { assertTipCap, type ParsedTip, type Settlement, settleTenders } from './tender-settlement.ts';

/** The café order that a sale pays. */
export interface PaidOrder {
  orderId: string;
  orderNumber: number;
  mode: OrderMode;
  businessDate: string;
  prefix: string | null;
  /** The register that numbered the order; the selling one unless given. */
  registerId?: string;
  /** The order as the guest was told its price: the sale must come to the same. */
  frozen?: FrozenOrder;
  /** Only for a table. */
  check?: {
    tableId: string;
    tableLabel: string | null;
    covers: number | null;
    serverStaffId: string | null;
  };
}

export interface SalePosting {
  request: SaleRequest;
  /** Who the sale is posted as. */
  staffId: string;
  tip: ParsedTip | null;
  /** Only for the new sale of an exchange. */
  link?: { exchangeId: string };
  paidOrder?: PaidOrder;
  /** The instant of the sale in milliseconds, when its caller has priced the basket already; else it is now. */
  at?: number;
}

/** What the tenders add up to. */
export interface PaidAmounts {
  cash: Fixed;
  credit: Fixed;
  points: Fixed;
  /** Terminal, cheque, transfer and mobile money. */
  card: Fixed;
}

/** A sale that passed every check and only has to be written. */
export interface SalePlan {
  at: number;
  postedAt: string;
  money: Money;
  timeZone: string;
  country: string;
  basket: PricedBasket;
  calculationVersion: string;
  /** Null when no line takes its price. */
  priceGroup: PriceGroup | null;
  /** Null on a till that is no café. */
  recipes: SaleRecipePlan | null;
  /** For each line the units that it sells by serial number, or null. */
  serials: (SerialPlan | null)[];
  totals: BasketTotals;
  paid: PaidAmounts;
  settlement: Settlement;
  redemption: Redemption | null;
  /** Several tills share the customer's credit, and this sale takes from this till's part. */
  sharedCredit: boolean;
}

/**
 * Decides everything about a sale before its first row is written. Inside the sale's transaction, since a manager's
 * approval of a points payment is used up here.
 */
export function planSale(ctx: EngineContext, posting: SalePosting): SalePlan {
  const { db } = ctx;
  const { request, staffId, tip } = posting;
  const { tenantId } = request.scope;
  const { currency, moneyScale: scale, timeZone, country } = getLocaleSettings(db, tenantId);
  const money = { currency, scale };
  assertSaleAmounts(request, money);

  const at = posting.at ?? Date.now();
  const { outletId } = getDevice(db, request.deviceId, tenantId);
  const priceGroup = ticketPriceGroup(ctx, tenantId, request.priceCustomerId, staffId);
  const basket = priceBasket(db, {
    tenantId,
    lines: request.lines,
    basketDiscount: request.basketDiscount,
    at,
    outletId,
    businessDate: request.businessDate,
    priceGroup,
    ...(posting.paidOrder && {
      cafeSale: true,
      orderMode: posting.paidOrder.mode,
      frozen: posting.paidOrder.frozen,
    }),
  });
  const recipes = getCafeSetting(db, tenantId).enabled
    ? recipesOf(db, tenantId, basket, Boolean(posting.paidOrder?.frozen))
    : null;
  const serials = planSaleSerials(db, request, basket);
  const totals = sumLines(basket.lines, money.scale);

  return {
    at,
    postedAt: new Date(at).toISOString(),
    money,
    timeZone,
    country,
    basket,
    calculationVersion: calculationVersionFor([...request.lines, ...basket.lines], {
      scale: money.scale,
      groupPriced: basket.groupPriced,
      tip: tip !== null,
      modeRated: basket.modeRated,
    }),
    priceGroup: basket.groupPriced ? priceGroup : null,
    recipes,
    serials,
    totals,
    ...settlePayment(db, posting, totals.total),
  };
}

function recipesOf(db: Db, tenantId: string, { lines }: PricedBasket, frozen: boolean): SaleRecipePlan {
  const productIds = lines.map((line) => line.productId);
  const optionIds = lines.flatMap((line) => expandOptionIds(line.modifiers));
  return loadSaleRecipePlan(db, tenantId, productIds, optionIds, { frozen });
}

/** For each line the units that it sells, checked to be in stock; null for a product without serial numbers. */
function planSaleSerials(
  db: Db,
  { scope, lines }: Pick<SaleRequest, 'scope' | 'lines'>,
  basket: PricedBasket,
): (SerialPlan | null)[] {
  const named = new Map<string, Set<string>>();
  return lines.map(({ productId, serials }, index) => {
    const plan = serialsForLine(db, {
      productId,
      quantity: Fixed.fromString(basket.lines[index]!.quantity, QUANTITY_SCALE),
      serials,
      what: 'a sale line',
    });
    if (!plan) return null;
    const seen = named.get(productId) ?? new Set();
    named.set(productId, seen);
    assertNoDuplicates(plan.serials, seen);
    const { tenantId, outletId } = scope;
    assertInStock(db, { tenantId, outletId, productId, serials: plan.serials });
    return plan;
  });
}

// Payment

type PaymentPlan = Pick<SalePlan, 'paid' | 'settlement' | 'redemption' | 'sharedCredit'>;

/**
 * Too much is refused at once. Too little is refused last: a customer who may not buy on credit or spend points is the
 * better thing to tell the cashier.
 */
function settlePayment(db: Db, { request, staffId, tip }: SalePosting, total: Fixed): PaymentPlan {
  const paid = paidAmounts(request.tenders, total.scale);
  if (tip) assertTipCap(tip.amount, total);
  const { cash, card, credit, points } = paid;
  const settlement = settleTenders({ total, cash, card, credit: credit.add(points), tip });
  if (settlement === 'exceed') throw new TenderMismatchError('tenders exceed amount due');

  const redemption = checkLoyaltyTender(db, request, points, staffId);
  const sharedCredit = !credit.isZero() && assertMayOwe(db, request, credit);
  if (settlement === 'short') {
    const sum = cash.add(credit).add(card).add(points);
    const due = tip ? `${total} + tip ${tip.amount}` : `${total}`;
    throw new TenderMismatchError(`tenders (${sum}) do not cover amount due (${due})`);
  }
  return { paid, settlement, redemption, sharedCredit };
}

export function paidAmounts(tenders: readonly TenderRequest[], scale: number): PaidAmounts {
  const sumBy = (counts: (method: TenderRequest['method']) => boolean): Fixed =>
    sumOf(
      tenders.filter(({ method }) => counts(method)).map(({ amount }) => Fixed.fromString(amount, scale)),
      scale,
    );
  return {
    cash: sumBy((method) => method === 'cash'),
    credit: sumBy((method) => method === 'credit'),
    points: sumBy((method) => method === 'loyalty'),
    card: sumBy((method) => method !== 'cash' && method !== 'credit' && method !== 'loyalty'),
  };
}

/** Refuses a credit sale that the customer may not make, and says whether it takes from this till's share. */
function assertMayOwe(db: Db, { scope, customerId }: SaleRequest, credit: Fixed): boolean {
  const { tenantId } = scope;
  if (!customerId) throw new CustomerRequiredForCreditError('a credit tender requires customerId');
  const { credit_ceiling } = getActiveCustomerRow(db, customerId, tenantId);
  if (credit_ceiling === null) {
    throw new NoCreditCeilingError(
      `customer ${customerId} has no credit ceiling set; an owner/admin must set one first`,
    );
  }
  const ceiling = storedAmount(credit_ceiling, credit.scale);
  const balance = getCustomerBalanceInternal(db, tenantId, customerId).add(credit);
  if (balance.cmp(ceiling) > 0) {
    throw new CreditCeilingExceededError(
      `credit sale of ${credit} would bring customer ${customerId}'s balance to ${balance}, exceeding their ceiling of ${ceiling}`,
    );
  }
  if (!isMultiTill(db, tenantId)) return false;
  assertCreditAllowance(db, tenantId, customerId, credit);
  return true;
}
