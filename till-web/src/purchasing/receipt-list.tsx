/*
 * Lists receipts with their number, time and total, a page at a time, under a title the caller
 * gives.
 */
import type { ReceiptSummary } from '../api/calls/purchasing-api.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { SubsectionTitle } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { PurchaseMoney } from './purchase-money.tsx';

/** Deliveries under a heading; nothing when there is none. */
export function ReceiptList({ title, receipts }: { title: string; receipts: readonly ReceiptSummary[] }) {
  // This hook has to stay above the early return. React needs the same hooks on each render, and a
  // list that held receipts can come back empty once the account is read again.
  const { shown, more } = useLongList(receipts);
  if (receipts.length === 0) return null;
  return (
    <section>
      <SubsectionTitle>{title}</SubsectionTitle>
      <ul className="divide-y divide-line text-sm">
        {shown.map(({ receiptId, number, receivedAt, total }) => (
          <li key={receiptId} className="flex items-baseline gap-3 py-2">
            <LeftToRight className="whitespace-nowrap font-semibold">{number}</LeftToRight>
            <span className="grow text-ink-soft">{formatShortDateTime(receivedAt)}</span>
            <PurchaseMoney value={total} />
          </li>
        ))}
      </ul>
      {more}
    </section>
  );
}
