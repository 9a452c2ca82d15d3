import type { Tip } from '@kavru/checkout-engine/basket/requests';
import type { SerialTracking } from '@kavru/checkout-engine/catalogue/product-record';
import type { Sale, SaleLine, SaleLineSerial, SaleTender } from '@kavru/checkout-engine/sales/sale-types';
import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import type { ReceiptCombo } from '@kavru/domain/cafe/receipt-combos';
import { DEFAULT_CURRENCY, packDemoNotice } from '@kavru/domain/country-packs';
import { formatMoney, moneyScale, storedAmount } from '@kavru/domain/money';
import { type ProductFacts, type ProductSource, productFacts } from './product-facts.ts';
import { headerPack, type StoreHeader } from './store-header.ts';
import { type VatRow, vatByRate } from './vat-by-rate.ts';

export type CopyKind = 'original' | 'duplicate';

/**
 * A posted sale as the customer reads it, on paper and on screen. Amounts are the posted texts. A field that
 * the sale has no use for is left out; one that every receipt has is `null` when empty.
 */
export interface Receipt {
  copy: CopyKind;
  /** Absent for dirhams. */
  currency?: string;
  timeZone?: string;
  utcOffsetMinutes?: number;
  store: StoreHeader;
  saleId: string;
  saleNumber: string;
  postedAt: string;
  businessDate: string;
  staffName: string | null;
  order?: ReceiptOrder;
  lines: ReceiptLine[];
  subtotal: string;
  taxTotal: string;
  total: string;
  vatByRate: VatRow[];
  basketDiscount: { label: string; total: string; reason: string | null } | null;
  promotionBasket: { name: string; total: string } | null;
  loyaltyPoints: number | null;
  priceGroup?: string;
  tenders: readonly SaleTender[];
  cashTendered: string;
  changeGiven: string;
  receivableAmount: string;
  tip?: Tip & { totalPaid: string };
  demoNotice?: string;
}

export interface ReceiptOrder {
  number: number;
  ref?: string;
  mode: OrderMode;
  label: string | null;
  /** Only for what was added to an order already paid. */
  addition?: OrderAddition;
}

interface OrderAddition {
  seq: number;
  originalReceiptNumber: string;
}

export interface ReceiptLine extends ProductFacts {
  quantity: string;
  unitPrice: string;
  lineTotal: string;
  taxRatePercent: string;
  discountAmount: string | null;
  /** Somebody granted another price or a discount. */
  adjusted: boolean;
  promotion: { name: string; amount: string } | null;
  /** The price that a customer group's price replaced. */
  listUnitPrice?: string;
  serials?: readonly SaleLineSerial[];
  serialKind?: SerialTracking;
  modifiers?: ReceiptModifier[];
  kitchenNote?: string;
  combo?: ReceiptCombo;
}

export interface ReceiptModifier {
  nameFr: string;
  nameAr: string | null;
  /** `null` when the line's price was overridden: the option's price then says nothing. */
  priceDelta: string | null;
  quantity?: number;
}

export interface ReceiptOptions {
  store: StoreHeader;
  /** Every product of the tenant, archived ones included, by id. */
  products: ReadonlyMap<string, ProductSource>;
  staffName: string | null;
  copy: CopyKind;
  timeZone?: string;
  orderLabel?: string | null;
  orderAddition?: OrderAddition;
}

export function buildReceipt(sale: Sale, options: ReceiptOptions): Receipt {
  const { store, products, staffName, copy, timeZone } = options;
  const currency = sale.currency ?? DEFAULT_CURRENCY;
  const scale = moneyScale(currency);
  const order = receiptOrder(sale, options);
  const demoNotice = packDemoNotice(headerPack(store));
  return {
    copy,
    ...(currency !== DEFAULT_CURRENCY && { currency }),
    ...(timeZone && { timeZone }),
    ...(sale.utcOffsetMinutes !== null && { utcOffsetMinutes: sale.utcOffsetMinutes }),
    store,
    saleId: sale.saleId,
    saleNumber: documentNumber(sale.receiptNumber, sale.saleId),
    postedAt: sale.postedAt,
    businessDate: sale.businessDate,
    staffName,
    ...(order && { order }),
    lines: sale.lines.map((line) => receiptLine(line, products)),
    subtotal: sale.subtotal,
    taxTotal: sale.taxTotal,
    total: sale.total,
    vatByRate: vatByRate(sale.lines, scale),
    basketDiscount: basketDiscount(sale, currency),
    promotionBasket: sale.promotionBasket && {
      name: sale.promotionBasket.name,
      total: sale.promotionBasket.total,
    },
    loyaltyPoints: sale.loyalty?.points ?? null,
    ...(sale.priceGroup && { priceGroup: sale.priceGroup.name }),
    tenders: sale.tenders,
    cashTendered: sale.cashTendered,
    changeGiven: sale.changeGiven,
    receivableAmount: sale.receivableAmount,
    ...(sale.tip && { tip: receiptTip(sale.tip, sale.total, scale) }),
    ...(demoNotice && { demoNotice }),
  };
}

