import type { Replica } from '@kavru/checkout-engine/cafe-tills/replica-format';
import { newId } from '@kavru/domain/ids-and-hashes';
import { of } from '@kavru/tests/support/catalogue';
import { cash } from '@kavru/tests/support/selling-shop';
import { expect, vi } from 'vitest';
import { PATIENCE, type ThreeTills, type TillProcess } from './three-tills.ts';

/** More than any hand-over has. */
export const MOMENTS_MAX = 40;

/** What strikes at a moment that the test chooses. */
export interface BadLuck {
  strikeAt(moment: number): Promise<unknown> | undefined;
  hasStruck(): boolean;
}

export function lostAnswerTo(till: TillProcess, { cables }: ThreeTills): BadLuck {
  const cable = cables.get(till)!;
  return { strikeAt: (call) => void cable.loseAnswerOf(call), hasStruck: () => cable.isCut };
}

/** Until every till knows the order, and no ticket of it is on its way to a printer. */
export async function takeOrder(cafe: ThreeTills, till: TillProcess): Promise<string> {
  const order = { requestId: newId(), mode: 'sur_place', lines: [of('coffee', '2'), of('tajine', '1')] };
  const sent = await till.must<{ order: { orderId: string } }>('POST /api/cafe/orders', order);
  const { orderId } = sent.order;
  await agreedOrders(cafe, (replica) => replica.order.orderId === orderId);
  return orderId;
}

/** The request is still open when the bad luck strikes. */
export async function handOverUntil(
  luck: BadLuck,
  orderId: string,
  holder: TillProcess,
  requester: TillProcess,
) {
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

/** Every cashier tries to take the customer's money, and those who could are given. */
export async function tryToPay(
  cafe: ThreeTills,
  orderId: string,
  refusals: readonly number[] = [409],
): Promise<TillProcess[]> {
  const payment = { lines: [], tenders: [cash('100')], cafeOrderId: orderId, cafeOrderRevision: 1 };
  const answers = await Promise.all(
    cafe.tills.map((till) => till.ask('POST /api/checkout', { ...payment, checkoutId: newId() })),
  );
  for (const answer of answers) expect([200, ...refusals]).toContain(answer?.status);
  return cafe.tills.filter((_, index) => answers[index]?.status === 200);
}

/** Waits until all three have the same of every order that counts, and no ticket is on its way to a printer. */
export function agreedOrders(
  { terrace, bar, tills }: ThreeTills,
  counts: (replica: Replica) => boolean = () => true,
): Promise<Replica[]> {
  return vi.waitFor(async () => {
    for (const till of [terrace, bar]) await till.must('POST /api/test/tick');
    const [onHub, ...others] = await Promise.all(
      tills.map(async (till) => (await till.must<Replica[]>('GET /api/test/orders')).filter(counts)),
    );
    expect(onHub).not.toEqual([]);
    expect(others).toEqual([onHub, onHub]);
    expect(onHub!.flatMap(({ tickets }) => tickets).filter(({ delivery }) => delivery === 'pending')).toEqual(
      [],
    );
    return onHub!;
  }, PATIENCE);
}
