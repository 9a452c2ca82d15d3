import { onStoredElsewhere } from '../../base/other-windows.ts';
import { localStore } from '../../base/storage.ts';
import type { BillSplit, PaidPart } from './bill-split.ts';

// What a guest has paid of a divided bill lies in the drawer, or is charged on the terminal, before the till books
// anything. It outlives a closed payment, a reload and an empty battery.

interface KeptBill {
  bill: string;
  count: number;
  payments: (Omit<PaidPart, 'amount' | 'received'> & { amount: string; received: string })[];
}

const KEY = 'kavru.salle.parts';
/** A bill that was paid at another till in the end is never asked for again. */
const KEPT_BILLS_MAX = 20;

export function keptBills(): KeptBill[] {
  const stored = localStore.readJson(KEY);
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
  storeBills(kept);
}

export function storeBills(bills: readonly KeptBill[]): void {
  localStore.write(KEY, JSON.stringify(bills.slice(0, KEPT_BILLS_MAX)));
}

/** Another window of this till may take the parts, or the whole bill. */
export const onSplitElsewhere = (listener: () => void) => onStoredElsewhere(KEY, listener);

/** Once it is paid. */
export function forgetSplit(bill: string): void {
  keepSplit(bill, { count: 0, payments: [] });
}
