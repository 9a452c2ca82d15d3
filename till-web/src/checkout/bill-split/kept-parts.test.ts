/*
 * Checks that paid parts outlive the panel in local storage, and that they follow the guests when
 * tables are joined.
 */
import { expect, it } from 'vitest';
import { type BillSplit, paySplitPart, startBillSplit } from './bill-split.ts';
import { joinSplits } from './join-splits.ts';
import { forgetSplit, keepSplit, keptSplit } from './kept-parts.ts';

// The total is not stored: it comes from whoever asks. Table 3 has no paid part, so nothing is
// kept for it.
it('knows what guests have paid of a bill, whatever its total has become, until it is settled', () => {
  const split = paySplitPart(startBillSplit(10_000n, 3), { method: 'cash', received: 5000n }) as BillSplit;
  keepSplit('table 7', split);
  keepSplit('table 3', startBillSplit(4000n, 2));
  expect(keptSplit('table 7', 12_000n)).toEqual({ ...split, total: 12_000n });
  expect(keptSplit('table 3', 4000n)).toBeNull();

  forgetSplit('table 7');
  expect(keptSplit('table 7', 12_000n)).toBeNull();
});

// A bill with nothing kept counts as one part, so 3 and 1 make 4, then 4 and 2 make 6. The second
// joining of `b` finds nothing left to move, and must not add the payments twice.
it('takes the paid parts along when two tables share one bill', () => {
  const [three, two] = [startBillSplit(9000n, 3), startBillSplit(4000n, 2)].map(
    (split) => paySplitPart(split, { method: 'cash' }) as BillSplit,
  );
  keepSplit('a', three!);
  joinSplits('a', 'b');
  expect(keptSplit('b', 0n)).toEqual({ total: 0n, count: 4, payments: three!.payments });
  keepSplit('c', two!);
  joinSplits('b', 'c');
  joinSplits('b', 'c');
  expect(keptSplit('c', 0n)).toEqual({
    total: 0n,
    count: 6,
    payments: [...two!.payments, ...three!.payments],
  });
  expect([keptSplit('a', 0n), keptSplit('b', 0n)]).toEqual([null, null]);
});
