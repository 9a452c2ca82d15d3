import type { ReturnReasonCode } from '@kavru/domain/payment-methods';
import type { PaperWidth } from '../bytes/text-layout.ts';
import type { CreditNote } from './credit-note-record.ts';
import { printSerial, quantityRow } from './receipt-lines.ts';
import { ReceiptPage } from './receipt-page.ts';

const REASONS: Readonly<Record<ReturnReasonCode, string>> = {
  defective: 'Produit défectueux',
  wrong_item: "Erreur d'article",
  customer_changed_mind: "Changement d'avis",
  expired: 'Produit périmé',
  other: 'Autre',
};
const REASON: ReadonlyMap<string, string> = new Map(Object.entries(REASONS));

/** The printer's bytes of a return's credit note. */
export function creditNoteToEscPos(note: CreditNote, { paperWidth }: { paperWidth: PaperWidth }): Uint8Array {
  const page = new ReceiptPage(paperWidth, note.currency);
  page.printer.init();
  page.head(note.store);
  page.sellerIds(note.store);
  page.large('AVOIR');
  page.duplicateMark(note.copy);

  page.printer.align('left');
  page.rule();
  printOrigin(page, note);
  page.rule();

  for (const line of note.lines) {
    page.wrapped(line.nameFr);
    quantityRow(page, line);
    for (const serial of line.serials ?? []) printSerial(page, line.serialKind, serial);
  }

  page.rule();
  page.taxRows(note.refundSubtotal, note.vatByRate);
  page.bigTotal('REMBOURSÉ', note.refundTotal);
  if (note.refundToPoints) {
    page.amountRow('Rendu en points fidélité', note.refundToPoints.amount);
    page.wrapped(`${note.refundToPoints.points} points recrédités`, '  ');
  }
  page.amountsNote();
  page.rule();
  return page.end();
}

/** Which sale it reverses, why, and who answers for it. */
function printOrigin(page: ReceiptPage, note: CreditNote): void {
  page.numberAndDate(note.creditNoteNumber, note);
  page.wrapped(`Ticket d'origine : ${note.originalSaleNumber}`);
  if (note.exchangeId) page.wrapped('Échange (retour + nouvel achat)');
  const reason = [REASON.get(note.reasonCode ?? ''), note.reason].filter(Boolean).join(' — ');
  if (reason) page.wrapped(`Motif : ${reason}`);
  if (note.approvedByName) page.wrapped(`Validé par : ${note.approvedByName}`);
  if (note.requestedByName) page.wrapped(`Demandé par : ${note.requestedByName}`);
}
