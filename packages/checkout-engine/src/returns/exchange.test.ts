import { newId } from '@kavru/domain/ids-and-hashes';
import { addProduct, of } from '@kavru/tests/support/catalogue';
import { everyRow, insertRow } from '@kavru/tests/support/rows';
import {
  addCustomer,
  card,
  cash,
  credit,
  openSellingShop,
  points,
  type SellingShop,
  usePoints,
} from '@kavru/tests/support/selling-shop';
import { enrolledManager } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { ApprovalRequiredError } from '../approvals/errors.ts';
import type { SaleLineRequest, TenderRequest } from '../basket/requests.ts';
import { LoyaltyCustomerRequiredError } from '../loyalty/errors.ts';
import { TenderMismatchError } from '../sales/errors.ts';
import type { Sale } from '../sales/sale-types.ts';
import { NoOpenShiftError } from '../shifts/errors.ts';
import { ExchangeIdConflictError } from './errors.ts';
import type { ExchangeRequest } from './exchange.ts';

let shop: SellingShop;
beforeEach(() => {
  shop = openSellingShop({ shirt: '30.00', coat: '50.00', scarf: '10.00' });
  addCustomer(shop, 'awa', { credit_ceiling: '1000' });
});

const forNew = (
  sale: Sale,
  newLines: SaleLineRequest[],
  tenders: TenderRequest[] = [],
  more: Partial<ExchangeRequest> = {},
): ExchangeRequest => {
  const { lines: returnLines, ...back } = shop.returnRequest(sale, [[0, '1']]);
  return { ...back, returnLines, exchangeId: newId(), saleCheckoutId: newId(), newLines, tenders, ...more };
};
const swap = (...request: Parameters<typeof forNew>) => shop.engine.exchange(forNew(...request));
const sold = (product: string, ...tenders: TenderRequest[]) =>
  shop.sell([of(product, '1')], tenders, { customerId: 'awa' });
/** What changed hands over the counter at last. */
const drawer = () => shop.db.all('SELECT kind, amount FROM cash_movement ORDER BY rowid').slice(-2);

