import { expect, it } from 'vitest';
import { handOverUntil, lostAnswerTo, MOMENTS_MAX, takeOrder, tryToPay } from './hand-over.ts';
import { openThreeTills, type TillProcess } from './three-tills.ts';

// One hand-over after the other, and each time a till loses its hub one call later and is unpaired before it can hear
// of it again.

it.each([
  ['terrace', 'bar'],
  ['hub', 'bar'],
  ['terrace', 'hub'],
] as const)(
  'an order that goes from the %s to the %s stays with one of them when the hub unpairs a till on the way',
  async (from, to) => {
    const cafe = await openThreeTills();
    const secondaries = [cafe[from], cafe[to]].filter((till) => till !== cafe.hub);
    const keepers = new Set<TillProcess>();

    for (const unpaired of secondaries) {
      const luck = lostAnswerTo(unpaired, cafe);
      let moment = 0;
      for (let hasStruck = true; hasStruck; ) {
        moment += 1;
        expect(moment).toBeLessThan(MOMENTS_MAX);
        const orderId = await takeOrder(cafe, cafe[from]);
        await luck.strikeAt(moment);
        const handOver = await handOverUntil(luck, orderId, cafe[from], cafe[to]);
        hasStruck = luck.hasStruck();
        await cafe.unpair(unpaired);
        cafe.cables.get(unpaired)!.mend();
        await handOver.ended;
        for (const till of secondaries) await till.must('POST /api/test/tick');

        // A till that was unpaired does not know the others' orders any more.
        const payers = await tryToPay(cafe, orderId, [404, 409]);
        expect(payers).toHaveLength(1);
        keepers.add(payers[0]!);
        await cafe.pair(unpaired);
      }
    }
    expect(keepers).toContain(cafe[to]);
    expect(cafe.tills.map((till) => till.complaints)).toEqual(['', '', '']);
  },
  300_000,
);
