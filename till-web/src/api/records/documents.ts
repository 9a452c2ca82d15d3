import type { ReturnReasonCode } from '@kavru/domain/payment-methods';
import type { ReceiptCombo } from '@kavru/domain/receipt-combos';
import type { ProductUnit, SerialKind } from './catalogue.ts';
import type { OrderMode, SoldSerial, Tender, Tip } from './sales.ts';

export type DocumentCopy = 'original' | 'duplicate';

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
  basketDiscount: { label: string; total: string; reason: string | null } | null;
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