describe('an exchange', () => {
  it('for something dearer leaves the customer the difference to pay', () => {
    const request = forNew(sold('shirt', cash('30')), [of('coat', '1')], [cash('50')]);
    const done = shop.engine.exchange(request);
    expect(done).toMatchObject({
      refundTotal: '30.00',
      newTotal: '50.00',
      netDue: '20.00',
      netRefund: '0.00',
      return: { refundCash: '30.00', creditNoteNumber: 'A-000001' },
      sale: {
        receiptNumber: 'T-000002',
        cashTendered: '80.00',
        changeGiven: '30.00',
        tenders: [
          { method: 'cash', amount: '30.00', reference: `exchange:${request.exchangeId}` },
          { method: 'cash', amount: '50' },
        ],
      },
    });
    expect(drawer()).toEqual([
      { kind: 'cash_refund', amount: '30.00' },
      { kind: 'cash_sale', amount: '50.00' },
    ]);
    const events = shop.engine.listPendingOutbox().slice(-2);
    expect(events.map(({ eventType, payload }) => [eventType, payload])).toEqual([
      ['sale.returned', { return: done.return, exchangeId: request.exchangeId }],
      ['sale.posted', { sale: done.sale, exchangeId: request.exchangeId }],
    ]);
  });

  it('for something cheaper pays the difference out, and takes no further payment', () => {
    const coat = sold('coat', card('50'));
    expect(() => swap(coat, [of('shirt', '1')], [cash('1')])).toThrow(
      'the refund already covers the new items; no further tender is accepted',
    );
    expect(swap(coat, [of('shirt', '1')])).toMatchObject({ netDue: '0.00', netRefund: '20.00' });
    expect(drawer()).toEqual([
      { kind: 'cash_refund', amount: '50.00' },
      { kind: 'cash_sale', amount: '30.00' },
    ]);
  });

  it.each<[string, TenderRequest[]]>([
    ['by card', [card('20.01')]],
    ['on the carnet', [credit('30')]],
    ['by card and carnet together', [card('15'), credit('10')]],
  ])('never turns what is paid too much %s into cash', (_how, tenders) => {
    const shirt = sold('shirt', cash('30'));
    const before = everyRow(shop.db);
    expect(() => swap(shirt, [of('coat', '1')], tenders, { customerId: 'awa' })).toThrow(
      new TenderMismatchError('tenders exceed amount due'),
    );
    expect(everyRow(shop.db)).toEqual(before);
  });

  it('may be paid by card and carnet up to the difference, but not less', () => {
    const shirt = sold('shirt', cash('30'));
    expect(() => swap(shirt, [of('coat', '1')], [card('19.99')])).toThrow('do not cover amount due');
    const done = swap(shirt, [of('coat', '1')], [card('15'), credit('5')], { customerId: 'awa' });
    expect(done.sale).toMatchObject({ receivableAmount: '5.00', changeGiven: '0.00', customerId: 'awa' });
  });

  it('of goods bought on credit lowers the debt first: only the rest pays for the new ones', () => {
    const coat = sold('coat', credit('40'), cash('10'));
    expect(shop.engine.quoteExchange(forNew(coat, [of('shirt', '1')]))).toMatchObject({
      refundTotal: '10.00',
      refundToCredit: '40.00',
      netDue: '20.00',
    });
    expect(swap(coat, [of('shirt', '1')], [cash('20')])).toMatchObject({
      refundTotal: '10.00',
      newTotal: '30.00',
      netDue: '20.00',
      netRefund: '0.00',
      return: { refundTotal: '50.00', refundToCredit: '40.00' },
    });
  });

  it('that is sent again answers with the first one and writes nothing', () => {
    const request = forNew(sold('shirt', cash('30')), [of('coat', '1')], [card('20')]);
    const { return: back, ...first } = shop.engine.exchange(request);
    const before = everyRow(shop.db);
    const again = shop.engine.exchange({ ...request, newLines: [], tenders: [] });
    expect(again).toMatchObject(first);
    expect(again.return).toMatchObject({ returnId: back.returnId, refundTotal: '30.00' });
    expect(everyRow(shop.db)).toEqual(before);

    const { returnId, saleCheckoutId } = request;
    const other = sold('scarf', cash('10'));
    for (const ids of [{ returnId }, { saleCheckoutId }]) {
      expect(() => swap(other, [of('scarf', '1')], [], ids)).toThrow(ExchangeIdConflictError);
    }
  });

  it('needs an open shift and goods both ways', () => {
    const shirt = sold('shirt', cash('30'));
    expect(() => swap(shirt, [])).toThrow('an exchange needs at least one new line');
    expect(() => swap(shirt, [of('shirt', '1')], [], { returnLines: [] })).toThrow(
      'at least one returned line',
    );
    shop.engine.closeShift({ ...shop.owner, scope: shop.device, countedCash: '0' });
    expect(() => swap(shirt, [of('shirt', '1')])).toThrow(NoOpenShiftError);
    expect(shop.takeBack(shirt, [[0, '1']]).refundCash).toBe('30.00');
  });

  it('that fails at its last step leaves neither return nor sale', () => {
    const shirt = sold('shirt', cash('30'));
    shop.db.exec(
      `CREATE TRIGGER trouble BEFORE INSERT ON exchange BEGIN SELECT RAISE(ABORT, 'no room'); END`,
    );
    const before = everyRow(shop.db);
    expect(() => swap(shirt, [of('coat', '1')], [cash('20')])).toThrow('no room');
    expect(everyRow(shop.db)).toEqual(before);
  });
});

