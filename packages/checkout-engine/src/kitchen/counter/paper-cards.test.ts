/*
 * Plays the counter's work through the engine of a test café: marking paper stations, the ready
 * board, the totals and the customer's message. Every test opens its own shop, and prints the
 * tickets before it marks a station, as an undelivered ticket refuses the mark. Later moments are
 * reached by passing `now`, not by waiting.
 */
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { expect, it } from 'vitest';
import { NotifyConsentRequiredError } from '../../order-book/ready-notices.ts';
import {
  CafeOrderClosedError,
  InvalidPhoneError,
  KitchenStationChangedError,
  KitchenTicketUndeliveredError,
} from '../errors.ts';

/**
 * Sends one order and returns the shop with shortcuts for it; `order` carries the till's identity
 * along with the order id.
 */
function orderAtCounter() {
  const shop = openCafeShop();
  const { orderId } = shop.send().order;
  const order = { ...shop.atTill, orderId };
  const ready = (station: string, revision = 1) =>
    shop.engine.tillMarkStationReady({ ...order, station, revision });
  return { ...shop, orderId, order, ready };
}

it('calls an order ready when every station that somebody follows says so', () => {
  const { engine, tenantId, atTill, order, orderId, ready, printTickets } = orderAtCounter();
  engine.setKdsSetting({ ...atTill, enabled: true });
  // Nothing is printed yet, so the card is refused before its revision is even compared.
  expect(() => ready('bar')).toThrow(KitchenTicketUndeliveredError);
  printTickets(orderId);
  expect(() => ready('bar', 2)).toThrow(KitchenStationChangedError);
  // `cuisine` is on paper and not yet acknowledged on the till, so nobody follows it and `bar`
  // alone makes the order ready.
  expect(ready('bar').kitchenReady).toBe(true);
  // From this press on `cuisine` is followed too. It has no ready mark, so the order stops being
  // ready.
  expect(engine.tillAcknowledgeStation({ ...order, station: 'cuisine' })).toMatchObject({
    kitchenReady: false,
    kitchenStatus: [{ station: 'cuisine', status: 'received', viaTill: true }, { status: 'ready' }],
  });
  expect(engine.kitchenReadyOrders(tenantId)).toEqual([]);

  ready('cuisine');
  const board = (laterMs: number) => {
    const { orders, handedOver } = engine.kdsReadyBoard({ tenantId, now: Date.now() + laterMs });
    return [orders.length, handedOver.length];
  };
  // Each pair is orders called, then orders handed over: the call is on the board at once and gone
  // after 601 seconds.
  expect([...board(0), ...board(601_000)]).toEqual([1, 0, 0, 0]);
  const { handedOverAt } = engine.handOverCafeOrder(order);
  // The second hand-over brings another time, but the first one stands.
  expect(engine.handOverCafeOrder({ ...order, now: 0 }).handedOverAt).toBe(handedOverAt);
  // The hand-over still shows after 30 seconds and no longer after 61.
  expect([...board(30_000), ...board(61_000)]).toEqual([0, 1, 0, 0]);
});

it("neither calls nor counts last night's orders in the morning", () => {
  const { engine, db, tenantId, atTill, orderId, order, printTickets } = orderAtCounter();
  engine.setKdsSetting({ ...atTill, enabled: true });
  printTickets(orderId);
  const after = (hours: number) => {
    const now = Date.now() + hours * 3_600_000;
    // Clears the marks of the previous round, so that each call counts both stations as open
    // before it marks `bar`.
    db.run('UPDATE kitchen_ticket SET ready_at = NULL');
    const toMake = engine.kitchenTotals(tenantId, { now }).stations.length;
    engine.tillMarkStationReady({ ...order, station: 'bar', revision: 1, now });
    const called = engine.kdsReadyBoard({ tenantId, now }).orders.length;
    return { toMake, called, rungFor: engine.kitchenReadyOrders(tenantId, { now }).length };
  };
  const waitedFor = { toMake: 2, called: 1, rungFor: 1 };
  expect([after(3), after(5)]).toEqual([waitedFor, { toMake: 0, called: 0, rungFor: 0 }]);
  // Ordered in the morning for the afternoon.
  const today = engine.businessDateNow(tenantId, Date.now() + 5 * 3_600_000);
  // Five hours on, as before, but now with that day's business date: the date makes the
  // difference, not the age.
  db.run('UPDATE cafe_order SET business_date = ?', today);
  expect(after(5)).toEqual(waitedFor);
});

