import type { MobileMoneyProvider, TenderMethod } from '@kavru/domain/payment-methods';
import type { ProductUnit, SerialKind } from './catalogue.ts';
import type { Receipt } from './documents.ts';

export type OrderMode = 'sur_place' | 'emporter' | 'livraison';

export interface Discount {
  kind: 'percent' | 'amount';
  value: string;
  /** Always there on what this till sends; the engine also keeps baskets that came another way. */
  reason?: string | null;
}

/** A discount as a posted sale keeps it. */
export interface GivenDiscount extends Discount {
  total: string;
}

/** A chosen option of a café product. */
export interface ChosenOption {
  optionId: string;
  quantity?: number | null;
}

/** One article as the till asks for it; prices are the engine's business. Absent and `null` mean the same. */
export interface SaleLineRequest {
  productId: string;
  quantity: string;
  unitPriceOverride?: string | null;
  overrideReason?: string | null;
  cartonBreakdown?: { cartons: string; units: string } | null;
  discount?: Discount | null;
  /** The price printed on a scale's label. */
  labelPrice?: string | null;
  lotId?: string | null;
  serials?: readonly string[] | null;
  modifiers?: readonly ChosenOption[] | null;
  kitchenNote?: string | null;
  combo?: { comboId: string; instanceId: string; slotId: string } | null;
  cafeLineId?: string | null;
  course?: number | null;
}

export interface PricedLine {
  productId: string;
  quantity: string;
  unitPrice: string;
  /** The list price, where a customer group or promotion changed it. */
  listUnitPrice?: string | null;
  lineSubtotal: string;
  taxRatePercent: string;
  taxAmount: string;
  lineTotal: string;
  discountAmount: string | null;
  promotionName: string | null;
  promotionDiscount: string | null;
  promotionBasketShare?: string | null;
  basketDiscountShare?: string | null;
}

export interface PriceGroup {
  groupId: string;
  name: string;
}

export interface Quote {
  /** One for each line asked, in the same order. */
  lines: readonly PricedLine[];
  subtotal: string;
  taxTotal: string;
  total: string;
  basketDiscountTotal: string | null;
  promotionBasket: { name: string; total: string } | null;
  priceGroup?: PriceGroup;
}

export interface TenderRequest {
  method: TenderMethod;
  amount: string;
  reference?: string | null;
  bank?: string;
  dueDate?: string;
  provider?: MobileMoneyProvider;
}

export interface Tender {
  method: TenderMethod;
  amount: string;
  reference: string | null;
  bank?: string;
  dueDate?: string;
  provider?: MobileMoneyProvider;
  points?: number;
  customerId?: string;
}

export interface Tip {
  amount: string;
  method: 'cash' | 'external_terminal';
}

export interface CheckoutRequest {
  /** Minted once for each payment and kept on every retry, so that no sale is booked twice. */
  checkoutId: string;
  lines: readonly SaleLineRequest[];
  tenders: readonly TenderRequest[];
  customerId?: string | null;
  basketDiscount?: Discount | null;
  draftId?: string | null;
  loyaltyCustomerId?: string | null;
  priceCustomerId?: string | null;
  loyaltyApprovalId?: string;
  tip?: Tip;
  cafeOrder?: { mode: OrderMode; label: string | null; requestId: string };
  cafeOrderId?: string;
  cafeOrderRevision?: number;
  cafeAddition?: { orderId: string; baseRevision: number };
}

export interface SoldSerial {
  serial: string;
  warrantyEndsOn: string | null;
}

export interface SaleLine {
  lineId: string;
  productId: string;
  quantity: string;
  unitPrice: string;
  listUnitPrice?: string;
  lineSubtotal: string;
  taxRatePercent: string;
  taxAmount: string;
  lineTotal: string;
  overrideReason: string | null;
  discountAmount: string | null;
  discountReason: string | null;
  promotionName: string | null;
  promotionDiscount: string | null;
  serials?: readonly SoldSerial[];
}

export interface Sale {
  saleId: string;
  receiptNumber: string | null;
  postedAt: string;
  businessDate: string;
  staffId: string;
  customerId: string | null;
  currency: string | null;
  utcOffsetMinutes: number | null;
  subtotal: string;
  taxTotal: string;
  total: string;
  cashTendered: string;
  changeGiven: string;
  receivableAmount: string;
  basketDiscount: GivenDiscount | null;
  promotionBasket: { promotionId: string; name: string; total: string } | null;
  loyalty: { customerId: string; points: number } | null;
  priceGroup?: PriceGroup & { customerId: string };
  tenders: readonly Tender[];
  tip?: Tip;
  cafeOrderId?: string;
  orderNumber?: number | null;
  orderMode?: OrderMode | null;
  orderRef?: string;
  lines: readonly SaleLine[];
}

export interface CheckoutAnswer {
  sale: Sale;
  receiptText: string;
  receipt: Receipt;
  /** The café order and its kitchen tickets, for a café sale only. */
  order?: unknown;
  kitchen?: readonly { ticketId: string; station: string; status: string; error?: string }[];
}

export interface SaleSummary {
  saleId: string;
  receiptNumber: string | null;
  businessDate: string;
  postedAt: string;
  staffId: string;
  staffName: string | null;
  total: string;
  receivableAmount: string;
  customerId: string | null;
  lineCount: number;
}

/** A sold line with what its product is called today. */
export interface SaleDetailLine extends SaleLine {
  sku: string | null;
  nameFr: string | null;
  unit: ProductUnit | null;
  unitLabel?: string;
  hasRecipe?: true;
  returnableSerials?: readonly string[];
  serialKind?: SerialKind;
}

/** A sale of another till of the shop, as the cloud knows it. */
export interface RemoteSale {
  saleId: string;
  receiptNumber: string | null;
  postedAt?: string | null;
  businessDate: string;
  registerId: string;
  total: string;
  receivableAmount: string;
  lines: readonly {
    lineId: string;
    productId: string;
    quantity: string;
    unitPrice: string;
    lineTotal: string;
    /** On whichever till it came back. */
    returnedQuantity: string;
  }[];
}

export interface SaleDetail {
  sale: Omit<Sale, 'lines'> & { lines: readonly SaleDetailLine[] };
  staffName: string | null;
  /** One entry for each line of each earlier return. The field is called `line_id` here only. */
  returnedByLine: readonly { line_id: string; quantity: string }[];
  returns: readonly {
    returnId: string;
    creditNoteNumber: string | null;
    refundTotal: string;
    postedAt: string;
    approvedByName: string | null;
    requestedByName: string | null;
  }[];
  receiptText: string;
  /** Only on a sale with a tip; `null` while the tip stands. */
  tipReversal?: { at: string; staffId: string } | null;
}

export interface ParkedBasket {
  draftId: string;
  label: string | null;
  customerId: string | null;
  lines: readonly SaleLineRequest[];
  basketDiscount: Discount | null;
  lineCount: number;
  totalSnapshot: string | null;
  status: 'parked' | 'open' | 'converted' | 'cancelled';
  createdByStaffId: string;
  createdByName?: string | null;
  createdAt: string;
  updatedAt: string;
  /** Waiting for more than a day. */
  stale: boolean;
}

export interface ParkBasketRequest {
  draftId?: string;
  label?: string | null;
  customerId?: string | null;
  lines: readonly SaleLineRequest[];
  basketDiscount?: Discount | null;
}
