import type { MobileMoneyProvider, TenderMethod } from '@kavru/domain/payment-methods';
import type { TenderRequest } from '../../api/records/sales.ts';
import { fromMinorUnits } from '../../format/money.ts';
import {
  EMPTY_MOBILE_MONEY_ENTRY,
  isMobileMoneyEntryComplete,
  type MobileMoneyEntry,
  normalizeMobileMoneyEntry,
} from './mobile-money.ts';

/** What one payment can consist of; points need a customer who has some, and are always a part. */
export type SingleMethod = Exclude<TenderMethod, 'loyalty'>;

/** The parts of a split payment. Cash is never one of them: it is what is left. */
export type PartMethod = Exclude<TenderMethod, 'cash'>;

export interface ChequeEntry {
  /** The cheque's number. */
  reference: string;
  bank: string;
  /** "YYYY-MM-DD", or the empty text for a cheque that is cashed at once. */
  dueDate: string;
}

export const EMPTY_CHEQUE_ENTRY: ChequeEntry = { reference: '', bank: '', dueDate: '' };

/** What is noted down besides the amount. Every kind has its own place, so that a change of mind loses nothing. */
export interface TenderDetails {
  /** Of the card terminal's ticket, or of a transfer. */
  reference: string;
  cheque: ChequeEntry;
  mobileMoney: MobileMoneyEntry;
}

export const NO_DETAILS: TenderDetails = {
  reference: '',
  cheque: EMPTY_CHEQUE_ENTRY,
  mobileMoney: EMPTY_MOBILE_MONEY_ENTRY,
};

export interface PaymentPart extends TenderDetails {
  /** Identifies the part on this screen only. */
  key: string;
  method: PartMethod;
  /** As typed. */
  amount: string;
}

/** Without these a payment could not be found again at the bank or on the telephone. */
export function hasNeededDetails(method: TenderMethod, details: TenderDetails): boolean {
  if (method === 'cheque') return details.cheque.reference.trim() !== '';
  if (method === 'mobile_money') return isMobileMoneyEntryComplete(details.mobileMoney);
  return true;
}

/** One payment as the checkout takes it. The amount has a point. */
export function requestTender(method: TenderMethod, amount: string, details: TenderDetails): TenderRequest {
  switch (method) {
    case 'cash':
    case 'loyalty':
      return { method, amount };
    case 'credit':
      return { method, amount, reference: null };
    case 'external_terminal':
    case 'bank_transfer':
      return { method, amount, reference: details.reference.trim() || null };
    case 'cheque':
      return { method, amount, ...chequeTenderFields(details.cheque) };
    case 'mobile_money':
      return { method, amount, ...mobileMoneyTenderFields(details.mobileMoney) };
  }
}

function chequeTenderFields(cheque: ChequeEntry): Pick<TenderRequest, 'reference' | 'bank' | 'dueDate'> {
  const bank = cheque.bank.trim();
  return {
    reference: cheque.reference.trim() || null,
    ...(bank && { bank }),
    ...(cheque.dueDate && { dueDate: cheque.dueDate }),
  };
}

function mobileMoneyTenderFields(entry: MobileMoneyEntry): {
  provider?: MobileMoneyProvider;
  reference: string;
} {
  const { provider, reference } = normalizeMobileMoneyEntry(entry);
  return { ...(provider && { provider }), reference };
}

/** What the parts leave to pay; below zero when they are too much. A part without an amount counts as nothing. */
export function remainingAfterParts(total: bigint, amounts: readonly (bigint | null)[]): bigint {
  return amounts.reduce<bigint>((left, amount) => left - (amount ?? 0n), total);
}

/** The place of the first card, which a card tip is debited with; −1 without a card. */
export function firstCardPart(parts: readonly PaymentPart[]): number {
  return parts.findIndex((part) => part.method === 'external_terminal');
}

/** A split payment: its parts in order, then the cash. */
export function splitRequestTenders(payment: {
  parts: readonly PaymentPart[];
  /** In minor units, one for each part. */
  amounts: readonly (bigint | null)[];
  cashReceived: bigint;
  cardTip: bigint;
  scale: number;
}): TenderRequest[] {
  const { parts, amounts, cashReceived, cardTip, scale } = payment;
  const tipped = firstCardPart(parts);
  const tenders = parts.map((part, place) => {
    const amount = (amounts[place] ?? 0n) + (place === tipped ? cardTip : 0n);
    return requestTender(part.method, fromMinorUnits(amount, scale), part);
  });
  if (cashReceived > 0n) {
    tenders.push(requestTender('cash', fromMinorUnits(cashReceived, scale), NO_DETAILS));
  }
  return tenders;
}
