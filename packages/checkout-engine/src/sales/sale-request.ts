/*
 * Turns down a sale request by throwing; the checks return no value, so a caller learns nothing
 * from them but the first refusal. Two entry points divide the work. validateSaleRequest asks
 * about the seller and the moment: rights, reasons, one customer, an open shift. assertSaleAmounts
 * asks about the form of quantities, money and tenders at the currency's scale. The order of the
 * checks decides which error a request with several problems gets.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { BANK_NAME_MAX, TENDER_REFERENCE_MAX } from '@kavru/domain/input-limits';
import { normaliseMobileMoneyReference } from '@kavru/domain/mobile-money-statement';
import { assertMobileMoneyProvider, TENDER_METHODS } from '@kavru/domain/payment-methods';
import { HUNDRED } from '@kavru/domain/percent';
import { QUANTITY_SCALE, RATE_SCALE } from '@kavru/domain/scales';
import { assertQuantityInBounds, boundedAmount } from '../amounts.ts';
import type { Discount, SaleLineRequest, SaleRequest, TenderRequest } from '../basket/requests.ts';
import type { EngineContext } from '../context-types.ts';
import { CustomerGroupPricingError } from '../customers/price-groups.ts';
import { assertYmd } from '../input-rules.ts';
import { requireOpenShift } from '../shifts/open-shift.ts';
import {
  BasketDiscountReasonRequiredError,
  DiscountReasonRequiredError,
  OverrideReasonRequiredError,
} from './errors.ts';

/** What the checks ask of the engine. */
type SellerGate = Pick<EngineContext, 'db' | 'requirePermission'>;

/** Whether this person may sell the basket as it is, here and now. Everything else is checked as it is posted. */
export function validateSaleRequest(ctx: SellerGate, request: SaleRequest, staffId: string): void {
  for (const line of request.lines) {
    // An empty lotId counts as no choice, so the permission is asked only for lines that name a
    // lot.
    if (line.lotId) ctx.requirePermission(staffId, 'sale.lot_choice', 'choose a lot by hand');
  }
  assertPricingAuthority(ctx, request.lines, request.basketDiscount, staffId);
  assertOneTicketCustomer(request);
  // Asked last, so a refused permission, a blank reason or a second customer is reported before a
  // missing shift.
  requireOpenShift(ctx.db, request.scope.tenantId, request.scope.registerId, 'selling');
}

// Prices and discounts given by hand

/** Who changes a price needs the right to do so, and says why. */
export function assertPricingAuthority(
  ctx: SellerGate,
  lines: readonly SaleLineRequest[],
  basketDiscount: Discount | null | undefined,
  staffId: string,
): void {
  for (const { productId, unitPriceOverride, overrideReason } of lines) {
    // Skips null and undefined only. An override of "0" goes on, so giving a line away also needs
    // the permission and a reason.
    if (unitPriceOverride == null) continue;
    ctx.requirePermission(staffId, 'sale.price_override', 'override a line price');
    if (isBlank(overrideReason)) {
      throw new OverrideReasonRequiredError(
        `line for product ${productId} overrides the price but gives no reason — master plan 4.2 requires one`,
      );
    }
  }
  // A second pass, so every price override is judged before the first discount. With a discount
  // lacking its reason on line one and an override lacking its reason on line two, a seller who
  // holds both rights gets the override error.
  for (const { productId, discount } of lines) {
    if (!discount) continue;
    ctx.requirePermission(staffId, 'sale.discount', 'apply a discount');
    if (isBlank(discount.reason)) {
      throw new DiscountReasonRequiredError(
        `line for product ${productId} has a discount but gives no reason — master plan 4.2 requires one`,
      );
    }
    assertDiscountValue(discount, 'discount');
  }
  if (!basketDiscount) return;
  ctx.requirePermission(staffId, 'sale.discount', 'apply a basket discount');
  if (isBlank(basketDiscount.reason)) {
    throw new BasketDiscountReasonRequiredError(
      'a basket discount needs a reason — master plan 4.2 requires one',
    );
  }
  assertDiscountValue(basketDiscount, 'basket discount');
}

function isBlank(reason: string | null | undefined): boolean {
  // A reason of spaces alone trims to an empty string and counts as blank, just like null or
  // undefined.
  return !reason?.trim();
}

function assertDiscountValue({ kind, value }: Discount, what: 'discount' | 'basket discount'): void {
  // Both kinds are parsed at the rate scale here. Whether an amount fits the currency's decimals
  // is checked apart, in assertSaleAmounts, because this function is not given the currency.
  const parsed = Fixed.fromString(value, RATE_SCALE);
  if (parsed.isNegative()) {
    throw new RangeError(`${what} value must be positive (it is subtracted, not added), got ${value}`);
  }
  // HUNDRED is brought to the scale of the parsed value before the two are compared. 100 passes
  // and 101 is refused; a discount of kind amount has no upper limit at this point.
  if (kind === 'percent' && parsed.cmp(HUNDRED.rescale(RATE_SCALE)) > 0) {
    throw new RangeError(`a percent ${what} cannot exceed 100, got ${value}`);
  }
}

