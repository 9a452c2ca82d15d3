/*
 * These tests drive whole orders through a test shop and compare the kitchen tickets that come
 * out, written as short texts. Most start from one order of tajines, then alternate printing with
 * revising, since a ticket that was never printed is treated differently from one that may have
 * arrived. The last test writes its move records and later tickets straight to the database, then
 * checks both the tickets and the quantities counted as made.
 */
import { type CafeShop, openCafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, it } from 'vitest';
import type { LineTransfer, RevisionLine } from '../../order-book/order-records.ts';
import { deliveredQuantities } from './made-quantities.ts';
import { writeStationTickets } from './station-tickets.ts';
import { stationLines } from './ticket-lines.ts';
import { type KitchenTicket, ticketsOfOrder } from './ticket-record.ts';

/**
 * A ticket becomes its station, kind and signed changes, such as "cuisine modified: +1 tajine".
 * With no changes the text still ends in a colon and a space.
 */
function told(tickets: readonly KitchenTicket[]): string[] {
  return tickets.map(({ station, kind, lines }) => {
    const diff = lines.diff.map(({ sign, quantity, line }) => `${sign}${quantity} ${line.productId}`);
    return `${station} ${kind}: ${diff.join(', ')}`;
  });
}

/**
 * Pass a shop to put a second order into the same database, which a move between checks needs.
 */
function tajines(quantity: string, shop: CafeShop = openCafeShop()) {
  const { orderId } = shop.send([of('tajine', quantity)]).order;
  const line = shop.linesOf(orderId)[0]!;
  return {
    shop,
    orderId,
    line,
    // Tickets wait until this is called, so leaving it out keeps the latest one unread.
    print: () => shop.printTickets(orderId),
    revise: (quantity: string, more = {}) =>
      told(shop.revise(orderId, [{ ...line, quantity, ...more }]).tickets),
    deliveries: () => ticketsOfOrder(shop.db, orderId).map(({ delivery }) => delivery),
    made: () => deliveredQuantities(shop.db, shop.tenantId, orderId).get(line.cafeLineId),
  };
}

it('tells each station its own lines, and nobody of what needs nobody', () => {
  const shop = openCafeShop();
  const { tickets, revision } = shop.send([of('coffee', '2.000'), of('water', '1'), of('tajine', '1')]);
  expect(told(tickets)).toEqual(['cuisine new: +1 tajine', 'bar new: +2.000 coffee']);

  const option = {
    groupId: 'g',
    groupNameFr: 'Avec',
    groupNameAr: null,
    nameFr: '',
    nameAr: null,
    priceDelta: '0',
  };
  // The first option names no station and stays with its dish. The second goes to the bar, which
  // gets the dish marked as options only.
  const modifiers = [
    { ...option, optionId: 'bread' },
    { ...option, optionId: 'juice', station: 'bar' },
  ];
  const at = (station: string) => stationLines([{ ...revision.lines[2]!, modifiers }], station);
  expect(at('cuisine')).toMatchObject([{ modifiers: [{ optionId: 'bread' }] }]);
  expect(at('bar')).toMatchObject([{ optionsOnly: true, modifiers: [{ optionId: 'juice' }] }]);
  expect(at('grill')).toEqual([]);
});

it('folds changes that never came out into the next ticket, or into none', () => {
  const { print, revise, deliveries } = tajines('1');
  print();
  expect(revise('2')).toEqual(['cuisine modified: +1 tajine']);
  expect(revise('3')).toEqual(['cuisine modified: +2 tajine']);
  // The waiting ticket for 3 is dropped, and the printed one already says 1, so nothing is left to
  // tell.
  expect(revise('1')).toEqual([]);
  expect(deliveries()).toEqual(['sent', 'superseded', 'superseded']);
  expect(revise('1', { kitchenNote: 'sans sel' })).toEqual(['cuisine modified: -1 tajine, +1 tajine']);
});

it('tells a kitchen that works from paper to pack what it makes, and once only', () => {
  const { print, revise, shop, orderId, line } = tajines('1');
  print();
  const packed = shop.revise(orderId, [line], { mode: 'emporter' }).tickets;
  // No quantity changed. The ticket exists only because the printed one carries another mode.
  expect(told(packed)).toEqual(['cuisine modified: ']);
  expect(packed[0]!.lines).toMatchObject({ mode: 'emporter', lines: [{ productId: 'tajine' }] });
  // Nobody has read it before the guest stays after all.
  expect(told(shop.revise(orderId, [line], { mode: 'sur_place' }).tickets)).toEqual([]);
  expect(revise('2')).toEqual(['cuisine modified: +1 tajine']);
});

