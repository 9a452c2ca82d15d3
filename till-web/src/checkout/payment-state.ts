import type { TenderRequest, Tip } from '../api/records/sales.ts';
import { newUuid } from '../base/new-uuid.ts';
import {
  fromMinorUnits,
  isDecimalInput,
  positiveMinorUnits,
  toMinorUnits,
  withComma,
} from '../format/money.ts';
import { type PointsPart, type PointsTerms, pointsPart } from './loyalty-part.ts';
import {
  firstCardPart,
  hasNeededDetails,
  NO_DETAILS,
  type PartMethod,
  type PaymentPart,
  remainingAfterParts,
  requestTender,
  type SingleMethod,
  splitRequestTenders,
  type TenderDetails,
} from './tenders/tenders.ts';
import {
  amountToCollect,
  changeOf,
  isLargeTip,
  type TipIssue,
  type TipTenderKind,
  tipIssue,
  tipTenderKind,
} from './tips/tips.ts';

/** Everything that the cashier typed and chose. Amounts are texts until they are read here. */
export interface PaymentEntry extends TenderDetails {
  method: SingleMethod;
  /** `null` while one payment covers everything. */
  parts: readonly PaymentPart[] | null;
  /** The cash that was handed over; empty means exactly what is due. */
  received: string;
  /** The empty text for nobody. */
  creditCustomerId: string;
  tip: string;
  /** Asked in a split payment only. */
  tipPaidBy: Tip['method'];
  /** The customer really leaves so large a tip. */
  tipConfirmed: boolean;
}

export function newEntry(creditCustomerId: string | null): PaymentEntry {
  return {
    ...NO_DETAILS,
    method: 'cash',
    parts: null,
    received: '',
    creditCustomerId: creditCustomerId ?? '',
    tip: '',
    tipPaidBy: 'cash',
    tipConfirmed: false,
  };
}

/** An amount as a field shows it, decimals and all. */
export function fieldAmount(units: bigint, scale: number): string {
  return withComma(fromMinorUnits(units, scale));
}

/** Begins a split payment, or adds to it. The cash that was counted before no longer fits. */
export function withPart(
  entry: PaymentEntry,
  method: PartMethod,
  amount: bigint,
  scale: number,
): PaymentEntry {
  const part = {
    ...NO_DETAILS,
    key: newUuid(),
    method,
    amount: amount > 0n ? fieldAmount(amount, scale) : '',
  };
  return { ...entry, parts: [...(entry.parts ?? []), part], received: '' };
}

export function withoutParts(entry: PaymentEntry): PaymentEntry {
  return { ...entry, parts: null, received: '' };
}

/** Somebody else collects the points. Those of the customer before pay nothing, and their account is no longer meant. */
export function withCustomer(entry: PaymentEntry, before: string | null, now: string | null): PaymentEntry {
  const parts = entry.parts?.filter(({ method }) => method !== 'loyalty') ?? [];
  const isPreset = entry.creditCustomerId === (before ?? '');
  return {
    ...entry,
    parts: parts.length > 0 ? parts : null,
    creditCustomerId: isPreset ? (now ?? '') : entry.creditCustomerId,
  };
}

/** What stays as it is while the dialog is open. Amounts are minor units of the shop's currency, here and below. */
export interface PaymentTerms {
  total: bigint;
  scale: number;
  tipsTaken: boolean;
  points: PointsTerms;
}

interface TipState {
  method: TipTenderKind;
  /** What is really taken: nothing while there is an issue. */
  amount: bigint;
  issue: TipIssue | null;
  needsConfirmation: boolean;
  /** The tip that "keep the change" would make. */
  keepChange: bigint | null;
}

export interface PaymentState {
  /** One for each part; `null` for a text that is no amount. */
  amounts: readonly (bigint | null)[];
  /** What the parts leave for cash; below zero when they are too much. */
  left: bigint;
  usesCredit: boolean;
  /** Whether cash is counted at all. */
  takesCash: boolean;
  cashDue: bigint;
  /** `null` for a text that is no amount. */
  cashReceived: bigint | null;
  /** `null` when the cash is not enough. */
  change: bigint | null;
  tip: TipState;
  /** The part that is paid with points, if any. */
  points: PointsPart | null;
  /** Whether the payment can be sent as it stands. */
  complete: boolean;
}

