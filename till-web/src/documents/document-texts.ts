/*
 * Turns the fields of a sales document into the texts that the sheet, the list and the shared
 * message show. The functions keep no state: they read the record, and the current language and
 * locale at each call. The rule for hiding prices is held by showsPrices, and documentShareText
 * combines it with the other helpers to write the whole document as text.
 */
import type { DocumentAnswer, DocumentLine, SalesDocument } from '../api/records/documents.ts';
import type { Item } from '../api/routes.ts';
import { METHOD_LABELS } from '../checkout/tenders/tender-labels.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { divideHalfUp, formatScaled, parseScaled } from '../format/exact-numbers.ts';
import { amountWithUnit, currencyCode, currentLocale } from '../format/locale.ts';
import { formatDecimal, formatQuantity } from '../format/money.ts';
import { capitalizeFirst, localizedName, markTranslatable, translate } from '../language/translate.ts';
import { amountInWords } from './amount-in-words.ts';

/**
 * The labels are marked here and translated in kindText at each call, so they follow the language
 * in use then.
 */
const DOCUMENT_KIND_LABELS = markTranslatable({
  invoice: 'Facture',
  quote: 'Devis',
  delivery_note: 'Bon de livraison',
});
const DOCUMENT_PAYMENT_LABELS = { ...METHOD_LABELS, credit: markTranslatable('Reste dû (crédit client)') };

export function kindText({ kind }: SalesDocument): string {
  return translate(DOCUMENT_KIND_LABELS[kind]);
}

/**
 * Only a delivery note can hide its prices; for the other kinds the flag has no effect.
 */
export function showsPrices({ kind, showPrices }: SalesDocument): boolean {
  return kind !== 'delivery_note' || showPrices;
}

export function buyerHeading({ kind }: SalesDocument): string {
  return kind === 'delivery_note' ? translate('Livré à') : translate('Client');
}

export function demoNoticeOf(document: SalesDocument): string | undefined {
  return document.demoWatermark && currentLocale().pack?.demoNotice;
}

/** With two decimals, halves up. */
export function unitPriceExclTax({
  quantity,
  lineSubtotal,
}: Pick<DocumentLine, 'quantity' | 'lineSubtotal'>): string {
  // The price is derived from the subtotal in whole numbers, without floating point. For a
  // quantity of 1.500 and a subtotal of 10.00, 1000n * 1000n is divided by 1500n, which rounds to
  // 667n, that is 6.67.
  const thousandths = parseScaled(quantity, 3);
  // A quantity of zero gives a price of zero, because dividing a BigInt by zero throws.
  return formatScaled(
    thousandths === 0n ? 0n : divideHalfUp(parseScaled(lineSubtotal, 2) * 1000n, thousandths),
    2,
  );
}

/**
 * Absent parts vanish along with their separator. The reference gets "N°" for a cheque and stands
 * bare for other methods. The amount is left to the caller.
 */
export function documentPaymentText({
  method,
  reference,
  bank,
  dueDate,
}: Item<SalesDocument['payments']>): string {
  return [
    translate(DOCUMENT_PAYMENT_LABELS[method]),
    reference && (method === 'cheque' ? translate('N° {n}', { n: reference }) : reference),
    bank,
    dueDate && translate('à encaisser le {date}', { date: formatReceiptDate(dueDate) }),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** `null` for a total that has no words. */
export function totalInWords(total: string): string | null {
  try {
    return capitalizeFirst(amountInWords(total, currencyCode()));
  } catch (error) {
    // Only a RangeError counts as a total without words. Any other error goes on, so that a real
    // failure does not pass for a missing sentence.
    if (error instanceof RangeError) return null;
    throw error;
  }
}

/** The document as a WhatsApp message. */
export function documentShareText({ document, seller }: DocumentAnswer): string {
  const { kind, buyer, validUntil, payments } = document;
  const priced = showsPrices(document);
  const total = (label: string, amount: string) => `${label} : ${amountWithUnit(amount)}`;
  // Each inner list is a paragraph and each entry a line of it. The asterisks make WhatsApp show
  // bold text.
  const paragraphs = [
    [`*${seller.legalName ?? seller.name}*`, seller.ice && `ICE ${seller.ice}`],
    [
      `*${translate('{kind} N° {n}', { kind: kindText(document), n: document.number })}* · ${formatReceiptDate(document.businessDate)}`,
      validUntil && `${translate("Valable jusqu'au")} : ${formatReceiptDate(validUntil)}`,
      buyer.name && `${buyerHeading(document)} : ${buyer.name}`,
      buyer.ice && `ICE ${buyer.ice}`,
    ],
    [
      priced && `${translate('Désignation')} — ${translate('Montant HT')}`,
      ...document.lines.map(
        (line) =>
          `${formatQuantity(line.quantity)} × ${localizedName(line)}${priced ? ` : ${formatDecimal(line.lineSubtotal)}` : ''}`,
      ),
    ],
    [
      priced && total(translate('Total HT'), document.subtotal),
      priced && total(translate('Total TVA'), document.taxTotal),
      priced && `*${total(translate('Total TTC'), document.total)}*`,
      kind === 'invoice' &&
        payments.length > 0 &&
        `${translate('Mode de paiement')} : ${payments.map(documentPaymentText).join(' — ')}`,
    ],
    [document.note],
    [seller.footer],
    [demoNoticeOf(document)],
  ];
  // Empty lines go first, then the paragraphs left empty. A delivery note without prices thus
  // loses its totals paragraph and leaves no double gap.
  return paragraphs
    .map((lines) => lines.filter(Boolean).join('\n'))
    .filter(Boolean)
    .join('\n\n');
}