describe('the points of a loyal customer', () => {
  const balance = () => shop.engine.getLoyaltyBalance(shop.tenantId, 'awa');
  const forAwa = { loyaltyCustomerId: 'awa' };
  /** As earlier versions stored a sale without points. */
  const forget = (sale: Sale): Sale => {
    shop.db.run(
      'UPDATE sale SET loyalty_customer_id = NULL, loyalty_points = NULL WHERE sale_id = ?',
      sale.saleId,
    );
    return sale;
  };

  it('follow the goods through every exchange, whatever the goods in between had earned', () => {
    addProduct(shop, 'sweet', { unitPrice: '0.50' });
    usePoints(shop, 'awa', 100);
    let sale = shop.sell([of('shirt', '1')], [cash('20'), points('10')], forAwa);
    expect(balance()).toBe(20);
    const steps: [string, TenderRequest[], number][] = [
      // The points that were spent come back, and the customer pays their part in money.
      ['shirt', [cash('10')], 130],
      ['coat', [card('20')], 150],
      ['sweet', [], 100],
      ['scarf', [cash('9.5')], 110],
    ];
    for (const [product, tenders, left] of steps) {
      sale = swap(sale, [of(product, '1')], tenders).sale;
      expect([product, balance()]).toEqual([product, left]);
    }
    shop.takeBack(sale, [[0, '1']]);
    expect(balance()).toBe(100);
  });

  it.each([
    ['the first goods', () => {}],
    ['an exchange by an earlier version', (sale: Sale) => forget(swap(sale, [of('sweet', '1')]).sale)],
  ])('are earned by dearer goods although %s had earned none', (_what, before) => {
    addProduct(shop, 'sweet', { unitPrice: '0.50' });
    usePoints(shop, 'awa', 100);
    const sweet = shop.sell([of('sweet', '1')], [cash('0.5')], forAwa);
    expect(sweet.loyalty).toBeNull();
    expect(swap(before(sweet) ?? sweet, [of('coat', '1')], [cash('49.5')]).sale.loyalty).toEqual({
      customerId: 'awa',
      points: 50,
    });
    expect(balance()).toBe(150);
  });

  it.each<[string, () => unknown, Partial<ExchangeRequest>]>([
    ['the customer has left', () => shop.db.run('UPDATE customer SET active = 0'), {}],
    [
      'the programme has ended',
      () => shop.engine.setLoyaltyProgram({ ...shop.owner, enabled: false, pointsPerMad: '1' }),
      {},
    ],
    ['the new goods are for somebody else', () => addCustomer(shop, 'ben'), { priceCustomerId: 'ben' }],
  ])('are not earned when %s, and the exchange goes on', (_why, change, more) => {
    usePoints(shop, 'awa', 100);
    const shirt = shop.sell([of('shirt', '1')], [cash('30')], forAwa);
    change();
    expect(swap(shirt, [of('shirt', '1')], [], more).sale).toMatchObject({ total: '30.00' });
    expect(balance()).toBe(100);
  });

  it('cannot pay for the new goods', () => {
    usePoints(shop, 'awa', 1000);
    const shirt = shop.sell([of('shirt', '1')], [cash('30')], forAwa);
    expect(() => swap(shirt, [of('coat', '1')], [points('20')])).toThrow(LoyaltyCustomerRequiredError);
  });
});

describe('the quote of an exchange', () => {
  it('leaves nothing behind, and the exchange comes to it', () => {
    const { engine, cashier, owner } = shop;
    const signs = enrolledManager(engine, owner);
    const shirt = sold('shirt', cash('30'));
    const request = forNew(shirt, [of('coat', '1'), of('scarf', '2')], [card('40')], {
      sessionId: cashier.sessionId,
    });
    const before = everyRow(shop.db);
    const quote = engine.quoteExchange({ ...request, reason: '' });
    expect(quote).toEqual({ refundTotal: '30.00', newTotal: '70.00', netDue: '40.00', netRefund: '0.00' });
    expect(engine.quoteExchange({ ...request, newLines: [] }).netRefund).toBe('30.00');
    expect(everyRow(shop.db)).toEqual(before);

    expect(() => engine.exchange(request)).toThrow(ApprovalRequiredError);
    const { staffId: approverStaffId, ...proof } = signs();
    const asked = { ...cashier, approverStaffId, ...proof, kind: 'exchange', request } as const;
    const { approvalId } = engine.approveReturnRequest(asked);
    const done = engine.exchange({ ...request, approvalId });
    expect(done).toMatchObject({
      ...quote,
      return: { creditNoteNumber: 'A-000001', requestedByStaffId: cashier.staffId },
      sale: { staffId: owner.staffId },
    });
  });

  it("has the prices of the first sale's customer, unless somebody else is named", () => {
    const { db, tenantId, engine } = shop;
    insertRow(db, 'customer_group', { group_id: 'pro', tenant_id: tenantId, name: 'Pro', active: 1 });
    insertRow(db, 'customer_group_price', { group_id: 'pro', product_id: 'coat', unit_price: '45.00' });
    addCustomer(shop, 'ben', { group_id: 'pro' });
    const first = shop.sell([of('coat', '2')], [cash('90')], { priceCustomerId: 'ben' });
    const request = forNew(first, [of('coat', '1')]);
    expect(engine.quoteExchange(request)).toEqual({
      refundTotal: '45.00',
      newTotal: '45.00',
      netDue: '0.00',
      netRefund: '0.00',
      priceGroup: { groupId: 'pro', name: 'Pro' },
      newLines: [{ productId: 'coat', unitPrice: '45.00', listUnitPrice: '50.00' }],
    });
    expect(engine.quoteExchange({ ...request, priceCustomerId: null }).netDue).toBe('5.00');
    expect(engine.exchange(request).sale.priceGroup?.customerId).toBe('ben');
    db.run("UPDATE customer SET active = 0 WHERE customer_id = 'ben'");
    expect(engine.quoteExchange(request)).toMatchObject({ refundTotal: '45.00', newTotal: '50.00' });
  });
});
