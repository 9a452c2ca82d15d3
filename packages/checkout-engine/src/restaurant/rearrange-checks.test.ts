import { Fixed } from '@kavru/decimal/fixed';
import { addPromotion, addTax, of } from '@kavru/tests/support/catalogue';
import { refusalOf } from '@kavru/tests/support/refusals';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { everyRow } from '@kavru/tests/support/rows';
import { expect, test } from 'vitest';
import { sumOf } from '../amounts.ts';
import { CafeOrderGuestsPayingError } from '../order-book/order-errors.ts';
import type { RevisionLine } from '../order-book/order-records.ts';
import { firedCourses } from '../tables/course-fires.ts';
import { CompRefusedError, TransferRefusedError } from './errors.ts';
import { planMove } from './line-moves.ts';

test('a part of a line goes over with its share, its fire, and no word to the kitchen', () => {
  const shop = openRestaurant();
  const { engine, db, on, seat, item, orderMore, audited } = shop;
  addPromotion(shop, { target_kind: 'product', target_id: 'salad' });
  const [from, to] = [seat([of('salad', '3'), of('tajine', '1')]), seat([of('coffee', '1')])];
  db.run("UPDATE kitchen_ticket SET delivery = 'sent'");
  const salad = item(from, 'salad', '1');
  const request = { ...on(from), toOrderId: to, items: [salad] };

  const result = engine.transferCheckLines(request);
  const piece = result.to.revision.lines[1]!;
  expect(piece.priced).toMatchObject({ lineGross: '31.50', promotion: { discount: '3.50' } });
  expect(result).toMatchObject({
    from: {
      tickets: [],
      revision: {
        payable: '148.50',
        transfer: { out: [{ ...salad, toOrderId: to, toCafeLineId: piece.input.cafeLineId }] },
      },
    },
    to: {
      tickets: [],
      revision: { payable: '43.50', transfer: { in: [{ fromCafeLineId: salad.cafeLineId }] } },
    },
  });
  expect(firedCourses(db, to)).toEqual([1]);
  expect(audited('restaurant.lines_transferred')).toMatchObject([
    { revisions: { from: 2, to: 2 }, firedCourses: [1] },
  ]);

  const { outbox, cafe_order_revision } = everyRow(db);
  expect(engine.transferCheckLines(request)).toEqual(result);
  expect(everyRow(db)).toMatchObject({ outbox, cafe_order_revision });
  expect(refusalOf(() => engine.transferCheckLines({ ...request, items: [item(from, 'tajine')] })).kind).toBe(
    'IdempotencyKeyReusedError',
  );
  for (const orderId of [from, to]) {
    expect(orderMore(orderId, of('cake', '1')).tickets[0]?.lines.diff).toMatchObject([
      { line: { productId: 'cake' } },
    ]);
  }
});

test('a move that is refused leaves both checks as they were', () => {
  const { engine, db, on, seat, item, current } = openRestaurant();
  const from = seat([of('salad', '2'), of('fish', '1'), of('coffee', '2')]);
  const to = seat([of('tajine', '1')]);
  engine.compCheckLine({ ...on(from), ...item(from, 'coffee'), reason: 'maison' });
  engine.compCheckLine({ ...on(to), ...item(to, 'tajine'), reason: 'maison', requestId: 'taken:to' });
  const before = [current(from), current(to)];
  const salad = item(from, 'salad');
  const cases: [object, object][] = [
    [{ toOrderId: from }, { reason: 'same_check' }],
    [{ items: [item(from, 'fish', '0.5')] }, { reason: 'not_divisible' }],
    [{ items: [item(from, 'fish')] }, { reason: 'course_state' }],
    [{ items: [item(from, 'coffee', '1')] }, { reason: 'comp_partial' }],
    [{ items: ['salad', 'fish', 'coffee'].map((dish) => item(from, dish)) }, { reason: 'all_lines' }],
    [{ items: [] }, { message: 'items lists 1..200 lines' }],
    [{ items: [salad, salad] }, { message: `line ${salad.cafeLineId} is listed twice` }],
    [{ items: [{ ...salad, quantity: '0.000' }] }, { message: 'a moved quantity is more than 0' }],
    [{ items: [{ ...salad, quantity: '-1' }] }, { kind: 'RangeError' }],
    [{ items: [{ ...salad, quantity: '2.001' }] }, { message: `line ${salad.cafeLineId} has only 2` }],
    [{ requestId: 'x'.repeat(191) }, { kind: 'RangeError' }],
    [{ requestId: 'taken' }, { kind: 'IdempotencyKeyReusedError' }],
  ];
  for (const [more, refusal] of cases) {
    const transfer = () => engine.transferCheckLines({ ...on(from), toOrderId: to, items: [salad], ...more });
    expect(refusalOf(transfer), JSON.stringify(more)).toMatchObject(refusal);
  }
  expect([current(from), current(to)]).toEqual(before);
  expect(firedCourses(db, to)).toEqual([2]);
});

