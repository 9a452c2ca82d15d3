/*
 * Checks that sliced work lets timers run and rejects when it fails, and that the sliced sort
 * agrees with the built-in one.
 */
import { expect, it } from 'vitest';
import { atOnce, type Sliced, sortSliced, withPauses } from './slices.ts';

it('lets timers run while it works, and hands a failure to whoever waits for it', async () => {
  let served = false;
  function* untilServed(): Sliced<never> {
    setTimeout(() => (served = true));
    const giveUpAt = Date.now() + 2000;
    while (!served && Date.now() < giveUpAt) yield;
    throw new Error('the database was closed');
  }
  await expect(withPauses(untilServed())).rejects.toThrow('the database was closed');
  expect(served).toBe(true);
});

it('sorts a long list as the language does, equal rows in their order', () => {
  // 2345 rows are halved three times until a part fits into 500, and only 13 ranks give many ties
  // to keep in order.
  const rows = Array.from({ length: 2345 }, (_, place) => ({ place, rank: (place * 7919) % 13 }));
  const byRank = (a: { rank: number }, b: { rank: number }) => a.rank - b.rank;
  expect(atOnce(sortSliced(rows, byRank))).toEqual([...rows].sort(byRank));
});
