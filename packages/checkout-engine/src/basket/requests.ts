import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import type { MobileMoneyProvider, TenderMethod } from '@kavru/domain/payment-methods';
import type { PostingRequest } from '../devices/identity.ts';
import type { ChosenOption } from './option-keys.ts';

// What the till sends to sell a basket. Left out and null mean the same in a request.

/** A discount given by hand, on one line or on the whole basket. */
export interface Discount {
  kind: 'percent' | 'amount';
  value: string;
  reason?: string | null | undefined;
}

/** The place that a line fills in one sold formule. */
export interface ComboPlace {
  comboId: string;
  /** Common to the lines of one formule. */
  instanceId: string;
  slotId: string;
}

/** How a quantity was entered that is sold by the carton. */
export interface CartonBreakdown {
  cartons: string;
  units: string;
}

export interface SaleLineRequest {
  productId: string;
  /** In the product's unit, with at most three decimals. */
  quantity: string;
  /** Replaces the price of the catalogue. */
  unitPriceOverride?: string | null | undefined;
  overrideReason?: string | null | undefined;
  cartonBreakdown?: CartonBreakdown | null | undefined;
  discount?: Discount | null | undefined;
  /** The price printed on a scale label: then it is the line's price, whatever the quantity. */
  labelPrice?: string | null | undefined;
  /** A stock lot chosen by hand. */
  lotId?: string | null | undefined;
  serials?: string[] | null | undefined;
  modifiers?: ChosenOption[] | null | undefined;
  combo?: ComboPlace | null | undefined;
  kitchenNote?: string | null | undefined;
  cafeLineId?: string | null | undefined;
  /** Course of a restaurant order, 0 to 3. */
  course?: number | null | undefined;
}

/** What a line adds to an order that was sent: itself, more of what the kitchen has, or something else in its place. */
export type NewlyOrdered = 'new_line' | 'more_than_sent' | 'other_than_sent';

export interface TenderRequest {
  method: TenderMethod;
  amount: string;
  reference?: string | null | undefined;
  /** Only for a cheque. */
  bank?: string | null | undefined;
  /** Only for a cheque. */
  dueDate?: string | null | undefined;
  /** Only for mobile money. */
  provider?: MobileMoneyProvider | null | undefined;
}

export interface Tip {
  amount: string;
  method: 'cash' | 'external_terminal';
}

/** A café order that is paid as it is made. */
export interface CafeOrderRequest {
  mode: OrderMode;
  label?: string | null | undefined;
  requestId: string;
  /** The device's kitchen station for products that have none of their own. */
  defaultStation?: string | null | undefined;
}

/** More items for a café order that is paid already. */
export interface CafeAdditionRequest {
  orderId: string;
  baseRevision: number;
  defaultStation?: string | null | undefined;
}

export interface SaleRequest extends PostingRequest {
  /** Made once for each payment and repeated with every retry of it. */
  checkoutId: string;
  businessDate: string;
  /** Empty when an open café order is paid: the order has the lines. */
  lines: SaleLineRequest[];
  tenders: TenderRequest[];
  /** Whose carnet a credit tender charges. */
  customerId?: string | null | undefined;
  basketDiscount?: Discount | null | undefined;
  /** The parked basket that this sale closes. */
  draftId?: string | null | undefined;
  /** Who earns the points, and whose points a loyalty tender spends. */
  loyaltyCustomerId?: string | null | undefined;
  /** Whose customer group prices the basket. */
  priceCustomerId?: string | null | undefined;
  /** A manager's approval of a large payment with points. */
  loyaltyApprovalId?: string | null | undefined;
  cafeOrder?: CafeOrderRequest | null | undefined;
  /** The open café order to pay, at the revision that the cashier sees. */
  cafeOrderId?: string | null | undefined;
  cafeOrderRevision?: number | null | undefined;
  cafeAddition?: CafeAdditionRequest | null | undefined;
  tip?: Tip | null | undefined;
}
