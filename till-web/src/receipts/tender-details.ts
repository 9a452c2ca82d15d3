import { isMobileMoneyProvider } from '@kavru/domain/payment-methods';
import type { Tender, Tip } from '../api/records/sales.ts';
import { mobileMoneyLabel } from '../checkout/tenders/mobile-money.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { translate } from '../language/translate.ts';

/** What identifies a payment: its reference, its bank, the day on which a cheque may be cashed. `null` without any. */
export function tenderDetailText(tender: Tender): string | null {
  switch (tender.method) {
    case 'loyalty':
      return typeof tender.points === 'number' ? translate('{n} points', { n: tender.points }) : null;
    case 'mobile_money':
      return isMobileMoneyProvider(tender.provider)
        ? mobileMoneyLabel(tender.provider, tender.reference)
        : null;
    case 'cheque':
      return bankDetail(tender, tender.reference && translate('N° {n}', { n: tender.reference }));
    case 'bank_transfer':
      return bankDetail(tender, tender.reference && translate('Réf. {n}', { n: tender.reference }));
    default:
      return null;
  }
}

function bankDetail({ bank, dueDate }: Tender, reference: string | null): string | null {
  const due = dueDate && translate('à encaisser le {date}', { date: formatReceiptDate(dueDate) });
  return inOneLine([reference, bank, due]) || null;
}

/** What a sale's tip is called on the screen; the receipt has shorter words. */
export function tipText({ method }: Tip): string {
  return method === 'cash'
    ? translate('Pourboire en espèces (hors TVA)')
    : translate('Pourboire par carte (hors TVA)');
}
