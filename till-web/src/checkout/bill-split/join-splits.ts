import { SPLIT_PARTS_MAX } from './bill-split.ts';
import { keptBills, storeBills } from './kept-parts.ts';

/** The two tables share one bill now, of which the guests of the first have paid a part. */
export function joinSplits(merged: string, into: string): void {
  const bills = keptBills();
  const from = bills.find(({ bill }) => bill === merged);
  if (!from) return;
  const to = bills.find(({ bill }) => bill === into) ?? { count: 1, payments: [] };
  const count = Math.min(from.count + to.count, SPLIT_PARTS_MAX);
  const payments = [...to.payments, ...from.payments];
  const others = bills.filter(({ bill }) => bill !== merged && bill !== into);
  storeBills([{ bill: into, count, payments }, ...others]);
}
