import type { TenderRequest } from '../../api/records/sales.ts';
import { fromMinorUnits } from '../../format/money.ts';

// One bill that guests pay one after the other. All amounts are minor units.

export const SPLIT_PARTS_MIN = 2;
export const SPLIT_PARTS_MAX = 20;

export interface PaidPart {
  method: 'cash' | 'external_terminal';
  amount: bigint;
  /** What the guest handed over; by card, the amount. */
  received: bigint;
  reference: string | null;
}

export interface BillSplit {
  total: bigint;
  /** Of the parts, paid or not. */
  count: number;
  payments: readonly PaidPart[];
}

export interface PartEntry {
  method: PaidPart['method'];
  /** The next equal part unless given. */
  amount?: bigint | undefined;
  /** Exactly the part unless given. */
  received?: bigint | undefined;
  reference?: string;
}

const sum = (amounts: readonly bigint[]) => amounts.reduce((all, amount) => all + amount, 0n);

export function startBillSplit(total: bigint, covers: number | null): BillSplit {
  return { total, count: Math.min(Math.max(covers ?? 0, SPLIT_PARTS_MIN), SPLIT_PARTS_MAX), payments: [] };
}

export function splitRemaining({ total, payments }: BillSplit): bigint {
  return total - sum(payments.map(({ amount }) => amount));
}

/** The parts still to pay. They are equal, and the last takes what does not divide. */
export function splitParts(split: BillSplit): bigint[] {
  const remaining = splitRemaining(split);
  if (remaining <= 0n) return [];
  const left = Math.max(split.count - split.payments.length, 1);
  const each = remaining / BigInt(left);
  return [...Array<bigint>(left - 1).fill(each), remaining - each * BigInt(left - 1)];
}

export function nextSplitPart(split: BillSplit): bigint {
  return splitParts(split)[0] ?? 0n;
}

/** The split with one more part paid, or which of the two amounts cannot be. */
export function paySplitPart(split: BillSplit, entry: PartEntry): BillSplit | 'amount' | 'received' {
  const { method, amount = nextSplitPart(split) } = entry;
  const remaining = splitRemaining(split);
  if (amount <= 0n || amount > remaining) return 'amount';
  const received = method === 'cash' ? (entry.received ?? amount) : amount;
  if (received < amount) return 'received';
  const reference = (method !== 'cash' && entry.reference?.trim()) || null;
  const payments = [...split.payments, { method, amount, received, reference }];
  return { ...split, payments, count: Math.max(split.count, payments.length + (amount < remaining ? 1 : 0)) };
}

export function undoSplitPart(split: BillSplit): BillSplit {
  return { ...split, payments: split.payments.slice(0, -1) };
}

/** `null` until the parts make the total. All cash is one tender, the last, from which the till gives the change. */
export function splitTenders(split: BillSplit, scale: number): TenderRequest[] | null {
  const { payments } = split;
  if (payments.length === 0 || splitRemaining(split) !== 0n) return null;
  const cash = sum(payments.filter(({ method }) => method === 'cash').map(({ received }) => received));
  const cards = payments
    .filter(({ method }) => method !== 'cash')
    .map(({ method, amount, reference }) => ({ method, amount: fromMinorUnits(amount, scale), reference }));
  return cash > 0n ? [...cards, { method: 'cash', amount: fromMinorUnits(cash, scale) }] : cards;
}
