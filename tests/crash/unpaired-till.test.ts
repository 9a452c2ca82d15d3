/*
 * Two parameterised tests sweep a lost connection through a hand-over. Each round takes an order,
 * arms the loss for call number `moment`, hands the order over, takes the disturbed till out of
 * the group and then lets the tills try to pay. `hasStruck` turns false once the loss no longer
 * occurs, so the last round is an undisturbed one and still runs to its end. The same three tills
 * serve all rounds of a test, which is why a round ends by pairing the till again.
 */
import { expect, it, vi } from 'vitest';
import { handOverUntil, lostAnswerTo, MOMENTS_MAX, takeOrder, tryToPay } from './hand-over.ts';
import { openThreeTills, PATIENCE, type TillProcess } from './three-tills.ts';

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
    // The hub is not unpaired, so it drops out here: terrace to bar sweeps both tills in turn, the
    // other two rows only one.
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
        // None would mean a lost order, two an order that can be paid twice.
        expect(payers).toHaveLength(1);
        keepers.add(payers[0]!);
        await cafe.pair(unpaired);
      }
    }
    // Without this the test would also pass if the order never left its first till.
    expect(keepers).toContain(cafe[to]);
    expect(cafe.tills.map((till) => till.complaints)).toEqual(['', '', '']);
  },
  300_000,
);

it.each([
  ['bar', 'hub'],
  ['hub', 'bar'],
] as const)(
  'an order that goes from the %s to the %s has one holder when the till leaves unheard and the hub comes back',
  async (from, to) => {
    const cafe = await openThreeTills();
    const { hub, bar, cables } = cafe;
    const luck = lostAnswerTo(bar, cafe);
    const keepers = new Set<TillProcess>();
    let moment = 0;
    for (let hasStruck = true; hasStruck; ) {
      moment += 1;
      expect(moment).toBeLessThan(MOMENTS_MAX);
      const orderId = await takeOrder(cafe, cafe[from]);
      await luck.strikeAt(moment);
      const handOver = await handOverUntil(luck, orderId, cafe[from], cafe[to]);
      hasStruck = luck.hasStruck();
      await bar.must('POST /api/cafe/multi-till/leave');
      await handOver.ended;
      await bar.restart();
      cables.get(bar)!.mend();
      await vi.waitFor(async () => {
        const { screens } = await hub.must<{ screens: unknown[] }>('GET /api/kds/screens');
        expect(screens).toHaveLength(1);
      }, PATIENCE);

      // The hub has let the till go, and its next answer says whose the order is.
      const payers = await vi.waitUntil(async () => {
        // An empty list gives `false`, so the question is asked again; the first list with a payer
        // is what comes back.
        const found = await tryToPay(cafe, orderId, [404, 409]);
        return found.length > 0 && found;
      }, PATIENCE);
      await cafe.pair(bar);
      // One payer from before and none now make one. A second till that still held the order would
      // show up here.
      expect([...payers, ...(await tryToPay(cafe, orderId, [404, 409]))]).toHaveLength(1);
      keepers.add(payers[0]!);
    }
    expect(keepers).toContain(cafe[to]);
    expect(cafe.tills.map((till) => till.complaints)).toEqual(['', '', '']);
  },
  300_000,
);
