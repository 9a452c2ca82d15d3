import type { SerialTracking } from '@kavru/checkout-engine/catalogue/product-record';
import type { ReturnLine } from '@kavru/checkout-engine/returns/return-record';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { isZeroAmount, moneyScale } from '@kavru/domain/money';
import type { ReturnReasonCode } from '@kavru/domain/payment-methods';
import { type ProductFacts, type ProductSource, productFacts } from './product-facts.ts';
import { type CopyKind, documentNumber, serialKind } from './receipt-record.ts';
import type { StoreHeader } from './store-header.ts';
import { type VatRow, vatByRate } from './vat-by-rate.ts';

/** A posted return as the customer reads it. */
export interface CreditNote {
  copy: CopyKind;
  /** Absent for dirhams. */
  currency?: string;
  timeZone?: string;
  utcOffsetMinutes?: number;
  store: StoreHeader;
  returnId: string;
  creditNoteNumber: string;
  originalSaleId: string;
  originalSaleNumber: string;
  postedAt: string;
  businessDate: string;
  approvedByName: string | null;
  requestedByName: string | null;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  lines: CreditNoteLine[];
  refundSubtotal: string;
  refundTaxTotal: string;
  refundTotal: string;
  vatByRate: VatRow[];
  exchangeId: string | null;
  refundToPoints?: { amount: string; points: number };
}

interface CreditNoteLine extends ProductFacts {
  quantity: string;
  unitPrice: string;
  lineTotal: string;
  taxRatePercent: string;
  serials?: readonly string[];
  serialKind?: SerialTracking;
}

/** What a credit note reads of a posted return. */
export interface PostedReturn {
  returnId: string;
  staffId: string;
  requestedByStaffId: string | null;
  postedAt: string;
  businessDate: string;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  creditNoteNumber: string | null;
  refundSubtotal: string;
  refundTaxTotal: string;
  refundTotal: string;
  utcOffsetMinutes: number | null;
  refundToPoints?: string;
  loyaltyRefund?: { points: number };
  lines: readonly PostedReturnLine[];
}

type PostedReturnLine = Omit<ReturnLine, 'returnLineId'>;

export interface CreditNoteOptions {
  store: StoreHeader;
  /** Every product of the tenant, archived ones included, by id. */
  products: ReadonlyMap<string, ProductSource>;
  /** Display names by staff id. */
  staffNames: ReadonlyMap<string, string>;
  copy: CopyKind;
  exchangeId: string | null;
  timeZone?: string;
}

export function buildCreditNote(
  posted: PostedReturn,
  originalSale: Sale,
  options: CreditNoteOptions,
): CreditNote {
  const { store, products, staffNames, copy, exchangeId, timeZone } = options;
  const currency = originalSale.currency ?? DEFAULT_CURRENCY;
  const rates = new Map(originalSale.lines.map((line) => [line.lineId, line.taxRatePercent]));
  const lines = posted.lines.map((line) => ({
    ...line,
    taxRatePercent: rates.get(line.originalLineId) ?? '0',
  }));
  const { requestedByStaffId, refundToPoints } = posted;
  return {
    copy,
    ...(currency !== DEFAULT_CURRENCY && { currency }),
    ...(timeZone && { timeZone }),
    ...(posted.utcOffsetMinutes !== null && { utcOffsetMinutes: posted.utcOffsetMinutes }),
    store,
    returnId: posted.returnId,
    creditNoteNumber: documentNumber(posted.creditNoteNumber, posted.returnId),
    originalSaleId: originalSale.saleId,
    originalSaleNumber: documentNumber(originalSale.receiptNumber, originalSale.saleId),
    postedAt: posted.postedAt,
    businessDate: posted.businessDate,
    approvedByName: staffNames.get(posted.staffId) ?? null,
    requestedByName: requestedByStaffId === null ? null : (staffNames.get(requestedByStaffId) ?? null),
    reason: posted.reason,
    reasonCode: posted.reasonCode,
    lines: lines.map((line) => creditNoteLine(line, products.get(line.productId))),
    refundSubtotal: posted.refundSubtotal,
    refundTaxTotal: posted.refundTaxTotal,
    refundTotal: posted.refundTotal,
    vatByRate: vatByRate(lines, moneyScale(currency)),
    exchangeId,
    ...(refundToPoints &&
      !isZeroAmount(refundToPoints) && {
        refundToPoints: { amount: refundToPoints, points: posted.loyaltyRefund?.points ?? 0 },
      }),
  };
}

function creditNoteLine(
  line: PostedReturnLine & { taxRatePercent: string },
  product: ProductSource | undefined,
): CreditNoteLine {
  return {
    ...productFacts(line.productId, product),
    quantity: line.quantity,
    unitPrice: line.unitPrice,
    lineTotal: line.lineTotal,
    taxRatePercent: line.taxRatePercent,
    ...(line.serials?.length && { serials: line.serials, serialKind: serialKind(product) }),
  };
}
