import type { TenderMethod } from '@kavru/domain/payment-methods';
import { markTranslatable } from '../../language/translate.ts';

/** How the payment dialog calls each way to pay. */
export const METHOD_LABELS: Record<TenderMethod, string> = markTranslatable({
  cash: 'Espèces',
  external_terminal: 'Carte (TPE)',
  credit: 'Crédit client',
  cheque: 'Chèque',
  bank_transfer: 'Virement',
  mobile_money: 'Mobile money',
  loyalty: 'Points fidélité',
});
