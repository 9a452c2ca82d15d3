import { Fixed } from '@kavru/decimal/fixed';
import { isRecord } from '@kavru/domain/json-values';
import { isPlainAmount } from '@kavru/domain/money';
import { TIP_FLOOR, tipCap } from '@kavru/domain/payment-methods';
import { atLeastZero } from '../amounts.ts';
import type { Tip } from '../basket/requests.ts';

export type TipProblem = 'amount' | 'method' | 'too_large' | 'tenders';

/** The tip of a sale request cannot be taken as it was sent. */
export class TipInvalidError extends Error {
  readonly reason: TipProblem;

  constructor(reason: TipProblem, detail: string) {
    super(`invalid tip (${reason}): ${detail}`);
    this.reason = reason;
  }
}

export interface ParsedTip {
  amount: Fixed;
  method: Tip['method'];
}

/** Reads the tip of a request at the tenant's money scale. Without one the result is null. */
export function parseTip(tip: unknown, scale: number): ParsedTip | null {
  if (tip === undefined || tip === null) return null;
  if (!isRecord(tip)) throw new TipInvalidError('amount', 'the tip must be { amount, method }');

  const { amount, method } = tip;
  if (method !== 'cash' && method !== 'external_terminal') {
    const detail = `a tip is paid in cash or by card, never on the carnet (got ${JSON.stringify(method)})`;
    throw new TipInvalidError('method', detail);
  }
  if (!isPlainAmount(amount)) {
    const detail = `amount must be a positive decimal with at most 2 decimals, got ${JSON.stringify(amount)}`;
    throw new TipInvalidError('amount', detail);
  }
  const parsed = Fixed.fromString(amount, scale);
  if (parsed.isZero()) throw new TipInvalidError('amount', 'a tip must be more than 0');
  return { amount: parsed, method };
}

/** Catches the tip that was typed with a digit too many: it may not exceed the sale, or the floor on a small ticket. */
export function assertTipCap(amount: Fixed, total: Fixed): void {
  const floor = Fixed.fromUnits(TIP_FLOOR, total.scale);
  const cap = Fixed.fromUnits(tipCap(total.units), total.scale);
  if (amount.cmp(cap) <= 0) return;
  const detail = `a tip of ${amount} is more than ${cap} (the sale total, or ${floor} on a small ticket)`;
  throw new TipInvalidError('too_large', detail);
}

export interface TenderSums {
  /** What the goods cost. */
  total: Fixed;
  cash: Fixed;
  /** Every tender but cash, carnet and points: cheque, transfer and mobile money count as card. */
  card: Fixed;
  /** Carnet and points. */
  credit: Fixed;
  tip: ParsedTip | null;
}

export interface Settlement {
  changeGiven: Fixed;
  /** The cash that pays for goods: what was handed over without the change and the tip. */
  cashGoods: Fixed;
  nonCashGoods: Fixed;
}

/**
 * Sets the tenders against the sale. Only cash gives change; a cash tip comes on top of the cash due and is not
 * given back, a card tip is part of what the terminal took. "exceed" and "short" are for the caller to refuse.
 */
export function settleTenders({
  total,
  cash,
  card,
  credit,
  tip,
}: TenderSums): Settlement | 'exceed' | 'short' {
  const none = Fixed.zero(total.scale);
  const cashTip = tip?.method === 'cash' ? tip.amount : none;
  const cardTip = tip?.method === 'external_terminal' ? tip.amount : none;
  if (card.cmp(cardTip) < 0) {
    throw new TipInvalidError(
      'tenders',
      `a card tip of ${cardTip} needs card payments of at least that amount`,
    );
  }

  const nonCashGoods = credit.add(card.sub(cardTip));
  const due = total.sub(nonCashGoods);
  if (due.isNegative()) return 'exceed';

  const changeGiven = atLeastZero(cash.sub(due.add(cashTip)));
  const cashGoods = cash.sub(changeGiven).sub(cashTip);
  if (!cashGoods.add(nonCashGoods).eq(total)) return 'short';
  return { changeGiven, cashGoods, nonCashGoods };
}