it('adds up what is left to make', () => {
  const { engine, tenantId, orderId, send, cancel, ready, printTickets } = orderAtCounter();
  send([of('tea', '1'), { ...of('coffee', '1'), kitchenNote: 'serré' }]);
  cancel(send().order.orderId);
  printTickets(orderId);
  ready('cuisine');
  // The first order's 2 coffees and the one with a note add up to 3. The cancelled order adds
  // nothing, and `cuisine` is missing because it is ready.
  expect(engine.kitchenTotals(tenantId).stations).toMatchObject([
    {
      station: 'bar',
      cards: 2,
      items: [
        { productId: 'coffee', quantity: '3' },
        { productId: 'tea', quantity: '1' },
      ],
    },
  ]);
  expect(engine.kitchenTotals(tenantId, { now: Date.now() + 18 * 3_600_000 }).stations).toEqual([]);
});

it('does not count again what was served before the order changed', () => {
  const { engine, tenantId, atTill, payNow, add, refund, linesOf, printTickets } = openCafeShop();
  const orderId = payNow([of('coffee', '3')]).cafeOrderId!;
  // Gives one row per station: the number of cards, then each quantity with its product.
  const left = () =>
    engine
      .kitchenTotals(tenantId)
      .stations.map(({ cards, items }) => [
        cards,
        ...items.map(({ quantity, productId }) => `${quantity} ${productId}`),
      ]);
  const ready = (revision: number) => {
    printTickets(orderId);
    engine.tillMarkStationReady({ ...atTill, orderId, station: 'bar', revision });
  };
  ready(1);
  add(orderId, [of('coffee', '1'), of('tea', '1')]);
  // Of the 4 coffees now ordered, 3 were ready with revision 1.
  expect(left()).toEqual([[1, '1 coffee', '1 tea']]);
  ready(2);
  refund(orderId, [{ cafeLineId: linesOf(orderId)[0]!.cafeLineId, quantity: '1' }]);
  // Taking a coffee off after everything was ready leaves nothing to make, so the station is not
  // listed at all.
  expect(left()).toEqual([]);
});

it('keeps a phone number only with consent, and only until its one message is given up', () => {
  const { engine, db, tenantId, order, orderId, ready, printTickets } = orderAtCounter();
  const give = (phone: string, consent = true) =>
    engine.setCafeOrderNotifyPhone({ ...order, phone, consent });
  expect(() => give('0522123456')).toThrow(InvalidPhoneError);
  expect(() => give('0612345678', false)).toThrow(NotifyConsentRequiredError);
  expect(give('06 12.34-56 78').notifyPhoneMasked).toBe('…78');
  printTickets(orderId);
  ready('bar');
  ready('cuisine');
  // The message is already waiting at this point, so the correction has to reach the outbox as
  // well as the order.
  give('00212712345699');

  let now = Date.now();
  // The pause starts at 30 seconds and doubles. The fifth failure is the last, so after the 480
  // seconds no message is due.
  for (const pauseS of [30, 60, 120, 240, 480]) {
    const due = engine.dueNotifications({ tenantId, now });
    expect(due).toMatchObject([{ to: '+212712345699', body: 'Votre commande N° 1 est prête.' }]);
    engine.recordNotificationResult({
      notificationId: due[0]!.notificationId,
      ok: false,
      transport: 'x',
      now,
    });
    now += pauseS * 1000;
    expect(engine.dueNotifications({ tenantId, now: now - 1 })).toEqual([]);
  }
  // Giving up wipes the number in both places, the message and the order.
  expect(db.all('SELECT n.status, recipient, notify_phone FROM notification_outbox n, cafe_order')).toEqual([
    { status: 'failed', recipient: null, notify_phone: null },
  ]);
  engine.handOverCafeOrder(order);
  expect(() => give('0612345678')).toThrow(CafeOrderClosedError);
});
