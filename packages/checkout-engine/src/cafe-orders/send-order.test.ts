/*
 * Runs orders through a whole engine, on a café shop that each test opens afresh: sending, paying
 * later, paying at once, adding to a paid order and listing. The shop's helpers make the requests,
 * while plain SQL between two steps plays what changes in the meantime, such as a price, a tax
 * rate or the till that holds the order. Expected sums follow from the fixture's prices: coffee
 * 12.00, tajine 60.00, tea 10.00 and water 5.00. The last test looks at SQLite's query plans
 * instead of results.
 */
import { describe, expect, it } from 'vitest';
import { type CafeShop, openCafeShop } from '../../../../tests/support/cafe-shop.ts';
import { addPromotion, of } from '../../../../tests/support/catalogue.ts';
import { queryPlansOf } from '../../../../tests/support/query-plans.ts';
import { cash, NOON } from '../../../../tests/support/selling-shop.ts';
import { insertAuditEvent } from '../audit-log.ts';
import { checkout } from '../checkout/checkout.ts';
import { engineContext } from '../contexts.ts';
import { IdempotencyKeyReusedError } from '../order-book/order-errors.ts';
import { listOrders } from '../order-book/order-list.ts';
import { enqueueOutboxEvent } from '../outbox.ts';
import type { Db } from '../store/db.ts';
import { listCafeOrders } from './order-detail.ts';
import { cafePayable } from './payable.ts';
import { type SendOrder, sendOrder } from './send-order.ts';

const HOUR = 60 * 60 * 1000;
const openOrders = (shop: CafeShop) => shop.engine.listCafeOrders(shop.tenantId, { status: 'open' });

