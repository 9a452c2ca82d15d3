import type { FiscalResult } from '@kavru/domain/fiscal';
import type { MobileMoneyProvider, TenderMethod } from '@kavru/domain/payment-methods';
import type { ChosenOption } from '../cafe/option-keys.ts';
import type { OrderMode } from '../cafe/order-modes.ts';
import type { DeviceScope, PostingRequest } from '../devices/identity.ts';
import type { CartonBreakdown, PricedLine } from '../pricing/priced-line.ts';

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

// A posted sale as everybody reads it: the browser, the receipt, returns, reports and the cloud. A field that is
// optional here is left out of sales that it does not concern, never set to null.

export interface SaleLineSerial {
  serial: string;
  /** YYYY-MM-DD, or null without a warranty. */
  warrantyEndsOn: string | null;
}

export interface SaleLine extends PricedLine {
  serials?: SaleLineSerial[];
}

export interface SaleTender {
  method: TenderMethod;
  /** As the request wrote it: "10" stays "10". */
  amount: string;
  reference: string | null;
  bank?: string;
  dueDate?: string;
  provider?: MobileMoneyProvider;
  /** Points spent, with whose they were. */
  points?: number;
  customerId?: string;
}

export interface BasketDiscount {
  kind: Discount['kind'];
  /** As the request wrote it. */
  value: string;
  reason: string | null;
  /** What it took off the lines. */
  total: string;
}

export interface BasketPromotion {
  promotionId: string;
  name: string;
  total: string;
}

export interface SalePriceGroup {
  groupId: string;
  name: string;
  customerId: string;
}

/** Only on a sale that paid a café order. */
export interface SaleCafeOrder {
  cafeOrderId?: string;
  orderNumber?: number | null;
  orderMode?: OrderMode | null;
  orderBusinessDate?: string | null;
  /** Number with the till's prefix, where tills share one kitchen. */
  orderRef?: string;
  orderRegisterId?: string | null;
  tableLabel?: string;
  covers?: number;
  serverStaffId?: string;
}

export interface Sale extends SaleCafeOrder {
  fiscal?: FiscalResult;
  saleId: string;
  checkoutId: string;
  scope: DeviceScope;
  deviceId: string;
  deviceEpoch: string;
  staffId: string;
  businessDate: string;
  postedAt: string;
  calculationVersion: string;
  lines: SaleLine[];
  tenders: SaleTender[];
  subtotal: string;
  taxTotal: string;
  /** What the goods cost; a tip comes on top. */
  total: string;
  cashTendered: string;
  changeGiven: string;
  receivableAmount: string;
  /** Who owes the receivable amount; null when nothing went on a carnet. */
  customerId: string | null;
  basketDiscount: BasketDiscount | null;
  receiptNumber: string | null;
  currency: string | null;
  utcOffsetMinutes: number | null;
  promotionBasket: BasketPromotion | null;
  /** Points earned. */
  loyalty: { customerId: string; points: number } | null;
  priceGroup?: SalePriceGroup;
  tip?: Tip;
}
