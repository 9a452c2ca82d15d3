import type { SaleTender } from '@kavru/checkout-engine/sales/sale-types';
import { mobileMoneyDetail } from '@kavru/domain/mobile-money-statement';
import { isZeroAmount } from '@kavru/domain/money';
import type { TenderMethod } from '@kavru/domain/payment-methods';
import { cutTo, fitScale, frDate, ORDER_MODE_LABEL, type PaperWidth } from '../bytes/text-layout.ts';
import { printLines } from './receipt-lines.ts';
import { ReceiptPage } from './receipt-page.ts';
import type { Receipt, ReceiptOrder } from './receipt-record.ts';

const TENDER: Readonly<Record<TenderMethod, string>> = {
  cash: 'Espèces',
  external_terminal: 'Carte (TPE)',
  credit: 'Crédit client',
  cheque: 'Chèque',
  bank_transfer: 'Virement',
  loyalty: 'Points fidélité',
  mobile_money: 'Mobile money',
};

export interface ReceiptPrintOptions {
  paperWidth: PaperWidth;
  /** Opens the cash drawer as soon as the printer takes the receipt. */
  drawer: boolean;
}

/** The printer's bytes of a sale's receipt. */
export function receiptToEscPos(receipt: Receipt, { paperWidth, drawer }: ReceiptPrintOptions): Uint8Array {
  const page = new ReceiptPage(paperWidth, receipt.currency);
  page.printer.init();
  if (drawer) page.printer.openDrawer();

  page.head(receipt.store);
  page.sellerIds(receipt.store);
  page.printer.line('Reçu de caisse');
  page.duplicateMark(receipt.copy);
  if (receipt.order) printOrder(page, receipt.order, paperWidth === 80 ? 3 : 2);

  page.printer.align('left');
  page.rule();
  page.numberAndDate(receipt.saleNumber, receipt);
  if (receipt.staffName) page.wrapped(`Caissier : ${receipt.staffName}`);
  if (receipt.priceGroup) page.wrapped(`Tarif client : ${receipt.priceGroup}`);
  page.rule();

  printLines(page, receipt.lines, receipt.priceGroup);
  printTotals(page, receipt);
  printPayment(page, receipt);

  page.rule();
  page.printer.align('center');
  page.wrapped(receipt.store.footer ?? 'Merci de votre visite !');
  if (receipt.demoNotice) page.wrapped(receipt.demoNotice);
  return page.end();
}

/** The order number is what the customer listens for: as large as the paper allows. */
function printOrder(page: ReceiptPage, order: ReceiptOrder, maxScale: number): void {
  const title = `COMMANDE N° ${order.ref ?? order.number}`;
  const scale = fitScale(title, page.width, maxScale);
  page.printer.bold(true).size(scale, scale).line(title).size(1, 1);
  page.printer.line(ORDER_MODE_LABEL[order.mode]).bold(false);
  if (order.label) page.wrapped(order.label);
  if (order.addition) {
    page.bold('AJOUT À LA COMMANDE');
    page.wrapped(`Reçu initial N° ${order.addition.originalReceiptNumber}`);
  }
}

function printTotals(page: ReceiptPage, receipt: Receipt): void {
  const { promotionBasket, basketDiscount, tip } = receipt;
  if (promotionBasket) {
    const label = cutTo(`Dont promo (${promotionBasket.name})`, page.width - 12);
    page.amountRow(label, promotionBasket.total);
  }
  if (basketDiscount) page.amountRow(`Dont remise (${basketDiscount.label})`, basketDiscount.total);

  page.rule();
  page.taxRows(receipt.subtotal, receipt.vatByRate);
  page.bigTotal('TOTAL', receipt.total);
  if (tip) {
    const byCard = tip.method === 'external_terminal';
    page.amountRow(byCard ? 'Pourboire carte (hors TVA)' : 'Pourboire (hors TVA)', tip.amount);
    page.printer.bold(true);
    page.amountRow('Total payé', tip.totalPaid);
    page.printer.bold(false);
  }
  page.amountsNote();
}

function printPayment(page: ReceiptPage, receipt: Receipt): void {
  page.rule();
  for (const tender of receipt.tenders) {
    page.amountRow(TENDER[tender.method], tender.amount);
    const detail = tenderDetail(tender);
    if (detail) page.wrapped(detail, '  ');
  }
  if (!isZeroAmount(receipt.changeGiven)) page.amountRow('Monnaie rendue', receipt.changeGiven);
  if (!isZeroAmount(receipt.receivableAmount)) {
    page.amountRow('Ajouté au crédit client', receipt.receivableAmount);
  }
  if (receipt.lines.some((line) => line.adjusted)) page.wrapped('* prix ou remise accordé par le gérant');
  if (receipt.loyaltyPoints) page.wrapped(`Points fidélité gagnés : ${receipt.loyaltyPoints}`);
}

/** What identifies a payment: its reference, its bank, the day on which a cheque may be cashed. */
export function tenderDetail(tender: SaleTender): string | null {
  switch (tender.method) {
    case 'loyalty':
      return tender.points === undefined ? null : `${tender.points} points`;
    case 'mobile_money':
      return mobileMoneyDetail(tender);
    case 'cheque':
      return bankDetail(tender, 'N°');
    case 'bank_transfer':
      return bankDetail(tender, 'Réf.');
    default:
      return null;
  }
}

function bankDetail(tender: SaleTender, referenceLabel: string): string | null {
  const parts = [
    tender.reference && `${referenceLabel} ${tender.reference}`,
    tender.bank,
    tender.dueDate && `à encaisser le ${frDate(tender.dueDate)}`,
  ];
  return parts.filter(Boolean).join(' · ') || null;
}
