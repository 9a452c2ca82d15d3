import type { PrinterSettings } from '../api/records/device.ts';
import type { Receipt, ReceiptLine } from '../api/records/documents.ts';
import type { SessionSummary } from '../api/records/session.ts';

const SOLD = { sku: null, taxRatePercent: '20', discountAmount: null, adjusted: false, promotion: null };

/** Every amount is whole, so that the receipt adds up in a currency without decimals too. */
const LINES: readonly ReceiptLine[] = [
  {
    ...SOLD,
    nameFr: 'Thé vert 200 g',
    nameAr: 'شاي أخضر 200 غ',
    unit: 'piece',
    quantity: '2.000',
    unitPrice: '18.00',
    lineTotal: '36.00',
  },
  {
    ...SOLD,
    nameFr: 'Tomates',
    nameAr: 'طماطم',
    unit: 'kg',
    quantity: '0.500',
    unitPrice: '24.00',
    lineTotal: '12.00',
  },
];

/** A small sale under the shop's own header, to see what the settings print. */
export function sampleReceipt(me: SessionSummary, header: PrinterSettings['header']): Receipt {
  return {
    copy: 'original',
    store: { name: me.store.name, ...header },
    saleId: '00000000',
    saleNumber: 'A1B2C3D4',
    postedAt: new Date().toISOString(),
    timeZone: me.locale.timeZone,
    businessDate: me.businessDate,
    staffName: me.staff.displayName,
    lines: LINES,
    subtotal: '40.00',
    taxTotal: '8.00',
    total: '48.00',
    vatByRate: [{ ratePercent: '20', base: '40.00', tax: '8.00' }],
    basketDiscount: null,
    promotionBasket: null,
    loyaltyPoints: null,
    tenders: [{ method: 'cash', amount: '50.00', reference: null }],
    cashTendered: '50.00',
    changeGiven: '2.00',
    receivableAmount: '0.00',
  };
}
