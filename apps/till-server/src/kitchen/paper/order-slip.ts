import type { OrderRevision } from '@kavru/checkout-engine/order-book/order-records';
import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { currencySymbol, moneyScale, storedAmount } from '@kavru/domain/money';
import { setApart } from '@kavru/domain/text-direction';
import { DEFAULT_TIME_ZONE } from '@kavru/domain/time/local-time';
import {
  cutTo,
  frAmount,
  frQty,
  ORDER_MODE_LABEL,
  type PaperWidth,
} from '../../printing/bytes/text-layout.ts';
import { clock, comboTag, KitchenPage, modeAndLabel, optionName } from './page.ts';
import { type NumberedOrder, numberOf } from './ticket-data.ts';

/** What a customer who pays at pickup holds meanwhile. */
export type OrderSlipData = ReturnType<typeof buildOrderSlipData>;

export function buildOrderSlipData(
  order: NumberedOrder & { orderId: string },
  revision: Pick<OrderRevision, 'revision' | 'mode' | 'label' | 'createdAt' | 'lines' | 'total' | 'payable'>,
  { storeName, timeZone = DEFAULT_TIME_ZONE }: { storeName?: string; timeZone?: string } = {},
) {
  const { time, date } = clock(timeZone, revision.createdAt);
  return {
    orderId: order.orderId,
    ...numberOf(order),
    revision: revision.revision,
    mode: revision.mode,
    label: revision.label,
    modeLabel: ORDER_MODE_LABEL[revision.mode],
    storeName: storeName ?? null,
    time,
    date,
    items: revision.lines.map(({ input, nameFr, nameAr, modifiers, combo }) => ({
      quantity: input.quantity,
      nameFr,
      nameAr,
      modifiers: modifiers.map(({ nameFr, nameAr, quantity = 1 }) => ({
        nameFr,
        nameAr,
        ...(quantity > 1 && { quantity }),
      })),
      kitchenNote: input.kitchenNote ?? null,
      combo: combo && { nameFr: combo.nameFr, nameAr: combo.nameAr },
    })),
    total: revision.payable ?? revision.total,
  };
}

export function orderSlipToEscPos(
  data: OrderSlipData,
  { paperWidth, currency = DEFAULT_CURRENCY }: { paperWidth: PaperWidth; currency?: string },
): Uint8Array {
  const page = new KitchenPage(paperWidth);
  const { printer } = page;
  printer.align('center').bold(true);
  if (data.storeName) printer.line(cutTo(data.storeName, page.width));
  printer.line('BON DE COMMANDE');
  page.orderNumber(data);
  page.fitted(modeAndLabel(data), 2, 1);
  printer.bold(false);
  if (data.revision > 1) printer.line(`rév. ${data.revision}`);
  printer.line(`${data.date} ${data.time}`).align('left');

  page.rule();
  for (const item of data.items) {
    page.tagged(`${frQty(item.quantity)} x ${setApart(item.nameFr)}`, comboTag(item.combo));
    for (const option of item.modifiers) page.detail(`+ ${optionName(option)}`);
    if (item.kitchenNote) page.indented(item.kitchenNote, '    ');
  }
  page.rule();

  const scale = moneyScale(currency);
  const total = frAmount(storedAmount(data.total, scale).toString(), scale);
  printer.bold(true);
  page.fitted(`À PAYER : ${total} ${currencySymbol(currency)}`, 2, 2);
  printer.bold(false);
  page.rule();
  printer.align('center').line("Ce bon n'est pas un reçu");
  return page.end();
}
