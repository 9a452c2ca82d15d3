import type { CheckBill } from '@kavru/checkout-engine/restaurant/check-bill';
import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { currencySymbol, moneyScale, storedAmount } from '@kavru/domain/money';
import { setApart } from '@kavru/domain/text-direction';
import { DEFAULT_TIME_ZONE } from '@kavru/domain/time/local-time';
import { buildOrderSlipData } from '../kitchen/paper/order-slip.ts';
import { checkHeader, clock, comboTag, KitchenPage, optionName } from '../kitchen/paper/page.ts';
import { numberOf } from '../kitchen/paper/ticket-data.ts';
import { cutTo, frAmount, frQty, type PaperWidth } from '../printing/bytes/text-layout.ts';
import type { CopyKind } from '../printing/documents/receipt-record.ts';

/** The bill that a table is shown before it pays. A till without a printer shows this record on its screen. */
export type PreBillData = ReturnType<typeof buildPreBillData>;

interface PreBillOptions {
  copy: CopyKind;
  storeName?: string;
  timeZone?: string;
  at?: string;
}

export function buildPreBillData(
  { order, revision, tableLabel, covers, serverName, perPerson }: CheckBill,
  { copy, storeName, timeZone = DEFAULT_TIME_ZONE, at = new Date().toISOString() }: PreBillOptions,
) {
  const { time, date } = clock(timeZone, at);
  const { items, total } = buildOrderSlipData(order, revision);
  return {
    orderId: order.orderId,
    revision: revision.revision,
    copy,
    storeName: storeName ?? null,
    ...numberOf(order),
    table: tableLabel,
    covers,
    server: serverName,
    time,
    date,
    items: revision.lines.map(({ priced, comp }, index) => ({
      ...items[index]!,
      amount: priced.lineGross,
      ...(comp && { offert: true as const, originalAmount: comp.originalGross }),
    })),
    linesTotal: revision.total,
    total,
    perPerson,
  };
}

export function preBillToEscPos(
  data: PreBillData,
  { paperWidth, currency = DEFAULT_CURRENCY }: { paperWidth: PaperWidth; currency?: string },
): Uint8Array {
  const page = new KitchenPage(paperWidth);
  const { printer } = page;
  const scale = moneyScale(currency);
  const amount = (text: string) => frAmount(storedAmount(text, scale).toString(), scale);
  const money = (text: string) => `${amount(text)} ${currencySymbol(currency)}`;

  printHead(page, data);
  page.rule();
  for (const item of data.items) printItem(page, item, amount(item.amount));
  page.rule();

  // Less than the lines after a discount on the whole basket; more with taxes that the prices do not include.
  const adjustment = storedAmount(data.total, scale).sub(storedAmount(data.linesTotal, scale));
  if (!adjustment.isZero()) {
    const label = adjustment.isNegative() ? 'Remise : ' : 'Taxes : +';
    printer.line((label + money(adjustment.toString())).padStart(page.width));
  }
  printer.bold(true);
  page.fitted(`TOTAL : ${money(data.total)}`, 2, 2);
  printer.bold(false);
  if (data.perPerson !== null) page.text(`Par personne : ${money(data.perPerson)}`);
  page.rule();
  printer.align('center');
  page.text("Ce document n'est pas un ticket de caisse");
  return page.end();
}

function printHead(page: KitchenPage, data: PreBillData): void {
  const { printer } = page;
  printer.align('center');
  if (data.storeName) printer.bold(true).line(cutTo(data.storeName, page.width)).bold(false);
  if (data.copy === 'duplicate') page.banner('*** REIMPRESSION ***');
  printer.bold(true);
  page.fitted('ADDITION', 2, 2);
  page.fitted(checkHeader({ ...data, server: null }), 2, 1);
  printer.bold(false);
  if (data.server) page.text(`Serveur : ${data.server}`);
  printer.line(`N° ${data.orderRef ?? data.orderNumber}  ${data.date} ${data.time}`).align('left');
}

function printItem(page: KitchenPage, item: PreBillData['items'][number], amount: string): void {
  const main = `${frQty(item.quantity)} x ${setApart(item.nameFr)}${item.offert ? ' (offert)' : ''}`;
  const gap = page.gap(main, amount);
  if (gap >= 1) {
    page.printer.line(main + ' '.repeat(gap) + amount);
  } else {
    page.text(main);
    page.printer.align('right').line(amount).align('left');
  }
  if (item.combo) page.indented(comboTag(item.combo), '    ');
  for (const option of item.modifiers) page.detail(`+ ${optionName(option)}`);
}
