import type { Receipt } from '../api/records/documents.ts';
import { formatShopDateTime } from '../format/dates.ts';
import { currencyUnitMark } from '../format/locale.ts';
import { formatDecimal, formatQuantity, isZeroDecimal } from '../format/money.ts';
import { localizedName, translate } from '../language/translate.ts';

/** WhatsApp opens a chat with the number in the path, and the text written but not sent. */
const CLICK_TO_CHAT = 'https://wa.me/';

/** Moroccan mobile numbers begin with 5, 6 or 7. Inside the country a zero is dialled before them. */
const MOROCCAN_NATIONAL = /^0?([567][0-9]{8})$/;
const MOROCCAN = /^212[567][0-9]{8}$/;
const FOREIGN = /^[1-9][0-9]{7,14}$/;

/**
 * A typed telephone number with its country, without "+"; `null` for one that cannot be reached. Only a shop in
 * Morocco may leave the country out: elsewhere the same digits belong to somebody else.
 */
export function whatsAppNumber(typed: string, country: string): string | null {
  const written = typed.replace(/[\s.\-()/]/g, '');
  const number = withCountry(written) ?? (country === 'MA' ? withMorocco(written) : undefined);
  if (number === undefined) return null;
  return (number.startsWith('212') ? MOROCCAN : FOREIGN).test(number) ? number : null;
}

/** A number as it may be typed in that country. */
export function phoneExample(country: string): string {
  return country === 'MA' ? '06 12 34 56 78' : '+221 77 123 45 67';
}

/** The zero of the national form is often typed after the country too. */
function withCountry(written: string): string | undefined {
  return /^(?:\+|00)([0-9]+)$/.exec(written)?.[1]?.replace(/^2120/, '212');
}

function withMorocco(written: string): string | undefined {
  const national = MOROCCAN_NATIONAL.exec(written)?.[1];
  return national && `212${national}`;
}

export function whatsAppLink(number: string, text: string): string {
  return `${CLICK_TO_CHAT}${number}?text=${encodeURIComponent(text)}`;
}

/** The receipt as a message: what was bought and paid, without options, taxes and tenders. */
export function receiptShareText(receipt: Receipt): string {
  const { store, total, tip, receivableAmount, loyaltyPoints } = receipt;
  const money = (amount: string) => `${formatDecimal(amount)} ${currencyUnitMark()}`;
  const postedAt = formatShopDateTime(receipt.postedAt, receipt.timeZone, receipt.utcOffsetMinutes);
  const lines = [
    `*${store.name}*`,
    `${translate('Reçu N° {n}', { n: receipt.saleNumber })} · ${postedAt}`,
    '',
    ...receipt.lines.map(
      (line) =>
        `${formatQuantity(line.quantity)} × ${localizedName(line)} : ${formatDecimal(line.lineTotal)}`,
    ),
    '',
    `*${translate('TOTAL')} : ${money(tip?.totalPaid ?? total)}*`,
    !isZeroDecimal(receivableAmount) &&
      `${translate('Ajouté au crédit client')} : ${money(receivableAmount)}`,
    Boolean(loyaltyPoints) && `${translate('Points fidélité gagnés :')} ${loyaltyPoints}`,
    '',
    store.footer || translate('Merci de votre visite !'),
    receipt.demoNotice,
  ];
  return lines.filter((line) => typeof line === 'string').join('\n');
}