test('formules, uneven promotions and promotions of the whole basket are not torn apart', () => {
  const { seat, current } = openRestaurant();
  const plain = current(seat([of('salad', '3'), of('cake', '1'), of('coffee', '1')]));
  const empty = { lines: [], pricedBasket: { promotion: null }, fired: [] };
  const promotion = { promotionId: 'p', discount: '1.00' };
  const [salad, cake, coffee] = plain.lines as [RevisionLine, RevisionLine, RevisionLine];
  const move = (source: object, quantities: string[], target = {}) => {
    const items = quantities.map((quantity, at) => ({
      cafeLineId: plain.lines[at]!.input.cafeLineId,
      quantity,
    }));
    return () => planMove({ ...plain, fired: [], ...source }, { ...empty, ...target }, items, { scale: 2 });
  };
  const formule = {
    lines: [...[salad, cake].map((line) => ({ ...line, combo: { instanceId: 'menu' } })), coffee],
  };
  const reduced = {
    lines: [{ ...salad, priced: { ...salad.priced, promotion, lineGross: '104.00' } }, cake],
  };

  expect(move(formule, ['3', '1'])().rest).toEqual([coffee]);
  const refused = [
    move(formule, ['3']),
    move(formule, ['2', '1']),
    move(reduced, ['1']),
    move({ pricedBasket: { promotion } }, ['1']),
    move({}, ['1'], { pricedBasket: { promotion } }),
  ];
  expect(refused.map((plan) => refusalOf(plan).reason)).toEqual([
    'combo_partial',
    'combo_partial',
    'promotion',
    'basket_promotion',
    'basket_promotion',
  ]);
});

test.each([
  { covers: 3, leaving: 2, split: [1, 2], merged: 3 },
  { covers: 3, leaving: undefined, split: [2, 1], merged: 3 },
  { covers: 3, leaving: 99, split: [1, 99], merged: 99 },
  { covers: null, leaving: 2, split: [null, null], merged: null },
])('$leaving of $covers covers are split off and come back', ({ covers, leaving, split, merged }) => {
  const { engine, db, on, seat, item, audited, t1 } = openRestaurant();
  const orderId = seat([of('salad', '2')], { covers });
  db.run("UPDATE cafe_order SET taken_over_at = '2026-01-15T11:00:00.000Z'");
  const { from, to } = engine.splitCheck({
    ...on(orderId),
    items: [item(orderId, 'salad', '1')],
    covers: leaving,
  });
  expect([from.order.covers, to.order.covers]).toEqual(split);
  const { seatedAt, takenOverAt } = from.order;
  expect(to.order).toMatchObject({ tableId: t1, orderNumber: 2, seatedAt, takenOverAt });

  const request = { ...on(to.order.orderId), intoOrderId: orderId };
  const result = engine.mergeChecks(request);
  expect(result).toMatchObject({
    into: { order: { covers: merged }, revision: { total: '70.00', operation: 'transfer' } },
    merged: {
      order: { status: 'cancelled' },
      revision: { lines: [], total: '0.00', reason: 'merged' },
      tickets: [],
    },
  });
  expect(engine.mergeChecks(request)).toEqual(result);
  expect(audited('cafe_order.cancelled')).toMatchObject([
    { revision: 2, operation: 'cancel', mergedInto: orderId },
  ]);
});

test('what guests have paid of a check is not forgotten when it joins another one, or is to be cancelled', () => {
  const { engine, on, seat, current } = openRestaurant();
  const [first, second] = [seat([of('coffee', '1')]), seat([of('salad', '1')])];
  const cancel = () => {
    const baseRevision = current(second).revision;
    return engine.cancelCafeOrder({ ...on(second), reason: 'parti', baseRevision }).order.status;
  };
  engine.setGuestsPaying({ ...on(first), paying: true });
  engine.mergeChecks({ ...on(first), intoOrderId: second });
  expect(cancel).toThrow(CafeOrderGuestsPayingError);
  engine.setGuestsPaying({ ...on(second), paying: false });
  expect(cancel()).toBe('cancelled');
});

test('a line that was ordered again under its old id can join its twin, and both are paid', () => {
  const { engine, on, seat, current, splitOff, orderMore, pay } = openRestaurant();
  const first = seat([of('coffee', '1'), of('salad', '1')]);
  const coffee = current(first).lines[0]!.input;
  const second = splitOff(first, 'coffee');
  orderMore(first, coffee);
  engine.mergeChecks({ ...on(first), intoOrderId: second });
  expect(pay(second).total.toString()).toBe('59.00');
});