describe('sending an order', () => {
  it('numbers it, tells each station its share, and reports it to the cloud', () => {
    const shop = openCafeShop();
    addPromotion(shop, {
      promotion_id: 'p',
      kind: 'basket_threshold',
      basket_kind: 'amount',
      value: '5.00',
      threshold: '50.00',
    });
    const lines = [
      of('coffee', '2', { kitchenNote: ' chaud ', cafeLineId: 'mine' }),
      of('tajine', '1'),
      of('water', '1'),
    ];
    const { order, revision, tickets } = shop.send(lines, { label: '  Samira ' });

    // Counts the fields, because `toMatchObject` below would let an extra one pass.
    expect(Object.keys(order)).toHaveLength(16);
    expect(order).toMatchObject({ orderNumber: 1, label: 'Samira', status: 'open', payment: 'pickup' });
    // 2 × 12.00 + 60.00 + 5.00 is 89.00. That is over the threshold of 50.00, so the promotion
    // takes off 5.00; it is kept beside the lines, which is why the total does not show it.
    expect(revision).toMatchObject({ total: '89.00', payable: '84.00' });
    expect(revision.lines[0]!.input.kitchenNote).toBe('chaud');
    expect(revision.lines[0]!.input.cafeLineId).not.toBe('mine');
    expect(tickets.map((ticket) => ticket.station)).toEqual(['cuisine', 'bar']);
    const events = shop.engine
      .listPendingOutbox()
      .filter((event) => event.eventType === 'cafe_order.revised');
    // One event stands for the whole revision, although it made two tickets.
    expect(events).toHaveLength(1);
    expect(shop.pay(order.orderId).total).toBe('84.00');
  });

  it("sells as much of a scale's label as its price stands for when it is sent, and tells the kitchen only then", () => {
    const shop = openCafeShop({ cake: '80.00' });
    shop.db.run("UPDATE product SET unit = 'kg' WHERE product_id = 'cake'");
    // The label's price outweighs the quantity of 2 in the request: 200.00 at 80.00 a kilo is sold
    // as 2.500.
    const { order } = shop.send([of('cake', '2', { labelPrice: '200.00' })]);
    shop.db.run("UPDATE product SET unit_price = '100.00' WHERE product_id = 'cake'");
    // At 100.00 a kilo the label would now stand for 2 kg, but `asSold` keeps the quantity of a
    // label that was already sent. The cake is therefore unchanged for its station, and only the
    // coffee makes a ticket.
    const { tickets } = shop.revise(order.orderId, [...shop.linesOf(order.orderId), of('coffee', '1')]);
    expect(tickets.map(({ station }) => station)).toEqual(['bar']);
    expect(shop.pay(order.orderId)).toMatchObject({ total: '212.00', lines: [{ quantity: '2.500' }, {}] });
  });

  it('answers a repeated request with the order as it is now, and refuses its id for another', () => {
    const shop = openCafeShop();
    const first = shop.send(undefined, { requestId: 'r' });
    shop.pay(first.order.orderId);
    // A new order would be refused from here on, so the answer below shows that a repeat returns
    // before `planSend` checks anything.
    shop.db.run('UPDATE cafe_setting SET enabled = 0');
    const again = shop.send(undefined, { requestId: 'r' });
    // The order is read as it is now, paid, while the revision is still the one that the request
    // made.
    expect(again).toMatchObject({
      order: { status: 'paid' },
      revision: { revision: 1 },
      tickets: first.tickets,
    });
    expect(again.revision).not.toHaveProperty('payable');
    expect(() => shop.send([of('tea', '1')], { requestId: 'r' })).toThrow(IdempotencyKeyReusedError);
  });

  // Each row replaces part of a request that is otherwise valid.
  it.each<[Partial<SendOrder>, string]>([
    [{ lines: [] }, 'an order needs at least one line'],
    [{ lines: [of('tea', '-2')] }, 'a line quantity must be greater than zero, got -2'],
    [
      { lines: [of('tea', '1'), of('tea', '1', { unitPriceOverride: '1' })] },
      'line 2: an open café order line',
    ],
    [
      { lines: [of('tea', '1', { cafeLineId: 'a' }), of('tea', '1', { cafeLineId: 'a' })] },
      'more than one line',
    ],
    [{ lines: [of('unknown', '1')] }, 'not found'],
    [{ label: 'x'.repeat(41) }, 'longer than 40 characters'],
    [{ requestId: 'x'.repeat(201) }, 'requestId must be a non-empty string'],
    [{ defaultStation: 'Le Grill' }, 'unknown default station "Le Grill"'],
    [{ deviceEpoch: 'cloned' }, 'device epoch mismatch'],
  ])('refuses %j and uses no number', (more, message) => {
    const shop = openCafeShop();
    expect(() => shop.send(undefined, more)).toThrow(message);
    // A refusal leaves no gap: the next good request in the same shop still gets number 1.
    expect(shop.send().order.orderNumber).toBe(1);
  });

  it('takes the label of the parked basket that it closes', () => {
    const shop = openCafeShop();
    const { draftId } = shop.engine.parkBasket({
      ...shop.owner,
      label: '🙂'.repeat(45),
      lines: [of('tea', '1')],
    });
    // Each emoji takes two UTF-16 units, so 40 of them show that characters are counted, not
    // units. A parked label is cut to fit, whereas a typed one of 41 characters is refused.
    expect(shop.send(undefined, { draftId }).order.label).toBe('🙂'.repeat(40));
    expect(() => shop.send(undefined, { draftId })).toThrow('already converted');
  });

  it('gives no number that somebody of the day before may still be called by', () => {
    const shop = openCafeShop();
    const sentBefore = (hours: number) =>
      shop.send(undefined, { businessDate: '2026-01-14', at: NOON - hours * HOUR }).order;
    sentBefore(9);
    shop.cancel(sentBefore(3).orderId);
    shop.cancel(sentBefore(2).orderId);
    const today = () => shop.send(undefined, { at: NOON }).order.orderNumber;
    // The day before used 1, 2 and 3. Number 1 is still open and stays taken even after nine
    // hours. The other two are cancelled: the one sent three hours ago is free again, the one sent
    // two hours ago is not. So today gets 2, then skips 3 and gets 4.
    expect([today(), today()]).toEqual([2, 4]);
  });
});

