/*
 * Runs revisions and cancellations through a test shop and looks at three things: what the kitchen
 * is told, what the order costs afterwards, and which requests are refused. Open orders may change
 * content and price, while paid ones accept only changes that leave the money alone. Most tests
 * start from sentOrder, whose tickets are printed, so the kitchen already knows the order when it
 * changes.
 */
import { describe, expect, it } from 'vitest';
import { type CafeShop, openCafeShop } from '../../../../tests/support/cafe-shop.ts';
import { of } from '../../../../tests/support/catalogue.ts';
import type { SaleLineRequest } from '../basket/requests.ts';
import {
  CafeLineIdUnknownError,
  CafeOrderNoChangeError,
  CafeOrderPriceChangedError,
  CafeOrderReasonRequiredError,
} from '../order-book/order-errors.ts';
import type { OrderWrite } from './order-write.ts';

/**
 * Flattens each ticket to its station, its kind and one signed text per difference, such as '-1
 * coffee', so that a test can compare whole tickets at once.
 */
const told = ({ tickets }: OrderWrite) =>
  tickets.map(({ station, kind, lines }) => [
    station,
    kind,
    ...lines.diff.map((d) => `${d.sign}${d.quantity} ${d.line.nameFr}`),
  ]);

/**
 * Without lines the shop sends its default order, two coffees and a tajine. A test that passes a
 * single line must not use tajine, which is then undefined in spite of its type.
 */
function sentOrder(shop: CafeShop, lines?: SaleLineRequest[]) {
  const { orderId } = shop.send(lines).order;
  shop.printTickets(orderId);
  const [coffee, tajine] = shop.linesOf(orderId);
  return { orderId, coffee: coffee!, tajine: tajine! };
}

describe('revising an open order', () => {
  it('tells the kitchen the difference, once', () => {
    const shop = openCafeShop();
    const { orderId, coffee, tajine } = sentOrder(shop);
    shop.db.run("UPDATE product SET unit_price = '65.00' WHERE product_id = 'tajine'");
    // The fixed requestId makes the second call a repeat of the first. It must give the same
    // result, although revision 1 is no longer the current one by then.
    const revise = () =>
      shop.revise(orderId, [{ ...coffee, quantity: '1' }, tajine, of('tea', '1')], {
        requestId: 'r',
        baseRevision: 1,
      });
    const revised = revise();
    // The tajine has a new price but no ticket: a price alone is nothing to the kitchen.
    expect(told(revised)).toEqual([['bar', 'modified', '-1 coffee', '+1 tea']]);
    expect(revised).toMatchObject({ priceChanged: true, revision: { total: '87.00', payable: '87.00' } });
    expect(revise()).toEqual(revised);
  });

  it('refuses what changes nothing, blanks around a note included', () => {
    const shop = openCafeShop();
    const { orderId, coffee } = sentOrder(shop, [of('coffee', '1', { kitchenNote: 'chaud' })]);
    // '1.0' equals '1' and the leading blank is dropped, so nothing differs. The same lines pass
    // once the label changes, still without a ticket.
    const same = [{ ...coffee, quantity: '1.0', kitchenNote: ' chaud' }];
    expect(() => shop.revise(orderId, same)).toThrow(CafeOrderNoChangeError);
    expect(shop.revise(orderId, same, { label: 'Omar' })).toMatchObject({
      order: { label: 'Omar' },
      tickets: [],
    });
  });

  it('takes the serial number without which it cannot be paid, and tells the kitchen nothing', () => {
    const shop = openCafeShop({ grinder: '200.00' });
    shop.db.run("UPDATE product SET serial_tracking = 'serial' WHERE product_id = 'grinder'");
    const unit = { productId: 'grinder', quantity: '1', serials: ['G-001'] };
    shop.engine.receiveStock({ ...shop.owner, scope: shop.device, ...unit });
    // G-010 was never received into stock, so the order can be sent but not paid until the line
    // names G-001.
    const { orderId } = sentOrder(shop, [of('grinder', '1', { serials: ['G-010'] })]);
    expect(() => shop.pay(orderId)).toThrow('G-010');

    const corrected = [{ ...shop.linesOf(orderId)[0]!, ...unit }];
    // A changed serial number is enough for a new revision, yet it makes no ticket. Sending it
    // again changes nothing and is refused.
    expect(shop.revise(orderId, corrected).tickets).toEqual([]);
    expect(() => shop.revise(orderId, corrected)).toThrow(CafeOrderNoChangeError);
    expect(shop.pay(orderId).lines).toMatchObject([{ serials: [{ serial: 'G-001' }] }]);
  });

  it('is what an order needs that was sent in another currency', () => {
    const shop = openCafeShop();
    const { orderId } = sentOrder(shop, [of('coffee', '1')]);
    shop.engine.setLocaleSettings({ ...shop.owner, currency: 'XOF' });
    expect(() => shop.pay(orderId)).toThrow(CafeOrderPriceChangedError);

    // The lines are the same as before; the new currency alone makes this a change, and the order
    // can be paid again.
    shop.revise(orderId, shop.linesOf(orderId));
    expect(shop.pay(orderId)).toMatchObject({ currency: 'XOF', total: '12' });
  });

  it('takes back a line that it once had, and no other', () => {
    const shop = openCafeShop();
    const { orderId, coffee, tajine } = sentOrder(shop);
    // Drops the tajine, so that the next call has to find its id in an earlier revision and not in
    // the current one.
    shop.revise(orderId, [coffee]);
    expect(shop.revise(orderId, [coffee, tajine]).revision.lines[1]!.input.cafeLineId).toBe(
      tajine.cafeLineId,
    );
    expect(() => shop.revise(orderId, [{ ...coffee, cafeLineId: 'x' }])).toThrow(CafeLineIdUnknownError);
    expect(() => shop.revise(orderId, [{ ...coffee, quantity: '0' }])).toThrow('greater than zero');
  });

  it('keeps the last portion for the guest who ordered it, but sells no more', () => {
    const shop = openCafeShop();
    const { orderId, tajine } = sentOrder(shop);
    // An archived product stays on the order at the quantity already sent; only asking for more of
    // it is refused.
    shop.db.run("UPDATE product SET active = 0 WHERE product_id = 'tajine'");
    expect(shop.revise(orderId, [tajine]).revision.total).toBe('60.00');
    expect(() => shop.revise(orderId, [{ ...tajine, quantity: '2' }])).toThrow('archived');
  });
});