// Each row gives the state of the print job, the tickets expected from cancelling, and the job's
// status afterwards. Only a job that is still queued can be called off without telling the
// kitchen.
it.each([
  ['waits', { status: 'queued' }, [], 'cancelled'],
  ['is being sent', { status: 'printing' }, ['cuisine cancelled: -2 tajine'], 'printing'],
  ['broke off', { status: 'failed', reached_printer: 1 }, ['cuisine cancelled: -2 tajine'], 'failed'],
])('cancels an order whose ticket %s', (_name, job, tickets, jobStatus) => {
  const { shop, orderId } = tajines('2');
  const { ticketId } = shop.detail(orderId).tickets[0]!;
  const document = { document_kind: 'kitchen_ticket', document_id: ticketId, copy: 'original' };
  insertRow(shop.db, 'print_queue', { tenant_id: shop.tenantId, ...document, ...job });
  expect(told(shop.cancel(orderId).tickets)).toEqual(tickets);
  expect(shop.db.get('SELECT status FROM print_queue')).toEqual({ status: jobStatus });
});

it('counts as made what was asked for again after it was dropped, but nothing that waits', () => {
  const { print, revise, made } = tajines('2');
  expect(made()).toBeUndefined();
  // The printed tickets ask for 2, 1 and 3. The drop to 1 takes nothing off the 2 made, and the
  // rise from 1 to 3 adds 2, which gives 4. The 9 is never printed and does not count.
  for (const quantity of ['1', '3', '9']) {
    print();
    revise(quantity);
  }
  expect(made()).toBe('4');
});

it('takes a line that moved to another check as known and made there', () => {
  const from = tajines('3');
  const { shop } = from;
  const { db, tenantId } = shop;
  const to = tajines('1', shop);
  from.print();
  to.print();
  const [source, own] = [from, to].map(({ orderId }) => shop.detail(orderId).revisions[0]!.lines[0]!);
  const piece = (cafeLineId: string, quantity: string) => ({
    ...source!,
    input: { ...source!.input, cafeLineId, quantity },
  });
  // The stored lines are those the check holds after the move. Both sides need a record, because
  // counting the receiving check reads what the source sent.
  const move = (orderId: string, lines: RevisionLine[], transfer: LineTransfer) =>
    insertRow(db, 'cafe_order_revision', {
      tenant_id: tenantId,
      order_id: orderId,
      request_id: orderId,
      revision: 2,
      kind: 'modified',
      operation: 'transfer',
      lines_json: JSON.stringify({ lines, transfer }),
    });
  const { cafeLineId } = from.line;
  move(from.orderId, [piece(cafeLineId, '1')], {
    out: [{ cafeLineId, quantity: '2', toOrderId: to.orderId, toCafeLineId: 'moved' }],
    in: [],
  });
  move(to.orderId, [own!, piece('moved', '2')], {
    out: [],
    in: [{ cafeLineId: 'moved', quantity: '2', fromOrderId: from.orderId, fromCafeLineId: cafeLineId }],
  });
  const next = (orderId: string, lines: RevisionLine[]) => {
    const write = {
      tenantId,
      orderId,
      revision: 3,
      mode: 'sur_place',
      label: null,
      now: '',
      cancel: false,
    } as const;
    writeStationTickets(db, { ...write, lines });
    // The first ticket is the one from sending the order, so it is left out.
    return told(ticketsOfOrder(db, orderId).slice(1));
  };

  // The source's station knew 3 and lost 2, which is just what the revision asks for.
  expect(next(from.orderId, [piece(cafeLineId, '1')])).toEqual([]);
  expect(next(to.orderId, [own!, piece('moved', '3')])).toEqual(['cuisine modified: +1 tajine']);
  to.print();
  expect(from.made()).toBe('1');
  // The source had made 3, so all 2 that moved arrive as made, and the printed ticket adds 1.
  expect(deliveredQuantities(db, tenantId, to.orderId).get('moved')).toBe('3');
});
