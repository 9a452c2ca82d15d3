import { expect, it } from 'vitest';
import {
  agreedOrders,
  type BadLuck,
  handOverUntil,
  lostAnswerTo,
  MOMENTS_MAX,
  takeOrder,
  tryToPay,
} from './hand-over.ts';
import { openThreeTills, type ThreeTills, type TillProcess } from './three-tills.ts';

// One hand-over after the other, and each time the bad luck strikes one moment later, until a hand-over is through
// before it does. Then, with all cables cut, every cashier tries to take the customer's money; and again when the
// cables are mended.

const deathOf = (till: TillProcess): BadLuck => ({
  strikeAt: (moment) => till.ask(`POST /api/test/die-at/${moment}`),
  hasStruck: () => !till.isAlive,
});

it.each([
  ['terrace', 'bar'],
  ['hub', 'bar'],
  ['terrace', 'hub'],
] as const)(
  'an order that goes from the %s to the %s is paid once, whoever dies and whatever is lost on the way',
  async (from, to) => {
    const cafe = await openThreeTills();
    const involved = [...new Set([cafe[from], cafe.hub, cafe[to]])];
    const secondaries = involved.filter((till) => till !== cafe.hub);
    const orderIds: string[] = [];
    const outcomes = new Set<string>();

    for (const luck of [...involved.map(deathOf), ...secondaries.map((till) => lostAnswerTo(till, cafe))]) {
      let moment = 0;
      for (let hasStruck = true; hasStruck; ) {
        moment += 1;
        expect(moment).toBeLessThan(MOMENTS_MAX);
        const orderId = await takeOrder(cafe, cafe[from]);
        orderIds.push(orderId);
        await luck.strikeAt(moment);
        const handOver = await handOverUntil(luck, orderId, cafe[from], cafe[to]);
        hasStruck = luck.hasStruck();
        await luck.strikeAt(0);
        outcomes.add(await payApartThenTogether(cafe, orderId, cafe[from]));
        await handOver.ended;
      }
      expect(moment).toBeGreaterThan(1);
      // No café has so many rounds in a minute, and the hub would soon make its tills wait.
      await cafe.hub.restart();
    }

    expect([...outcomes].sort()).toEqual(['paid at the holder', 'paid at the other', 'paid later']);
    await expectOneSaleEach(cafe, orderIds);
    expect(cafe.tills.map((till) => till.complaints)).toEqual(['', '', '']);
  },
  300_000,
);

async function payApartThenTogether(cafe: ThreeTills, orderId: string, holder: TillProcess): Promise<string> {
  for (const cable of cafe.cables.values()) cable.cut();
  for (const till of cafe.tills) {
    if (!(await till.ask('POST /api/test/tick'))) await till.restart();
  }
  const apart = await tryToPay(cafe, orderId);
  for (const cable of cafe.cables.values()) cable.mend();
  await agreedOrders(cafe);
  expect([...apart, ...(await tryToPay(cafe, orderId))]).toHaveLength(1);
  if (apart.length === 0) return 'paid later';
  return apart[0] === holder ? 'paid at the holder' : 'paid at the other';
}

async function expectOneSaleEach(cafe: ThreeTills, orderIds: string[]): Promise<void> {
  const orders = (await agreedOrders(cafe)).map(({ order }) => order);
  expect(orders.map(({ orderId, status }) => [orderId, status])).toEqual(
    orderIds.sort().map((id) => [id, 'paid']),
  );
  for (const till of cafe.tills) {
    const { sales, breaks } = await till.must<{ sales: object[]; breaks: object[] }>('GET /api/test/books');
    const held = orders.filter(({ holder }) => holder === till.deviceId);
    expect(new Set(sales)).toEqual(new Set(held.map(({ saleId, orderId }) => ({ saleId, orderId }))));
    expect(breaks).toEqual([]);
  }
}
