import type { Replica } from '@kavru/checkout-engine/cafe-tills/replica-format';
import { newId } from '@kavru/domain/ids-and-hashes';
import { of } from '@kavru/tests/support/catalogue';
import { cash } from '@kavru/tests/support/selling-shop';
import { expect, it, vi } from 'vitest';
import { openThreeTills, PATIENCE, type ThreeTills, type TillProcess } from './three-tills.ts';

// One hand-over after the other, and each time the bad luck strikes one moment later, until a hand-over is through
// before it does. Then, with all cables cut, every cashier tries to take the customer's money; and again when the
// cables are mended.

const MOMENTS_MAX = 40;

interface BadLuck {
  strikeAt(moment: number): Promise<unknown> | undefined;
  hasStruck(): boolean;
}

const deathOf = (till: TillProcess): BadLuck => ({
  strikeAt: (moment) => till.ask(`POST /api/test/die-at/${moment}`),
  hasStruck: () => !till.isAlive,
});

function lostAnswerTo(till: TillProcess, { cables }: ThreeTills): BadLuck {
  const cable = cables.get(till)!;
  return { strikeAt: (call) => void cable.loseAnswerOf(call), hasStruck: () => cable.isCut };
}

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

async function takeOrder(cafe: ThreeTills, till: TillProcess): Promise<string> {
  const order = { requestId: newId(), mode: 'sur_place', lines: [of('coffee', '2'), of('tajine', '1')] };
  const sent = await till.must<{ order: { orderId: string } }>('POST /api/cafe/orders', order);
  await agreedOrders(cafe);
  return sent.order.orderId;
}

/** The request is still open when the bad luck strikes. */
async function handOverUntil(luck: BadLuck, orderId: string, holder: TillProcess, requester: TillProcess) {
  let isThrough = false;
  const ended = requester
    .ask(`POST /api/cafe/orders/${orderId}/take-over`, { revision: 1 })
    .then((answer) => {
      isThrough = answer?.status === 200;
    });
  await vi.waitUntil(
    async () => {
      await holder.ask('POST /api/test/tick');
      return isThrough || luck.hasStruck();
    },
    { ...PATIENCE, interval: 150 },
  );
  return { ended };
}

async function payApartThenTogether(cafe: ThreeTills, orderId: string, holder: TillProcess): Promise<string> {
  const tryToPay = async (): Promise<TillProcess[]> => {
    const payment = { lines: [], tenders: [cash('100')], cafeOrderId: orderId, cafeOrderRevision: 1 };
    const answers = await Promise.all(
      cafe.tills.map((till) => till.ask('POST /api/checkout', { ...payment, checkoutId: newId() })),
    );
    for (const answer of answers) expect([200, 409]).toContain(answer?.status);
    return cafe.tills.filter((_, index) => answers[index]?.status === 200);
  };

  for (const cable of cafe.cables.values()) cable.cut();
  for (const till of cafe.tills) {
    if (!(await till.ask('POST /api/test/tick'))) await till.restart();
  }
  const apart = await tryToPay();
  for (const cable of cafe.cables.values()) cable.mend();
  await agreedOrders(cafe);
  expect([...apart, ...(await tryToPay())]).toHaveLength(1);
  if (apart.length === 0) return 'paid later';
  return apart[0] === holder ? 'paid at the holder' : 'paid at the other';
}

/** Waits until all three have the same of every order, and no ticket is on its way to a printer. */
function agreedOrders({ terrace, bar, tills }: ThreeTills): Promise<Replica[]> {
  return vi.waitFor(async () => {
    for (const till of [terrace, bar]) await till.must('POST /api/test/tick');
    const [onHub, ...others] = await Promise.all(
      tills.map((till) => till.must<Replica[]>('GET /api/test/orders')),
    );
    expect(others).toEqual([onHub, onHub]);
    expect(onHub!.flatMap(({ tickets }) => tickets).filter(({ delivery }) => delivery === 'pending')).toEqual(
      [],
    );
    return onHub!;
  }, PATIENCE);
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