/** One person's group prices do not go together with another person's carnet or points. */
export function assertOneTicketCustomer(
  request: Pick<SaleRequest, 'priceCustomerId' | 'customerId' | 'loyaltyCustomerId' | 'tenders'>,
): void {
  // Ids are compared in lower case on both sides, so the same id in other letter case is still the
  // same person. Without group prices there is nothing to compare.
  const ticketCustomer = request.priceCustomerId?.toLowerCase();
  if (!ticketCustomer) return;
  // An id that was not given is never another person.
  const isOther = (customerId: string | null | undefined): boolean =>
    Boolean(customerId) && customerId?.toLowerCase() !== ticketCustomer;
  const onCredit = request.tenders.some((tender) => tender.method === 'credit');
  // The carnet customer counts only when a tender is on credit. With group prices for "a" and
  // customerId "b", a cash sale passes and a credit tender is refused. The loyalty customer is
  // compared whatever the tenders are.
  if ((onCredit && isOther(request.customerId)) || isOther(request.loyaltyCustomerId)) {
    throw new CustomerGroupPricingError(
      "the ticket's customer (group prices), the carnet customer and the loyalty customer must be the same person",
    );
  }
}

// Amounts

export interface Money {
  currency: string;
  /**
   * The most decimals an amount may have: at 2, "12.5" passes and "12.505" does not.
   */
  scale: number;
}

/** The form of every quantity and amount. It opens the posting, so that no way to sell goes around it. */
export function assertSaleAmounts(
  request: Pick<SaleRequest, 'lines' | 'basketDiscount' | 'tenders'>,
  money: Money,
): void {
  const { lines, basketDiscount, tenders } = request;
  // With no lines the loop below would check nothing and let the request through.
  if (lines.length === 0) throw new RangeError('a sale needs at least one line');
  for (const line of lines) assertLineAmounts(line, money);
  // A percent value is a rate and not money, so the currency's scale does not apply to it.
  if (basketDiscount?.kind === 'amount') assertMoneyAtScale(basketDiscount.value, 'basket discount', money);
  for (const tender of tenders) assertTender(tender, money);
}

export function assertLineQuantity(quantity: string): void {
  const sold = Fixed.fromString(quantity, QUANTITY_SCALE);
  // Tested on the parsed number, so "0" and "0.0" are refused alike.
  if (sold.isZero() || sold.isNegative()) {
    throw new RangeError(`a line quantity must be greater than zero, got ${quantity}`);
  }
  assertQuantityInBounds(sold);
}

function assertLineAmounts(line: SaleLineRequest, money: Money): void {
  const { quantity, unitPriceOverride, labelPrice, discount } = line;
  assertLineQuantity(quantity);
  assertMoneyAtScale(unitPriceOverride, 'price override', money);
  assertMoneyAtScale(labelPrice, 'label price', money);
  if (discount?.kind === 'amount') assertMoneyAtScale(discount.value, 'item discount', money);
  // Runs after the decimals check, so an override with too many decimals gets the message that
  // names the currency. Zero is allowed.
  if (
    unitPriceOverride != null &&
    boundedAmount(unitPriceOverride, money.scale, 'price override').isNegative()
  ) {
    throw new RangeError(`a price override cannot be negative, got ${unitPriceOverride}`);
  }
}

function assertTender(tender: TenderRequest, money: Money): void {
  const { method, amount } = tender;
  // The type of method does not exist at run time, so the list is checked before any rule that
  // depends on the method.
  if (!TENDER_METHODS.includes(method)) {
    throw new RangeError(`unknown tender method ${JSON.stringify(method)}`);
  }
  assertMoneyAtScale(amount, `${method} tender`, money);
  if (boundedAmount(amount, money.scale, `${method} tender`).isNegative()) {
    throw new RangeError(`a tender amount cannot be negative, got ${amount} (${method})`);
  }
  assertTenderDetails(tender);
}

/** Names the amount and the currency in the refusal; what is no amount at all is left to the decimal parser. */
function assertMoneyAtScale(value: string | null | undefined, what: string, money: Money): void {
  // Lets optional fields be passed in without a test at each call.
  if (typeof value !== 'string') return;
  // Captures the digits after the point. "12.500" gives "500" and is refused at scale 2, since
  // trailing zeros count. Text that does not match gives an empty fraction and passes on.
  const fraction = /^-?[0-9]+(?:\.([0-9]+))?$/.exec(value.trim())?.[1] ?? '';
  if (fraction.length > money.scale) {
    throw new RangeError(
      `${what}: amount ${value} is not a ${money.currency} amount at scale ${money.scale}`,
    );
  }
}

/** A payment that is looked up later, at the bank or the provider, must say under what. */
export function assertTenderDetails(tender: TenderRequest): void {
  const { method, bank, dueDate, provider } = tender;
  // A reference of spaces alone becomes empty here and so cannot stand in for a cheque number.
  const reference = tender.reference?.trim() ?? '';
  if ((method === 'cheque' || method === 'bank_transfer') && reference.length > TENDER_REFERENCE_MAX) {
    throw new RangeError(`a tender reference is at most ${TENDER_REFERENCE_MAX} characters (${method})`);
  }
  if (method === 'cheque' && reference === '') {
    throw new RangeError('a cheque tender needs the cheque number as its reference');
  }
  // From here on a bank or a due date can only belong to a cheque, so the next two checks need not
  // ask for the method.
  if (method !== 'cheque' && (bank != null || dueDate != null)) {
    throw new RangeError(`only a cheque tender has a bank or a due date, not ${method}`);
  }
  if (bank != null && (bank.trim() === '' || bank.length > BANK_NAME_MAX)) {
    throw new RangeError(`a cheque's bank is 1 to ${BANK_NAME_MAX} characters`);
  }
  if (dueDate != null) assertYmd(dueDate, 'cheque dueDate');
  if (method === 'mobile_money') {
    assertMobileMoneyProvider(provider, 'tender');
    // The result is dropped, as only a refusal matters here; insertTender normalises the reference
    // again for the row it stores.
    normaliseMobileMoneyReference(tender.reference);
  } else if (provider != null) {
    throw new RangeError(`only a mobile-money tender has a provider, not ${method}`);
  }
}