describe('cancelling', () => {
  it('stops only a kitchen that has heard of the order, and needs a reason but no shift', () => {
    const shop = openCafeShop();
    const { orderId } = sentOrder(shop);
    // Sent but never printed, so cancelling it later must produce no ticket at all.
    const unheard = shop.send().order.orderId;
    shop.db.run("UPDATE register_shift SET status = 'closed'");
    // A reason of blanks counts as no reason.
    expect(() => shop.cancel(orderId, '  ')).toThrow(CafeOrderReasonRequiredError);
    const cancelled = shop.cancel(orderId);
    expect(cancelled).toMatchObject({
      order: { status: 'cancelled' },
      revision: { total: '0.00', lines: [] },
    });
    expect(told(cancelled)).toEqual([
      ['cuisine', 'cancelled', '-1 tajine'],
      ['bar', 'cancelled', '-2 coffee'],
    ]);
    expect(told(shop.cancel(unheard))).toEqual([]);
    expect(() => shop.cancel(orderId)).toThrow('is cancelled, not open');
  });
});

describe('changing a paid order', () => {
  function paidOrder() {
    const shop = openCafeShop();
    // Avoine and Soja cost the same extra, so one can replace the other on a paid order. Vache is
    // free, so switching to it would change the money.
    const options = [
      ['Vache', '0'],
      ['Avoine', '3'],
      ['Soja', '3'],
    ].map(([nameFr, priceDelta]) => ({ nameFr: nameFr!, priceDelta: priceDelta! }));
    const group = shop.engine.saveModifierGroup({
      ...shop.owner,
      group: { nameFr: 'Lait', minChoices: 0, maxChoices: 1, options },
    });
    shop.engine.saveCafeProductSettings({ ...shop.owner, productId: 'coffee', groupIds: [group.groupId] });
    const milk = (name: string) => ({
      modifiers: [{ optionId: group.options.find((option) => option.nameFr === name)!.optionId }],
    });
    const sent = sentOrder(shop, [of('coffee', '2', milk('Avoine')), of('tajine', '1')]);
    shop.pay(sent.orderId);
    return { shop, milk, ...sent };
  }

  it('swaps an option for one of the same price, and keeps the money as paid', () => {
    const { shop, milk, orderId, coffee, tajine } = paidOrder();
    // Raises each price after payment. The total must stay at what was paid: two coffees at 12 + 3
    // make 30.00, and the tajine adds 60.00.
    shop.db.run("UPDATE product SET unit_price = '99.00'");
    const lines = [{ ...coffee, ...milk('Soja') }, tajine];
    expect(() => shop.revise(orderId, lines)).toThrow(CafeOrderReasonRequiredError);
    const changed = shop.revise(orderId, lines, { reason: 'Allergie' });
    expect(changed).toMatchObject({
      order: { status: 'paid' },
      revision: { total: '90.00', reason: 'Allergie' },
    });
    expect(changed.revision.lines[0]!.priced.lineGross).toBe('30.00');
    expect(told(changed)).toEqual([['bar', 'modified', '-2 coffee', '+2 coffee']]);
  });

  it('refuses whatever would change the money', () => {
    const { shop, milk, orderId, coffee, tajine } = paidOrder();
    // Each case gives the new lines, the reason for refusal and the index of the offending line,
    // null when a line is missing. The index counts in the new list: in the last case the coffee
    // has moved to second place, so it is 1, and the line is matched by its id, not its position.
    const cases: [SaleLineRequest[], string, number | null][] = [
      [[coffee], 'lines', null],
      [[coffee, tajine, of('tea', '1')], 'lines', 2],
      [[coffee, { ...tajine, productId: 'tea' }], 'product', 1],
      [[{ ...coffee, quantity: '1' }, tajine], 'quantity', 0],
      [[tajine, { ...coffee, ...milk('Vache') }], 'delta', 1],
    ];
    for (const [lines, reason, lineIndex] of cases) {
      expect(() => shop.revise(orderId, lines, { reason: 'Erreur' })).toThrow(
        expect.objectContaining({ reason, lineIndex }),
      );
    }
    // A reason does not turn unchanged lines into a change.
    expect(() => shop.revise(orderId, [coffee, tajine], { reason: 'Erreur' })).toThrow(
      CafeOrderNoChangeError,
    );
  });
});
