/*
 * Checks the arithmetic of a divided bill on plain values, without a screen or storage: how parts
 * are cut, which payments are refused, and which tenders come out at the end.
 */
import { expect, it } from 'vitest';
import {
  type BillSplit,
  type PartEntry,
  paySplitPart,
  splitParts,
  splitTenders,
  startBillSplit,
  undoSplitPart,
} from './bill-split.ts';

/**
 * Pays the entries in order, each on the split the one before left. A refusal throws, so a wrong
 * setup fails with its reason.
 */
function paid(split: BillSplit, ...entries: PartEntry[]): BillSplit {
  return entries.reduce((before, entry) => {
    const after = paySplitPart(before, entry);
    if (typeof after === 'string') throw new Error(`refused: ${after}`);
    return after;
  }, split);
}

// No covers, or one, still makes two parts, and 25 covers are held to 20. The odd unit goes to the
// last part.
it.each([
  [10_000n, 3, [3333n, 3333n, 3334n]],
  [101n, null, [50n, 51n]],
  [101n, 1, [50n, 51n]],
  [2000n, 25, Array(20).fill(100n)],
])('divides %s among %s covers', (total, covers, parts) => {
  expect(splitParts(startBillSplit(total, covers))).toEqual(parts);
});

// The second payment leaves 4000 of 10 000 open with both parts used, so the count grows to 3.
it('keeps a part for what the last guest leaves unpaid', () => {
  const split = paid(
    startBillSplit(10_000n, 2),
    { method: 'cash', amount: 3000n },
    { method: 'cash', amount: 3000n },
  );
  expect(split.count).toBe(3);
  expect(splitParts(split)).toEqual([4000n]);
});

// The last case names no amount, so the part is 5000 and 4999 falls one short.
it.each<[PartEntry, string]>([
  [{ method: 'cash', amount: 10_001n }, 'amount'],
  [{ method: 'external_terminal', amount: 0n }, 'amount'],
  [{ method: 'cash', received: 4999n }, 'received'],
])('refuses %o', (entry, refusal) => {
  expect(paySplitPart(startBillSplit(10_000n, 2), entry)).toBe(refusal);
});

// The card pays the 4000 that is left, and its `received` of 1 is ignored. Cash counts as handed
// over, 5000 twice, not as the 6000 it covers.
it('hands over the cards first and all cash as one tender, once the parts make the total', () => {
  const cash = { method: 'cash', amount: 3000n, received: 5000n } as const;
  const split = paid(startBillSplit(10_000n, 3), cash, cash, {
    method: 'external_terminal',
    received: 1n,
    reference: ' A17 ',
  });
  expect(splitTenders(split, 2)).toEqual([
    { method: 'external_terminal', amount: '40.00', reference: 'A17' },
    { method: 'cash', amount: '100.00' },
  ]);
  expect(splitTenders(undoSplitPart(split), 2)).toBeNull();
  expect(splitTenders({ ...split, total: 9000n }, 2)).toBeNull();
});