describe('paying an open order', () => {
  it('charges what the guest was told, whatever became of the product', () => {
    const shop = openCafeShop();
    shop.db.run('UPDATE product SET carton_size = 6');
    const { orderId } = shop.send([
      of('water', '6', { cartonBreakdown: { cartons: '1', units: '0' } }),
    ]).order;
    // Pricing anew would show in the total: six at 9.00 make 54.00, and one carton would now hold
    // 12. The sale must come to 6 × 5.00 instead.
    shop.db.run("UPDATE product SET active = 0, unit_price = '9.00', carton_size = 12");
    const sale = shop.pay(orderId);
    expect(sale).toMatchObject({ total: '30.00', cafeOrderId: orderId, orderNumber: 1 });
    // The payment writes a revision of its own, hence 2.
    expect(shop.detail(orderId).order).toMatchObject({
      status: 'paid',
      saleId: sale.saleId,
      currentRevision: 2,
    });
    expect(() => shop.pay(orderId)).toThrow('is paid, not open');
  });

  it('shows an untouched ticket what will be charged, and a changed one what sending it again makes', () => {
    const shop = openCafeShop();
    const { order, revision } = shop.send([of('water', '6')]);
    const { orderId } = order;
    shop.db.run("UPDATE product SET unit_price = '9.00'");
    const total = (cafeOrderRevision?: number) =>
      shop.engine.quote(
        shop.tenantId,
        revision.lines.map((line) => line.input),
        null,
        { cafeOrderId: orderId, cafeOrderRevision },
      ).total;
    // The order is at revision 1, so naming it keeps the stored price, 6 × 5.00. Without a
    // revision, or with the number that sending again would give, the same lines cost 6 × 9.00.
    expect([total(1), total(), total(2)]).toEqual(['30.00', '54.00', '54.00']);
    shop.db.run("UPDATE tax_category SET rate_percent = '10'");
    // A changed tax rate ends the hold of the stored prices, so even revision 1 is priced anew.
    expect(total(1)).toBe('54.00');
  });

  it('is refused at a revision that the cashier no longer sees', () => {
    const shop = openCafeShop();
    const { orderId } = shop.send().order;
    shop.revise(orderId, [of('tea', '1')]);
    expect(() => shop.pay(orderId, { cafeOrderRevision: 1 })).toThrow('is at revision 2, not 1');
  });

  it('waits for a revision after a change of tax, which takes the same lines', () => {
    const shop = openCafeShop();
    const { orderId } = shop.send().order;
    shop.db.run("UPDATE tax_category SET rate_percent = '10'");
    // The order stays in the list; null says that it cannot be paid as it stands.
    expect(openOrders(shop)[0]!.payable).toBeNull();
    expect(() => shop.pay(orderId)).toThrow('the tax of line 1 changed');
    // Sending the same lines again is enough to make the order payable. Nothing changed for the
    // kitchen, so there are no tickets.
    expect(shop.revise(orderId, shop.linesOf(orderId))).toMatchObject({
      revision: { payable: '84.00' },
      tickets: [],
    });
  });

  it('charges an order taken over from another till only at the prices of this one', () => {
    const shop = openCafeShop();
    const { orderId } = shop.send().order;
    shop.db.run("UPDATE cafe_order SET taken_over_at = '2026-01-15T11:00:00.000Z'");
    expect(cafePayable(shop.engine.db, shop.tenantId, orderId)).toBe('84.00');
    shop.db.run("UPDATE product SET unit_price = '61.00' WHERE product_id = 'tajine'");
    // The tajine is the second line, index 1. An order of the till itself would still be charged
    // at its old price; one taken over is refused as soon as a price here differs.
    expect(() => shop.pay(orderId)).toThrow(expect.objectContaining({ reason: 'unit_price', lineIndex: 1 }));
  });

  it("lists another till's order of a product that is unknown here, and lets nobody pay it", () => {
    const shop = openCafeShop();
    const { orderId } = shop.send().order;
    shop.db.run("UPDATE cafe_order SET replica_of = 'other'");
    // Gives the stored lines a product that the catalogue here lacks, which listing has to
    // survive.
    shop.db.run("UPDATE cafe_order_revision SET lines_json = replace(lines_json, 'tajine', 'new dish')");
    shop.send();
    // The second order shows that one without a payable amount does not spoil the others.
    expect(openOrders(shop)).toMatchObject([{ payable: null, holderPrefix: null }, { payable: '84.00' }]);
    expect(() => shop.pay(orderId)).toThrow('held by another till');
  });
});

describe('an order that is paid as it is made', () => {
  it('keeps what its discount came to, but not the discount, and is made once', () => {
    const shop = openCafeShop();
    const lines = [of('tajine', '1', { discount: { kind: 'amount', value: '10.00', reason: 'Habitué' } })];
    const request = shop.saleRequest(lines, [cash('50')], {
      cafeOrder: { mode: 'emporter', requestId: 'r' },
    });
    const sale = shop.engine.checkout(request);
    const { order, revisions, tickets } = shop.detail(sale.cafeOrderId!);
    expect(order).toMatchObject({ payment: 'now', status: 'paid', saleId: sale.saleId });
    // 60.00 less the 10.00 given by hand. `storedInput` drops the discount itself, so only its
    // effect on the line is left.
    expect(revisions[0]!.lines[0]!.priced.lineGross).toBe('50.00');
    expect(revisions[0]!.lines[0]!.input).not.toHaveProperty('discount');
    expect(tickets).toHaveLength(1);
    // The same checkout returns its first sale. Another checkout that reuses the order's
    // `requestId` is refused, or the order would be made twice.
    expect(shop.engine.checkout(request).saleId).toBe(sale.saleId);
    expect(() => shop.engine.checkout({ ...request, checkoutId: 'other' })).toThrow(
      IdempotencyKeyReusedError,
    );
  });
});

