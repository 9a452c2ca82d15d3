import type { ProductUnit } from '@kavru/checkout-engine/catalogue/product-record';
import { isValidEan13 } from '@kavru/domain/check-digits';
import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { LABEL_COPIES_MAX } from '@kavru/domain/input-limits';
import { currencySymbol, moneyScale } from '@kavru/domain/money';
import { EscPos } from '../bytes/escpos-builder.ts';
import { COLUMNS, frAmount, type PaperWidth, wrap } from '../bytes/text-layout.ts';

export interface ProductLabel {
  sku: string;
  nameFr: string;
  unit: ProductUnit;
  unitPrice: string;
  /** Customers pay tax on top of the prices. */
  beforeTax?: boolean;
  /** The price of a kilogram, a litre or whatever else lets customers compare. */
  referencePrice: string | null;
  referenceUnit: string | null;
  barcode: string | null;
  variant: string | null;
}

export interface LabelPrintOptions {
  /** Shelf labels carry the price; barcode labels are stuck on the goods. */
  kind: 'shelf' | 'barcode';
  paperWidth: PaperWidth;
  copies?: number;
  currency?: string;
}

const PRICE_UNIT: Readonly<Record<ProductUnit, string>> = { piece: '', kg: ' /kg', litre: ' /L' };
const BAR_HEIGHT = { shelf: 60, barcode: 80 } as const;

/** How often each label is printed when so many are asked for. */
export function labelCopies(asked: number): number {
  return Math.min(LABEL_COPIES_MAX, Math.max(1, Math.ceil(asked)));
}

/** The printer's bytes of the labels, each cut off on its own. */
export function labelsToEscPos(labels: readonly ProductLabel[], options: LabelPrintOptions): Uint8Array {
  const printer = new EscPos().init();
  const copies = labelCopies(options.copies ?? 1);
  for (const label of labels) {
    for (let copy = 0; copy < copies; copy++) printLabel(printer, label, options);
  }
  return printer.bytes();
}

function printLabel(printer: EscPos, label: ProductLabel, { kind, paperWidth, currency }: LabelPrintOptions) {
  printer.align('center').bold(true);
  for (const line of wrap(label.nameFr, COLUMNS[paperWidth])) printer.line(line);
  printer.bold(false);
  if (label.variant) printer.line(label.variant);
  if (kind === 'shelf') printPrice(printer, label, currency);

  if (label.barcode && isValidEan13(label.barcode)) {
    printer.ean13(label.barcode, BAR_HEIGHT[kind]).line();
  } else {
    printer.line(label.barcode || label.sku);
  }
  printer.feed(2).cut();
}

function printPrice(printer: EscPos, label: ProductLabel, currency = DEFAULT_CURRENCY): void {
  const price = (value: string) => `${frAmount(value, moneyScale(currency))} ${currencySymbol(currency)}`;
  printer
    .double(true)
    .line(price(label.unitPrice) + PRICE_UNIT[label.unit])
    .double(false);
  if (label.beforeTax) printer.line('Prix HT');
  if (label.referencePrice && label.unit === 'piece') {
    printer.line(`soit ${price(label.referencePrice)} / ${label.referenceUnit}`);
  }
}