test.each([
  [1, undefined],
  [2, undefined],
  [3, undefined],
  [4, 'XOF'],
])('no centime and no dish is gained or lost by random moves (seed %i, %s)', (seed, currency) => {
  const shop = openRestaurant(currency);
  const { engine, db, tenantId, on, seat, current, pay } = shop;
  const scale = currency ? 0 : 2;
  let state = seed;
  const pick = <Choice>(choices: readonly Choice[]): Choice => {
    state = (state * 48_271) % 2_147_483_647;
    return choices[state % choices.length]!;
  };
  addPromotion(shop, { target_kind: 'product', target_id: 'tajine', value: '15' });
  addPromotion(shop, { target_kind: 'product', target_id: 'fish', value: '7' });
  const dishes = ['coffee', 'salad', 'tajine', 'fish', 'cake'];
  for (let check = 0; check < 3; check++)
    seat(dishes.map((dish) => of(dish, pick(['1', '2', '3', '6', '7']))));

  const open = () => engine.floorState(tenantId).tables.flatMap(({ checks }) => checks);
  const sum = (texts: string[], decimals = scale) =>
    sumOf(
      texts.map((text) => Fixed.fromString(text, decimals)),
      decimals,
    ).toString();
  const books = () => {
    const lines = open().flatMap(({ orderId }) => current(orderId).lines);
    const quantities = (dish: string) =>
      lines.flatMap(({ input }) => (input.productId === dish ? input.quantity : []));
    return {
      worth: sum(lines.map(({ priced, comp }) => comp?.originalGross ?? priced.lineGross)),
      dishes: dishes.map((dish) => sum(quantities(dish), 3)),
      tickets: db.all('SELECT ticket_id FROM kitchen_ticket').length,
    };
  };
  const atFirst = books();

  let done = 0;
  for (let step = 0; step < 120; step++) {
    const { orderId } = pick(open());
    const other = pick(open()).orderId;
    const { cafeLineId, quantity: whole } = pick(current(orderId).lines).input;
    const items = [
      {
        cafeLineId,
        quantity: pick([whole, '1', '2', '0.5'].filter((part) => Number(part) <= Number(whole))),
      },
    ];
    const request = on(orderId);
    try {
      pick([
        () => engine.transferCheckLines({ ...request, toOrderId: other, items }),
        () => engine.transferCheckLines({ ...request, toOrderId: other, items }),
        () => engine.splitCheck({ ...request, items }),
        () => engine.mergeChecks({ ...request, intoOrderId: other }),
        () => engine.compCheckLine({ ...request, ...items[0]!, reason: 'maison' }),
        () => engine.uncompCheckLine({ ...request, cafeLineId }),
      ])();
      done += 1;
    } catch (error) {
      if (!(error instanceof TransferRefusedError || error instanceof CompRefusedError)) throw error;
    }
    expect(books()).toEqual(atFirst);
    for (const { total, payable } of open()) expect(payable).toBe(total);
  }
  expect(done).toBeGreaterThan(30);

  const checks = open();
  const offered = checks.flatMap(({ orderId }) =>
    current(orderId).lines.flatMap(({ comp }) => comp?.originalGross ?? []),
  );
  const paid = checks.map(({ orderId }) => pay(orderId).total.toString());
  expect(sum([...paid, ...offered])).toBe(atFirst.worth);
  expect(open()).toEqual([]);
});

test('where tax is added to the prices, the lines of a split add up and each check rounds its own tax', () => {
  const shop = openRestaurant();
  const { db, seat, splitOff, current, pay } = shop;
  addTax(shop, 'plus20', '20', false);
  db.run("UPDATE product SET tax_category_id = 'plus20' WHERE product_id = 'fish'");
  const [whole, from] = [seat([of('fish', '2')]), seat([of('fish', '2')])];
  const checks = [whole, from, splitOff(from, 'fish', '1')];
  expect(checks.map((id) => current(id).lines[0]!.priced.lineGross)).toEqual(['6.66', '3.33', '3.33']);
  expect(checks.map((id) => pay(id).total)).toEqual(['7.99', '4.00', '4.00']);
});

test('serial numbers go with their units, so both checks can be paid', () => {
  const shop = openRestaurant();
  const { db, seat, splitOff, current, pay } = shop;
  const serials = ['C-1', 'C-2', 'C-3'];
  db.run("UPDATE product SET serial_tracking = 'serial' WHERE product_id = 'cake'");
  shop.engine.receiveStock({
    ...shop.owner,
    scope: shop.device,
    productId: 'cake',
    quantity: '3',
    serials,
  });
  const from = seat([of('cake', '3', { serials })]);
  const to = splitOff(from, 'cake', '1');
  expect([pay(from).total, pay(to).total]).toEqual(['60.00', '30.00']);
  expect([from, to].map((id) => current(id).lines[0]!.input.serials)).toEqual([['C-1', 'C-2'], ['C-3']]);
});
