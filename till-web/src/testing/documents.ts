/*
 * Builds a receipt and a credit note for tests out of the same store, posting time and line of
 * tea. Their amounts agree with each other, so a test that changes one should change those that
 * depend on it. Changes are spread last and one level deep: a nested object or a list is replaced
 * whole.
 */
import type { CreditNote, Receipt, ReceiptLine } from '../api/records/documents.ts';

const store = {
  name: 'Épicerie Atlas',
  address: null,
  phone: null,
  ids: { ice: '001234567000089' },
  footer: null,
};
/**
 * With the offset of 60 minutes the local time is 11:04:59, on the same day as the business date.
 */
const posted = {
  store,
  copy: 'original',
  utcOffsetMinutes: 60,
  postedAt: '2025-03-30T10:04:59.000Z',
  businessDate: '2025-03-30',
} as const;

/**
 * The price includes the tax: 2 × 18.50 = 37.00, and 37.00 / 1.20 gives the base of 30.83 and a
 * tax of 6.17.
 */
export const receiptLine = {
  nameFr: 'Thé vert',
  nameAr: null,
  sku: null,
  unit: 'piece',
  quantity: '2.000',
  unitPrice: '18.50',
  lineTotal: '37.00',
  taxRatePercent: '20',
  discountAmount: null,
  adjusted: false,
  promotion: null,
} satisfies ReceiptLine;

/** Two packets of tea, paid in cash. */
export function receiptOf(changes: Partial<Receipt> = {}): Receipt {
  return {
    ...posted,
    saleId: 's1',
    saleNumber: 'T-000123',
    staffName: 'Youssef',
    lines: [receiptLine],
    subtotal: '30.83',
    taxTotal: '6.17',
    total: '37.00',
    vatByRate: [{ ratePercent: '20.00', base: '30.83', tax: '6.17' }],
    basketDiscount: null,
    promotionBasket: null,
    loyaltyPoints: null,
    tenders: [{ method: 'cash', amount: '37.00', reference: null }],
    cashTendered: '40.00',
    changeGiven: '3.00',
    receivableAmount: '0.00',
    ...changes,
  };
}

/** One of the packets came back. */
export function creditNoteOf(changes: Partial<CreditNote> = {}): CreditNote {
  // One packet at 18.50 splits into 15.42 and 3.08, and the original sale is the one receiptOf
  // describes.
  return {
    ...posted,
    returnId: 'r1',
    creditNoteNumber: 'A-000007',
    originalSaleId: 's1',
    originalSaleNumber: 'T-000123',
    approvedByName: null,
    requestedByName: null,
    reason: '',
    reasonCode: 'expired',
    lines: [{ ...receiptLine, quantity: '1.000', lineTotal: '18.50' }],
    refundSubtotal: '15.42',
    refundTaxTotal: '3.08',
    refundTotal: '18.50',
    vatByRate: [{ ratePercent: '20.00', base: '15.42', tax: '3.08' }],
    exchangeId: null,
    ...changes,
  };
}
