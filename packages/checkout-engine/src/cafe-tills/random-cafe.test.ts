import type { CafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { dice } from '@kavru/tests/support/dice';
import { linkTill, openCafeTills, ordersAt } from '@kavru/tests/support/shop-network/cafe-tills';
import { expect, test } from 'vitest';
import { withTransaction } from '../store/transaction.ts';

/** For a long run by hand: `KAVRU_EVENINGS=200 npx vitest run random-cafe`. */
const EVENINGS = Number(process.env.KAVRU_EVENINGS ?? 12);
const HABITS = ['stay', 'are unpaired', 'stay', 'leave unheard'] as const;

type Link = { screenId: string; hubToken: string };

/** The hub unpairs a till, which hears it at its next call. Or the till leaves, and the hub hears it later. */
function partings({ hub, all, round }: ReturnType<typeof openCafeTills>) {
  const peerFp = 'the certificate';
  const linkOf = (till: CafeShop) => till.engine.getCafeLink(till.tenantId);
  const oldLinksOf = (till: CafeShop) => till.engine.oldCafeLinks(till.tenantId);
  const unpair = ({ screenId }: Link): void => {
    const { screens } = hub.engine.listKdsScreens(hub.tenantId);
    hub.db.run('UPDATE kds_screen SET peer_cert_fp = ? WHERE screen_id = ?', peerFp, screenId);
    if (screens.some((screen) => screen.screenId === screenId)) {
      hub.engine.revokeKdsScreen({ ...hub.atTill, screenId });
    }
  };
  const unpairingAnswerTo = (link: Link) => {
    unpair(link);
    return hub.engine.ordersOfUnpairedTill({ tenantId: hub.tenantId, token: link.hubToken, peerFp });
  };
  const tellHub = (till: CafeShop): void => {
    for (const link of oldLinksOf(till)) {
      till.engine.hearUnpairingAnswer({ ...till.atTill, ...link, ownOrders: unpairingAnswerTo(link) });
    }
  };
  return {
    linkOf,
    oldLinksOf,
    unpair,
    tellHub,
    leaveUnheard(till: CafeShop): void {
      till.db.run("UPDATE cafe_link SET hub_cert_fp = 'pinned'");
      till.engine.removeCafeLink({ ...till.atTill, reason: 'left' });
    },
    /** Ends whatever link has not ended yet, and makes a new one. By then no request waits any more. */
    joinAnew(till: CafeShop): void {
      const link = linkOf(till);
      const ending = { ...till.atTill, reason: 'revoked' } as const;
      if (link) till.engine.removeCafeLink({ ...ending, ownOrders: unpairingAnswerTo(link) });
      tellHub(till);
      for (const { db } of all) db.run("UPDATE cafe_handover SET expires_at = '2020-01-01T00:00:00.000Z'");
      linkTill(hub, till);
      round(till);
    },
  };
}

/** Of a ticket that came out at two tills, each remembers its own print. */
function agreedOrders(till: CafeShop): object {
  const ownMemory = ['firstSentAt', 'lastAttemptAt'];
  return JSON.parse(JSON.stringify(ordersAt(till)), (name, value) =>
    ownMemory.includes(name) ? undefined : value,
  );
}

test.each(
  Array.from({ length: EVENINGS }, (_, night) => ({ seed: night + 1, tills: HABITS[night % HABITS.length] })),
)(
  'whatever is lost or comes late, each order has one holder (seed $seed, tills $tills)',
  ({ seed, tills }) => {
    const cafe = openCafeTills();
    const { hub, terrace, bar, all, ask, settle, requestOrder } = cafe;
    const { linkOf, oldLinksOf, unpair, tellHub, leaveUnheard, joinAnew } = partings(cafe);
    const { oneOf, chance } = dice(seed);
    const unpaired = new Set<CafeShop>();
    const onTheirWay = new Map<CafeShop, () => unknown>();
    const orderIds: string[] = [];
    /** On some evenings the battery of one till's clock is empty. */
    const clockOf = (till: CafeShop) => Date.now() - (till === bar && seed % 3 === 0 ? 15 * 60_000 : 0);

    const work = (till: CafeShop, orderId: string): void => {
      const order = till.engine.getCafeOrder(till.tenantId, orderId)?.order;
      if (order?.status !== 'open') return;
      if (order.replicaOf) return void requestOrder(till, orderId);
      const step = oneOf(['pay', 'add', 'print', 'print', 'print', 'print']);
      if (step === 'pay') till.pay(orderId);
      if (step === 'add') till.revise(orderId, [...till.linesOf(orderId), of('tea', '1')]);
      withTransaction(till.db, () => {
        for (const { ticketId, delivery } of till.detail(orderId).tickets) {
          if (delivery === 'pending')
            till.engine.recordKitchenTicketDeliveryInTx(ticketId, { status: 'printed' });
        }
      });
    };
    const speakWithHub = (till: CafeShop): void => {
      const answer = onTheirWay.get(till);
      onTheirWay.delete(till);
      if (answer) {
        if (chance(67)) answer();
      } else if (unpaired.delete(till)) joinAnew(till);
      else onTheirWay.set(till, ask(till, Date.now(), clockOf(till)).apply);
    };
    const beAway = (till: CafeShop): void => {
      const step = oneOf(['wait', 'wait', 'is unpaired', 'tells the hub', 'joins']);
      if (step === 'is unpaired') for (const link of oldLinksOf(till)) unpair(link);
      if (step === 'tells the hub') tellHub(till);
      if (step === 'joins') joinAnew(till);
    };
    const part = (till: CafeShop): void => {
      const link = linkOf(till);
      if (tills === 'stay' || !link || unpaired.has(till) || !chance(6)) return;
      if (tills === 'leave unheard' && chance(67)) {
        onTheirWay.delete(till);
        leaveUnheard(till);
      } else {
        unpair(link);
        unpaired.add(till);
      }
    };

    for (let step = 0; step < 300; step += 1) {
      if (step % 40 === 0) orderIds.push(oneOf(all).send().order.orderId);
      work(oneOf(all), oneOf(orderIds));
      const till = oneOf([terrace, bar]);
      if (linkOf(till)) speakWithHub(till);
      else beAway(till);
      part(till);
      for (const orderId of orderIds) {
        const held = all.filter(({ db }) =>
          db.get('SELECT 1 FROM cafe_order WHERE order_id = ? AND replica_of IS NULL', orderId),
        );
        expect(held.length).toBeLessThan(2);
      }
    }
    for (const till of [terrace, bar]) if (unpaired.has(till) || !linkOf(till)) joinAnew(till);
    settle();

    expect(Object.keys(ordersAt(hub)).sort()).toEqual(orderIds.sort());
    expect([agreedOrders(terrace), agreedOrders(bar)]).toEqual([agreedOrders(hub), agreedOrders(hub)]);
    const orders = Object.values(ordersAt(hub)).map(({ order }) => order);
    const sales = all.flatMap(({ db }) =>
      db.all<{ id: string }>('SELECT sale_id AS id FROM sale').map(({ id }) => id),
    );
    expect(sales.sort()).toEqual(orders.flatMap(({ saleId }) => saleId ?? []).sort());
    const handOvers = orders.reduce((sum, { holderSeq }) => sum + holderSeq, 0);
    if (tills === 'stay') expect(handOvers).toBeGreaterThan(3);
    expect([ask(terrace).body.orders, ask(bar).answer.orders]).toEqual([[], []]);
  },
  30_000,
);
