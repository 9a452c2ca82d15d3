import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import type { FiscalResult } from '@kavru/domain/fiscal';
import type { MobileMoneyProvider, TenderMethod } from '@kavru/domain/payment-methods';
import type { Discount, Tip } from '../basket/requests.ts';
import type { DeviceScope } from '../devices/identity.ts';
import type { BasketPromotion, PricedLine } from '../pricing/priced-line.ts';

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

interface BasketDiscount {
  kind: Discount['kind'];
  /** As the request wrote it. */
  value: string;
  reason: string | null;
  /** What it took off the lines. */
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
