import type { ProductUnit, SerialTracking } from '@kavru/checkout-engine/catalogue/product-record';
import { Fixed } from '@kavru/decimal/fixed';
import { comboTitle, groupReceiptComboLines, type ReceiptCombo } from '@kavru/domain/cafe/receipt-combos';
import { imeiUnverified } from '@kavru/domain/check-digits';
import { isZeroAmount, storedAmount } from '@kavru/domain/money';
import { columnsOf, frDate, frQty, optionAmount, UNIT, wrap } from '../bytes/text-layout.ts';
import type { ReceiptPage } from './receipt-page.ts';
import type { ReceiptLine, ReceiptModifier } from './receipt-record.ts';

/** The articles of a receipt. */
export function printLines(page: ReceiptPage, lines: readonly ReceiptLine[], priceGroup?: string): void {
  for (const entry of groupReceiptComboLines(lines)) {
    if (entry.kind === 'line') printSingleLine(page, entry.line, priceGroup);
    else printCombo(page, entry.combo, entry.members, priceGroup);
  }
}

function printSingleLine(page: ReceiptPage, line: ReceiptLine, priceGroup?: string): void {
  page.wrapped(markedName(line));
  quantityRow(page, line);
  optionRows(page, line, '  ');
  moneyRows(page, line, priceGroup);
  for (const { serial, warrantyEndsOn } of line.serials ?? []) {
    printSerial(page, line.serialKind, serial);
    if (warrantyEndsOn) page.printer.line(`  Garantie jusqu'au ${frDate(warrantyEndsOn)}`);
  }
}

function printCombo(
  page: ReceiptPage,
  combo: ReceiptCombo,
  members: readonly ReceiptLine[],
  priceGroup?: string,
): void {
  const count = frQty(combo.quantity);
  const total = members.reduce(
    (sum, member) => sum.add(storedAmount(member.lineTotal, page.scale)),
    Fixed.zero(page.scale),
  );
  page.amountRow(`${count === '1' ? '' : `${count} x `}${comboTitle(combo)}`, total.toString());
  for (const member of members) {
    page.wrapped(markedName(member), '  ');
    optionRows(page, member, '    ');
    moneyRows(page, member, priceGroup);
  }
}

function markedName(line: ReceiptLine): string {
  return line.adjusted ? `${line.nameFr} *` : line.nameFr;
}

export interface PricedQuantity {
  quantity: string;
  unit: ProductUnit | null;
  unitLabel?: string;
  unitPrice: string;
  lineTotal: string;
}

/** "  1,5 kg x 12,00" and the line's total. */
export function quantityRow(page: ReceiptPage, line: PricedQuantity): void {
  const unit = line.unitLabel ?? (line.unit ? UNIT[line.unit] : '');
  page.amountRow(`  ${frQty(line.quantity)} ${unit} x ${page.amount(line.unitPrice)}`, line.lineTotal);
}

function optionRows(page: ReceiptPage, line: ReceiptLine, indent: string): void {
  for (const modifier of line.modifiers ?? []) {
    const count = modifier.quantity ?? 1;
    const times = count > 1 ? ` x${count}` : '';
    page.wrapped(`dont ${modifier.nameFr}${times}${optionPrice(page, modifier, count)}`, indent);
  }
  if (line.kitchenNote) page.wrapped(line.kitchenNote, indent);
}

function optionPrice(page: ReceiptPage, { priceDelta }: ReceiptModifier, count: number): string {
  if (priceDelta === null) return '';
  const perUnit = count > 1 ? optionAmount(priceDelta, count, page.scale) : priceDelta;
  if (isZeroAmount(perUnit)) return '';
  return ` ${perUnit.startsWith('-') ? '' : '+'}${page.amount(perUnit)}/u`;
}

function moneyRows(page: ReceiptPage, line: ReceiptLine, priceGroup?: string): void {
  if (line.listUnitPrice && priceGroup) {
    namedAmount(page, `tarif ${priceGroup}`, `(au lieu de ${page.amount(line.listUnitPrice)})`);
  }
  if (line.promotion) {
    namedAmount(page, `promo ${line.promotion.name}`, `-${page.amount(line.promotion.amount)}`);
  }
  if (line.discountAmount !== null) page.printer.line(`  remise -${page.amount(line.discountAmount)}`);
}

/** A long name leaves its amount a line of its own: cut short, it would read as another one. */
function namedAmount(page: ReceiptPage, name: string, amount: string): void {
  const together = `  ${name} ${amount}`;
  if (columnsOf(together) <= page.width) {
    page.printer.line(together);
  } else {
    page.wrapped(name, '  ');
    page.printer.line(`  ${amount}`);
  }
}

export function printSerial(page: ReceiptPage, kind: SerialTracking | undefined, serial: string): void {
  for (const line of serialLines(kind, serial, page.width)) page.printer.line(line);
}

/** A serial number with its label, on a line of its own when both do not fit on one. */
export function serialLines(kind: SerialTracking | undefined, serial: string, width: number): string[] {
  const label = kind === 'imei' ? 'IMEI' : 'N° série';
  const together = `  ${label} : ${serial}`;
  const lines =
    columnsOf(together) <= width
      ? [together]
      : [`  ${label} :`, ...wrap(serial, width - 4).map((piece) => `    ${piece}`)];
  if (imeiUnverified(serial, kind ?? null)) lines.push('    (IMEI non vérifié)');
  return lines;
}
