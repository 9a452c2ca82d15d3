import type { MobileMoneyProvider, ReturnReasonCode, TenderMethod } from '@kavru/domain/payment-methods';
import type { ReceiptCombo } from '@kavru/domain/receipt-combos';
import type { ProductUnit, SerialKind } from './catalogue.ts';

export type OrderMode = 'sur_place' | 'emporter' | 'livraison';
export type DocumentCopy = 'original' | 'duplicate';

export interface Discount {
  kind: 'percent' | 'amount';
  value: string;
  reason: string;
}

/** A chosen option of a café product. */
export interface ChosenOption {
  optionId: string;
  quantity?: number;
}

/** One article as the till asks for it; prices are the engine's business. */
export interface SaleLineRequest {
  productId: string;
  quantity: string;
  unitPriceOverride?: string | null;
  overrideReason?: string | null;
  cartonBreakdown?: { cartons: string; units: string } | null;
  discount?: Discount | null;
  /** The price printed on a scale's label. */
  labelPrice?: string;
  lotId?: string;
  serials?: readonly string[];
  modifiers?: readonly ChosenOption[];
  kitchenNote?: string;
  combo?: { comboId: string; instanceId: string; slotId: string };
  cafeLineId?: string;
  course?: number;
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
  basketDiscount: (Discount & { total: string }) | null;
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

export interface ReturnLineRequest {
  originalLineId: string;
  quantity: string;
  serials?: readonly string[];
}

export interface ReturnRequest {
  returnId: string;
  originalSaleId: string;
  reason: string;
  reasonCode?: ReturnReasonCode;
  lines: readonly ReturnLineRequest[];
  notPreparedLineIds?: readonly string[];
  refundMobileMoney?: { provider: MobileMoneyProvider; reference: string };
  approvalId?: string;
}

export interface PostedReturn {
  returnId: string;
  originalSaleId: string;
  postedAt: string;
  creditNoteNumber: string | null;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  refundSubtotal: string;
  refundTaxTotal: string;
  refundTotal: string;
  /** What goes back over the counter. An answer repeated after a lost one lacks this field and the next. */
  refundCash?: string;
  refundToCredit?: string;
  refundToPoints?: string;
  refundToMobileMoney?: string;
  mobileMoneyRefund?: { provider: MobileMoneyProvider; reference: string };
}

export interface ExchangeRequest {
  exchangeId: string;
  returnId: string;
  saleCheckoutId: string;
  originalSaleId: string;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  returnLines: readonly ReturnLineRequest[];
  newLines: readonly SaleLineRequest[];
  tenders: readonly TenderRequest[];
  customerId?: string;
  notPreparedLineIds?: readonly string[];
  approvalId?: string;
}

export interface ExchangeQuoteRequest {
  originalSaleId: string;
  reason?: string;
  returnLines: readonly ReturnLineRequest[];
  newLines?: readonly SaleLineRequest[];
}

export interface ExchangeAmounts {
  refundTotal: string;
  newTotal: string;
  netDue: string;
  netRefund: string;
}

export interface ExchangeQuote extends ExchangeAmounts {
  priceGroup?: PriceGroup;
  newLines?: readonly { productId: string; unitPrice: string; listUnitPrice?: string }[];
}

export interface ExchangeAnswer extends ExchangeAmounts {
  exchangeId: string;
  return: PostedReturn;
  sale: Sale;
  receiptText: string;
  receipt: Receipt;
  creditNote: CreditNote;
}

export interface Approver {
  approverStaffId: string;
  pin: string;
  totpCode?: string;
}

/** A manager's word for exactly this request. */
export type ApprovalRequest = Approver &
  ({ kind: 'return'; request: ReturnRequest } | { kind: 'exchange'; request: ExchangeRequest });

export type ManagerApprovalRequest = Approver &
  (
    | {
        kind: 'imei_override';
        subject: { reason: string; serials: readonly { productId: string; serial: string }[] };
      }
    | { kind: 'loyalty_redeem'; subject: { checkoutId: string; customerId: string; amount: string } }
  );

export interface Approval {
  approvalId: string;
  approvedByStaffId: string;
  approverName: string | null;
  expiresAt: string;
}

export interface TipReversal {
  reversalId: string;
  saleId: string;
  amount: string;
  method: Tip['method'];
  approvedByStaffId: string;
}

/** The shop as it heads every printed document. */
export interface StoreHeader {
  name: string;
  address: string | null;
  phone: string | null;
  ice?: string | null;
  taxId?: string | null;
  ids?: Readonly<Record<string, string | null>>;
  country?: string;
  footer: string | null;
}

interface PrintedDocument {
  copy: DocumentCopy;
  /** Left out for dirhams. */
  currency?: string;
  timeZone?: string;
  utcOffsetMinutes?: number;
  store: StoreHeader;
  postedAt: string;
  businessDate: string;
}

export interface VatAmount {
  ratePercent: string;
  base: string;
  tax: string;
}

export interface Receipt extends PrintedDocument {
  saleId: string;
  saleNumber: string;
  staffName: string | null;
  order?: {
    number: number;
    ref?: string;
    mode: OrderMode;
    label: string | null;
    addition?: { seq: number; originalReceiptNumber: string };
  };
  lines: readonly ReceiptLine[];
  subtotal: string;
  taxTotal: string;
  total: string;
  vatByRate: readonly VatAmount[];
  basketDiscount: { label: string; total: string; reason: string } | null;
  promotionBasket: { name: string; total: string } | null;
  loyaltyPoints: number | null;
  priceGroup?: string;
  tenders: readonly Tender[];
  cashTendered: string;
  changeGiven: string;
  receivableAmount: string;
  tip?: Tip & { totalPaid: string };
  demoNotice?: string;
}

export interface ReceiptLine {
  nameFr: string;
  nameAr: string | null;
  sku: string | null;
  unit: ProductUnit | null;
  unitLabel?: string;
  quantity: string;
  unitPrice: string;
  lineTotal: string;
  taxRatePercent: string;
  discountAmount: string | null;
  adjusted: boolean;
  promotion: { name: string; amount: string } | null;
  listUnitPrice?: string;
  serials?: readonly SoldSerial[];
  serialKind?: SerialKind;
  modifiers?: readonly {
    nameFr: string;
    nameAr: string | null;
    priceDelta: string | null;
    quantity?: number;
  }[];
  kitchenNote?: string;
  combo?: ReceiptCombo;
}

export interface CreditNote extends PrintedDocument {
  returnId: string;
  creditNoteNumber: string;
  originalSaleId: string;
  originalSaleNumber: string;
  approvedByName: string | null;
  requestedByName: string | null;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  lines: readonly {
    nameFr: string;
    nameAr: string | null;
    sku: string | null;
    unit: ProductUnit | null;
    unitLabel?: string;
    quantity: string;
    unitPrice: string;
    lineTotal: string;
    taxRatePercent: string;
    serials?: readonly string[];
    serialKind?: SerialKind;
  }[];
  refundSubtotal: string;
  refundTaxTotal: string;
  refundTotal: string;
  vatByRate: readonly VatAmount[];
  exchangeId: string | null;
  refundToPoints?: { amount: string; points: number };
}