/** The number on paper; a document without one is known by the start of its id. */
export function documentNumber(number: string | null, id: string): string {
  return number ?? id.slice(0, 8).toUpperCase();
}

/** The fields that only café lines have. */
function cafeLineFields(line: SaleLine): Pick<ReceiptLine, 'modifiers' | 'kitchenNote' | 'combo'> {
  const { modifiers, kitchenNote, combo } = line;
  return {
    ...(modifiers?.length && {
      modifiers: modifiers.map(({ nameFr, nameAr, priceDelta, quantity = 1 }) => ({
        nameFr,
        nameAr,
        priceDelta: line.overrideReason === null ? priceDelta : null,
        ...(quantity > 1 && { quantity }),
      })),
    }),
    ...(kitchenNote && { kitchenNote }),
    ...(combo && {
      combo: {
        instanceId: combo.instanceId,
        nameFr: combo.nameFr,
        nameAr: combo.nameAr,
        quantity: combo.quantity,
      },
    }),
  };
}

/** Dirhams keep the amount as stored; other currencies are written the French way. */
function receiptMoneyLabel(value: string, currency: string): string {
  if (currency === DEFAULT_CURRENCY) return `${value} MAD`;
  return formatMoney(storedAmount(value, moneyScale(currency)).toString(), { currency, lang: 'fr' });
}

function receiptLine(line: SaleLine, products: ReceiptOptions['products']): ReceiptLine {
  const product = products.get(line.productId);
  const { promotionName, promotionDiscount } = line;
  return {
    ...productFacts(line.productId, product),
    // A café line keeps both names as they were when it was ordered.
    ...(line.nameFr && { nameFr: line.nameFr, nameAr: line.nameAr ?? null }),
    quantity: line.quantity,
    unitPrice: line.unitPrice,
    lineTotal: line.lineTotal,
    taxRatePercent: line.taxRatePercent,
    discountAmount: line.discountAmount,
    adjusted: line.overrideReason !== null || line.discountAmount !== null,
    promotion:
      promotionName !== null && promotionDiscount !== null
        ? { name: promotionName, amount: promotionDiscount }
        : null,
    ...(line.listUnitPrice && { listUnitPrice: line.listUnitPrice }),
    ...(line.serials?.length && { serials: line.serials, serialKind: serialKind(product) }),
    ...cafeLineFields(line),
  };
}

export function serialKind(product: ProductSource | undefined): SerialTracking {
  return product?.serialTracking === 'imei' ? 'imei' : 'serial';
}

function receiptOrder(sale: Sale, options: ReceiptOptions): ReceiptOrder | null {
  if (!sale.cafeOrderId || typeof sale.orderNumber !== 'number' || !sale.orderMode) return null;
  return {
    number: sale.orderNumber,
    ...(sale.orderRef && { ref: sale.orderRef }),
    mode: sale.orderMode,
    label: options.orderLabel ?? null,
    ...(options.orderAddition && { addition: options.orderAddition }),
  };
}

function basketDiscount(sale: Sale, currency: string): Receipt['basketDiscount'] {
  if (!sale.basketDiscount) return null;
  const { kind, value, total, reason } = sale.basketDiscount;
  return { label: kind === 'percent' ? `${value} %` : receiptMoneyLabel(value, currency), total, reason };
}

function receiptTip(tip: Tip, total: string, scale: number): Receipt['tip'] {
  const totalPaid = storedAmount(total, scale).add(storedAmount(tip.amount, scale));
  return { amount: tip.amount, method: tip.method, totalPaid: totalPaid.toString() };
}
