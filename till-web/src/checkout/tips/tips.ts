import { tipCap } from '@kavru/domain/payment-methods';

// All amounts are in minor units of the shop's currency.

export type TipTenderKind = 'cash' | 'external_terminal' | 'credit';

/** Why a tip cannot be taken. The screens add "amount" for a text that is no amount. */
export type TipIssue = 'method' | 'too_large' | 'no_card' | 'amount';

export function tipIssue(payment: {
  tip: bigint;
  total: bigint;
  method: TipTenderKind;
  /** What is paid by card, in a payment of several parts. */
  cardPart?: bigint;
}): TipIssue | null {
  const { tip, total, method, cardPart } = payment;
  if (tip <= 0n) return null;
  if (method === 'credit') return 'method';
  if (tip > tipCap(total)) return 'too_large';
  if (method === 'external_terminal' && cardPart !== undefined && cardPart <= 0n) return 'no_card';
  return null;
}

/** Above half of the sale a tip is more often a slip of the finger: the cashier confirms it. */
export function isLargeTip(tip: bigint, total: bigint): boolean {
  return tip * 2n > total;
}

/** The tip that brings the total to the next multiple of the step; a round total gets a whole step. */
export function roundUpTip(total: bigint, step: bigint): bigint {
  return (total / step + 1n) * step - total;
}

/** The change that "keep it" turns into a tip. */
export function changeOf(received: bigint, due: bigint): bigint | null {
  return received > due ? received - due : null;
}

export function amountToCollect(due: bigint, tip: bigint, method: TipTenderKind): bigint {
  return (due > 0n ? due : 0n) + (method === 'cash' ? tip : 0n);
}

/** A tip goes only with cash or a card; every other way to pay counts as credit, which takes none. */
export function tipTenderKind(method: string): TipTenderKind {
  return method === 'cash' || method === 'external_terminal' ? method : 'credit';
}