export function paymentState(entry: PaymentEntry, terms: PaymentTerms): PaymentState {
  const { parts, method } = entry;
  const { total, scale } = terms;
  const amounts = parts?.map((part) => positiveMinorUnits(part.amount, scale)) ?? [];
  const left = remainingAfterParts(total, amounts);
  const takesCash = parts ? left > 0n : method === 'cash';
  const counted = takesCash ? entry.received.trim() : '';

  const tip = tipState(entry, terms, { left, counted });
  const cashDue = amountToCollect(left, tip.amount, tip.method);
  const cashReceived = counted === '' ? cashDue : readAmount(counted, scale);
  const pointsAt = parts?.findIndex((part) => part.method === 'loyalty') ?? -1;
  const state = {
    amounts,
    left,
    usesCredit: parts ? parts.some((part) => part.method === 'credit') : method === 'credit',
    takesCash,
    cashDue,
    cashReceived,
    change: cashReceived !== null && cashReceived >= cashDue ? cashReceived - cashDue : null,
    tip,
    points: pointsAt < 0 ? null : pointsPart(amounts[pointsAt] ?? null, terms.points, scale),
  };
  return { ...state, complete: isComplete(entry, state, terms) };
}

/** What `text` says in minor units; `null` when it is no amount of this currency. */
function readAmount(text: string, scale: number): bigint | null {
  return isDecimalInput(text, scale) ? toMinorUnits(text, scale) : null;
}

/**
 * A tip that was typed before the cashier chose a payment that takes none stays in its field, out of sight, and
 * counts for nothing.
 */
function tipState(
  entry: PaymentEntry,
  { total, scale, tipsTaken }: PaymentTerms,
  { left, counted }: { left: bigint; counted: string },
): TipState {
  const method = tipMethod(entry);
  const none = { method, amount: 0n, issue: null, needsConfirmation: false, keepChange: null };
  if (!tipsTaken || method === 'credit') return none;

  const received = method === 'cash' && counted !== '' ? readAmount(counted, scale) : null;
  const keepChange = received === null ? null : changeOf(received, left > 0n ? left : 0n);
  const typed = entry.tip.trim() === '' ? 0n : readAmount(entry.tip, scale);
  const issue = typed === null ? 'amount' : tipIssue({ tip: typed, total, method });
  const amount = issue === null ? (typed ?? 0n) : 0n;
  return { method, amount, issue, needsConfirmation: amount > 0n && isLargeTip(amount, total), keepChange };
}

function tipMethod({ parts, method, tipPaidBy }: PaymentEntry): TipTenderKind {
  if (!parts) return tipTenderKind(method);
  return firstCardPart(parts) < 0 ? 'cash' : tipPaidBy;
}

function isComplete(
  entry: PaymentEntry,
  state: Omit<PaymentState, 'complete'>,
  { points }: PaymentTerms,
): boolean {
  const { parts, method } = entry;
  const { tip } = state;
  if (tip.issue !== null || (tip.needsConfirmation && !entry.tipConfirmed)) return false;
  if (state.usesCredit && entry.creditCustomerId === '') return false;
  if (!parts) return hasNeededDetails(method, entry) && (method !== 'cash' || state.change !== null);
  return (
    parts.length > 0 &&
    !state.amounts.includes(null) &&
    state.left >= 0n &&
    state.change !== null &&
    parts.every((part) => hasNeededDetails(part.method, part)) &&
    (state.points === null || (state.points.issue === null && points.answer !== null))
  );
}

/** The payment as the checkout takes it. Only for a complete one. */
export function tendersOf(entry: PaymentEntry, state: PaymentState, terms: PaymentTerms): TenderRequest[] {
  const { parts, method } = entry;
  const { scale, total } = terms;
  const cashReceived = state.cashReceived ?? 0n;
  const cardTip = state.tip.method === 'external_terminal' ? state.tip.amount : 0n;
  if (parts) return splitRequestTenders({ parts, amounts: state.amounts, cashReceived, cardTip, scale });
  const amount = method === 'cash' ? cashReceived : total + cardTip;
  return [requestTender(method, fromMinorUnits(amount, scale), entry)];
}

/** The tip as the checkout takes it, beside the tenders. */
export function tipOf({ tip }: PaymentState, scale: number): Tip | undefined {
  if (tip.amount === 0n || tip.method === 'credit') return undefined;
  return { amount: fromMinorUnits(tip.amount, scale), method: tip.method };
}

/** In minor units whatever the currency: the notes that people pay with. */
const CASH_STEPS = [1000n, 5000n, 10_000n, 20_000n];

/** The amounts that a customer is likely to hand over: the exact one, and the next round ones. */
export function quickCashAmounts(due: bigint): bigint[] {
  const round = CASH_STEPS.map((step) => ((due + step - 1n) / step) * step);
  const likely = [due, ...round].filter((amount) => amount > 0n);
  return [...new Set(likely)].sort((one, other) => (one < other ? -1 : 1));
}
