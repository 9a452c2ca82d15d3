import { localStore } from '../../shell/storage.ts';
import { type BillSplit, type PaidPart, SPLIT_PARTS_MAX } from './bill-split.ts';

// What a guest has paid of a divided bill lies in the drawer, or is charged on the terminal, before the till books
// anything. It outlives a closed payment, a reload and an empty battery.

interface KeptBill {
  bill: string;
  count: number;
  payments: (Omit<PaidPart, 'amount' | 'received'> & { amount: string; received: string })[];
}

/** A bill that was paid at another till in the end is never asked for again. */
const KEPT_BILLS_MAX = 20;

function keptBills(): KeptBill[] {
  const stored = localStore.readJson('kavru.salle.parts');
  return Array.isArray(stored) ? stored : [];
}

export function keptSplit(bill: string, total: bigint): BillSplit | null {
  const kept = keptBills().find((one) => one.bill === bill);
  if (!kept) return null;
  const payments = kept.payments.map((part) => ({
    ...part,
    amount: BigInt(part.amount),
    received: BigInt(part.received),
  }));
  return { total, count: kept.count, payments };
}

export function keepSplit(bill: string, { count, payments }: Pick<BillSplit, 'count' | 'payments'>): void {
  const others = keptBills().filter((one) => one.bill !== bill);
  const texts = payments.map((part) => ({ ...part, amount: `${part.amount}`, received: `${part.received}` }));
  const kept = payments.length > 0 ? [{ bill, count, payments: texts }, ...others] : others;
  store(kept);
}

function store(bills: readonly KeptBill[]): void {
  localStore.write('kavru.salle.parts', JSON.stringify(bills.slice(0, KEPT_BILLS_MAX)));
}

/** The two tables share one bill now, of which the guests of the first have paid a part. */
export function joinSplits(merged: string, into: string): void {
  const bills = keptBills();
  const from = bills.find(({ bill }) => bill === merged);
  if (!from) return;
  const to = bills.find(({ bill }) => bill === into) ?? { count: 1, payments: [] };
  const count = Math.min(from.count + to.count, SPLIT_PARTS_MAX);
  const payments = [...to.payments, ...from.payments];
  const others = bills.filter(({ bill }) => bill !== merged && bill !== into);
  store([{ bill: into, count, payments }, ...others]);
}

/** Once it is paid. */
export function forgetSplit(bill: string): void {
  keepSplit(bill, { count: 0, payments: [] });
}