describe('an addition to a paid order', () => {
  it('is a sale of its own that only its station hears of, and brings the order back to the counter', () => {
    const shop = openCafeShop();
    const orderId = shop.payNow([of('tajine', '1')]).cafeOrderId!;
    shop.db.run("UPDATE cafe_order SET handed_over_at = '2026-01-15T11:00:00.000Z'");
    expect(shop.add(orderId, [of('tea', '1')])).toMatchObject({
      total: '10.00',
      orderNumber: 1,
      orderMode: 'emporter',
    });
    const { tickets, sales, handedOverAt } = shop.detail(orderId);
    expect(tickets.filter((ticket) => ticket.revision === 2)).toMatchObject([
      { station: 'bar', kind: 'new' },
    ]);
    expect(sales).toMatchObject([
      { seq: 1, addition: false },
      { seq: 2, addition: true },
    ]);
    // There is something to hand over again, so the addition clears the time set above.
    expect(handedOverAt).toBeNull();
    // Both sales count towards the order: 60.00 + 10.00.
    expect(shop.engine.listCafeOrders(shop.tenantId, { status: 'paid' })).toMatchObject([
      { total: '70.00', saleCount: 2 },
    ]);
  });

  it('is refused for an open order, on the next day and on another register', () => {
    const shop = openCafeShop();
    const { orderId } = shop.send().order;
    // Gives back a function, because `expect` has to make the call itself to catch what it throws.
    const adding =
      (more = {}) =>
      () =>
        shop.add(orderId, [of('tea', '1')], more);
    expect(adding()).toThrow('is not paid');
    shop.pay(orderId);
    expect(adding({ businessDate: '2026-01-16' })).toThrow('another business day');
    // This change stays in the database, so the case comes last.
    shop.db.run("UPDATE cafe_order SET register_id = 'other'");
    expect(adding()).toThrow('another register');
  });
});

it('lists the newest orders however many were never paid', () => {
  const shop = openCafeShop();
  const sent = Array.from({ length: 203 }, () => shop.send().order.orderId);

  // The list holds 200 orders. Of the 203 the three oldest drop out, and the rest come oldest
  // first.
  expect(openOrders(shop).map(({ orderId }) => orderId)).toEqual(sent.slice(3));
});

it('sends, takes payment and lists without reading the orders of the past', () => {
  const shop = openCafeShop();
  const { engine, tenantId } = shop;
  // Everything that writes, audit and outbox included, is tied to the `db` that the callback
  // receives, so that its statements are among the plans.
  const contextOn = (db: Db) => ({
    ...engineContext(engine),
    db,
    audit: (entry: Parameters<typeof insertAuditEvent>[1]) => insertAuditEvent(db, entry),
    enqueue: (entry: Parameters<typeof enqueueOutboxEvent>[1]) => enqueueOutboxEvent(db, entry),
  });
  const plans = queryPlansOf(engine, (db) => {
    const lines = [of('coffee', '1')];
    const { order } = sendOrder(contextOn(db), { ...shop.atTill, requestId: 'r', mode: 'emporter', lines });
    listCafeOrders(db, tenantId, { status: 'open' });
    checkout(
      contextOn(db),
      shop.saleRequest([], [cash('12')], { cafeOrderId: order.orderId, cafeOrderRevision: 1 }),
    );
    listCafeOrders(db, tenantId, { status: 'paid' });
  });
  // Keeps the steps that touch orders, their revisions, tickets or sales, by table name or by
  // alias.
  const ofHistory = plans.filter((step) => /\b(o|r|cafe_order\w*|kitchen_ticket|sale)\b/.test(step));
  // A full scan, or a search by tenant alone or by tenant and register alone, would slow down as
  // the history grows. A search narrowed by a further column passes.
  expect(ofHistory.filter((step) => /^SCAN|\(tenant_id=\?( AND register_id=\?)?\)/.test(step))).toEqual([]);
  const paidList = queryPlansOf(engine, (db) => listOrders(db, tenantId, { status: 'paid' }));
  // SQLite names a temporary B-tree where it must sort rows itself. The paid list has to come out
  // of an index already in order.
  expect(paidList.join()).not.toContain('TEMP B-TREE');
});
