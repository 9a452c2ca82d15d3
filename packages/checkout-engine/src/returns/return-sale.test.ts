/*
 * Runs returns against a shop opened afresh for each test and checks amounts, rows and events
 * rather than calls. A test sells through the shop helper, then returns goods either with
 * takeBack, which makes a new request each time, or with returnRequest when the same request must
 * be sent twice, altered or approved first. The expected amounts rest on one rule: a part is worth
 * the rounded share of all that has come back so far, less what was given back before. The later
 * tests cover where the money goes, stock and serial numbers, sales of other tills, approval and
 * rollback.
 */
import { addProduct, of } from '@kavru/tests/support/catalogue';
import { everyRow } from '@kavru/tests/support/rows';
import {
  addCustomer,
  card,
  cash,
  credit,
  openSellingShop,
  points,
  type SellingShop,
  usePoints,
  wave,
} from '@kavru/tests/support/selling-shop';
import { enrolledManager } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { ApprovalInvalidError, ApprovalRequiredError } from '../approvals/errors.ts';
import { CafeSaleUseCafeRefundError } from '../order-book/order-errors.ts';
import type { Sale } from '../sales/sale-types.ts';
import { SerialRequiredError } from '../serials/errors.ts';
import { CrossTillReturnRequiresCloudError } from './cross-till-returns.ts';
import { ReturnAllowanceExceededError, ReturnLineNotFoundError } from './errors.ts';
import { saleLineAllowances } from './returned-lines.ts';

let shop: SellingShop;
// Quantities returned, balances and document numbers accumulate in the shop's database, so sharing
// one between tests would change the expected allowances and numbers such as A-000001.
beforeEach(() => {
  shop = openSellingShop({ tea: '5.00', coat: '100.00', rice: '450' });
});

/**
 * The amount comes off the whole line, not off each unit: three teas at 5.00 with 5 off cost
 * 10.00.
 */
const off = (value: string) => ({ discount: { kind: 'amount', value, reason: 'fin de série' } }) as const;
const refunds = () =>
  shop.db.all("SELECT amount, shift_id FROM cash_movement WHERE kind = 'cash_refund' ORDER BY rowid");
/**
 * One coat costs 100.00, so the tenders passed in have to add up to that. The same customer owes
 * the credit part and holds the points.
 */
const coat = (...tenders: Parameters<SellingShop['sell']>[1]) =>
  shop.sell([of('coat', '1')], tenders, { customerId: 'awa', loyaltyCustomerId: 'awa' });

describe('a line that comes back in parts', () => {
  it('gives back, all together, what was paid for it and its tax', () => {
    const sale = shop.sell([of('tea', '3', off('5'))], [cash('10')]);
    const parts = [1, 2, 3].map(() => shop.takeBack(sale, [[0, '1']]).lines[0]);
    // The line was paid 10.00 with 1.67 tax. The shares of one, two and three units round to 3.33,
    // 6.67 and 10.00, so the second part is 6.67 - 3.33 = 3.34. Tax goes 0.56, 1.11, 1.67, which
    // makes its second part 0.55. Rounding each unit alone would give back 9.99.
    expect(parts.map((line) => [line?.lineTotal, line?.taxAmount])).toEqual([
      ['3.33', '0.56'],
      ['3.34', '0.55'],
      ['3.33', '0.56'],
    ]);
    // With all three units back, the remaining allowance is zero and even a thousandth of a unit
    // is refused.
    expect(() => shop.takeBack(sale, [[0, '0.001']])).toThrow(ReturnAllowanceExceededError);
  });

  it('does so in a currency without decimals', () => {
    shop = openSellingShop({ rice: '450' }, 'XOF');
    const sale = shop.sell([of('rice', '3', off('350'))], [cash('1000')]);
    const parts = [1, 2, 3].map(() => shop.takeBack(sale, [[0, '1']]).refundTotal);
    // 1350 less 350 is 1000, and the shares round to whole units: 333, 667, 1000. The differences
    // are 333, 334 and 333.
    expect(parts).toEqual(['333', '334', '333']);
  });

  it('is worth the same in one request as in two', () => {
    const sale = shop.sell([of('tea', '3', off('5'))], [cash('10')]);
    // Both entries name the same sale line, so the second must count the first although nothing is
    // stored yet: 10.00 - 3.33 = 6.67.
    const both = shop.takeBack(sale, [
      [0, '1'],
      [0, '2'],
    ]);
    expect(both.lines.map((line) => line.lineTotal)).toEqual(['3.33', '6.67']);
    expect(both).toMatchObject({ refundSubtotal: '8.33', refundTaxTotal: '1.67', refundTotal: '10.00' });
  });

  it('counts what other tills took back or are about to', () => {
    const sale = shop.sell([of('tea', '10')], [cash('50')]);
    const { lineId } = sale.lines[0]!;
    const parts = { originalSaleId: sale.saleId, originalLineId: lineId };
    // A claim is a return that another till has posted, with its amounts; a reservation only holds
    // a quantity. Both lower the allowance: 10 - 3 - 2 = 5.
    shop.engine.applyReturnClaims(shop.tenantId, {
      claims: [
        { ...parts, returnId: 'r', deviceId: 'd', quantity: '3.000', lineTotal: '15.00', taxAmount: '2.50' },
      ],
      reservations: [{ ...parts, quantity: '2.000' }],
      cursor: '1',
    });
    const allowance = { lineId, cafeLineId: null, sold: '10.000', remaining: '5.000' };
    expect(saleLineAllowances(shop.engine.db, sale.saleId)).toEqual([allowance]);
    // The message counts just the claimed 3.000 as already returned, while the remaining 5.000
    // also leaves out the 2.000 held.
    expect(() => shop.takeBack(sale, [[0, '5.001']])).toThrow(
      `return of 5.001 for line ${lineId} exceeds remaining allowance 5.000 (original 10.000, already returned 3.000)`,
    );
    expect(shop.takeBack(sale, [[0, '5']]).refundTotal).toBe('25.00');
  });

  it('leaves to another till the centime that it is about to give back', () => {
    const sale = shop.sell([of('tea', '2', off('6.05'))], [cash('3.95')]);
    const held = {
      originalSaleId: sale.saleId,
      originalLineId: sale.lines[0]!.lineId,
      quantity: '1.000',
    };
    shop.engine.applyReturnClaims(shop.tenantId, { claims: [], reservations: [held], cursor: '1' });
    // Two teas cost 3.95 after the discount, and one unit's share, 1.975, rounds to 1.98. That
    // rounded share is left to the till holding the reservation, so this one pays 3.95 - 1.98 =
    // 1.97. Paying 1.98 on both tills would give back a centime too much.
    expect(shop.takeBack(sale, [[0, '1']])).toMatchObject({ refundTotal: '1.97', refundTaxTotal: '0.33' });
  });
});

describe('a refund', () => {
  beforeEach(() => addCustomer(shop, 'awa', { credit_ceiling: '1000' }));

  it('first lowers the debt of the sale, whatever was repaid since', () => {
    const sale = shop.sell([of('coat', '2', off('100'))], [credit('60'), cash('40')], { customerId: 'awa' });
    shop.engine.recordRepayment({ ...shop.owner, scope: shop.device, customerId: 'awa', amount: '60' });
    const half = () => shop.takeBack(sale, [[0, '1']]);
    expect(half()).toMatchObject({ refundTotal: '50.00', refundToCredit: '50.00', refundCash: '0.00' });
    // The sale put 60.00 on credit and the first half used 50.00 of it, so 10.00 still goes to the
    // account and the rest is cash. The repayment had brought the balance to zero, hence -60.00
    // afterwards.
    expect(half()).toMatchObject({ refundTotal: '50.00', refundToCredit: '10.00', refundCash: '40.00' });
    expect(shop.engine.getCustomerBalance(shop.tenantId, 'awa')).toBe('-60.00');
    expect(refunds()).toMatchObject([{ amount: '40.00' }]);
  });

  it('goes to the carnet, points, mobile money and cash, in this order', () => {
    usePoints(shop, 'awa', 500);
    const sale = coat(credit('10'), points('20'), wave('30'), card('25'), cash('15'));
    expect(sale.loyalty).toEqual({ customerId: 'awa', points: 70 });
    const refundMobileMoney = { provider: 'wave', reference: ' TX  2 ' } as const;
    const request = shop.returnRequest(sale, [[0, '1']], { refundMobileMoney });
    const answer = shop.engine.returnSale(request);
    const { loyaltyReversal, ...rest } = answer;
    // Each tender takes back at most what it paid. Card money has no way back of its own here, so
    // cash is 25 + 15 = 40.00. The 20.00 paid in points returns as 200 points, and the spaces in
    // the reference are tidied.
    expect(answer).toMatchObject({
      refundTotal: '100.00',
      refundToCredit: '10.00',
      refundToPoints: '20.00',
      loyaltyRefund: { customerId: 'awa', points: 200 },
      refundToMobileMoney: '30.00',
      mobileMoneyRefund: { provider: 'wave', reference: 'TX 2' },
      refundCash: '40.00',
    });
    expect(loyaltyReversal).toEqual({ customerId: 'awa', points: 70 });
    // 500 - 200 spent + 70 earned, then + 200 refunded - 70 reversed, is 500 again.
    expect(shop.engine.getLoyaltyBalance(shop.tenantId, 'awa')).toBe(500);

    // The till lost the answer and asks again: it still has to know what to hand out.
    const before = everyRow(shop.db);
    const scope = { ...request.scope, legalEntityId: '' };
    // The posted return is looked up by its id before the lines are checked, so an empty list does
    // not matter here. The repeated answer lacks loyaltyReversal, and no row may change.
    expect(shop.engine.returnSale({ ...request, lines: [] })).toEqual({ ...rest, scope });
    expect(everyRow(shop.db)).toEqual(before);
    const { refundCash: _cash, refundToCredit: _credit, ...listed } = rest;
    expect(shop.engine.listReturnsForSale(shop.tenantId, sale.saleId)).toEqual([{ ...listed, scope }]);
  });

  it('of a card is paid in cash, also before the first shift of the day', () => {
    const sale = coat(card('100'));
    shop.engine.closeShift({ ...shop.owner, scope: shop.device, countedCash: '0' });
    const refundMobileMoney = { provider: 'wave', reference: 'TX' } as const;
    const answer = shop.takeBack(sale, [[0, '1']], { refundMobileMoney });
    expect(answer).toMatchObject({ refundCash: '100.00', refundToCredit: '0.00' });
    // Nothing was paid by mobile money, so naming a wallet for the refund has no effect.
    expect(answer).not.toHaveProperty('refundToMobileMoney');
    expect(refunds()).toEqual([{ amount: '100.00', shift_id: null }]);
  });

  it('of nothing is a credit note all the same', () => {
    const gift = shop.sell([of('coat', '1', off('100'))], []);
    expect(shop.takeBack(gift, [[0, '1']])).toMatchObject({
      refundTotal: '0.00',
      creditNoteNumber: 'A-000001',
    });
    expect(refunds()).toEqual([]);
  });
});

describe('the goods', () => {
  const onHand = (productId: string) =>
    shop.engine.getStockOnHand(shop.tenantId, shop.device.outletId, productId);

  it('are back in stock, units by their serial number', () => {
    addProduct(shop, 'phone', { unitPrice: '900', serial_tracking: 'serial' });
    const phones = { productId: 'phone', quantity: '2', serials: ['A1', 'A2'] };
    shop.engine.receiveStock({ ...shop.owner, scope: shop.device, ...phones });
    const sale = shop.sell([{ ...phones }, of('tea', '4')], [card('1820')]);
    const request = shop.returnRequest(sale, [
      [0, '1'],
      [1, '4'],
    ]);
    // The missing serial number is refused before anything is posted, which lets the same request,
    // with the same return id, succeed below.
    expect(() => shop.engine.returnSale(request)).toThrow(SerialRequiredError);

    request.lines[0]!.serials = ['a2'];
    const answer = shop.engine.returnSale(request);
    expect(answer.lines[0]?.serials).toEqual(['A2']);
    expect([onHand('phone'), onHand('tea')]).toEqual(['1.000', '0.000']);
    const [returned, recorded] = shop.engine.listPendingOutbox().slice(-2);
    expect(returned).toMatchObject({ eventType: 'sale.returned', payload: { return: answer } });
    expect(recorded?.payload).toMatchObject({
      serialEvents: [{ serial: 'A2', kind: 'returned', documentNumber: 'A-000001', saleId: sale.saleId }],
    });
  });

  it('of another sale, or of a café order, are not taken', () => {
    const sale = shop.sell([of('tea', '1')], [cash('5')]);
    const other = shop.sell([of('tea', '1')], [cash('5')]);
    // The sale id and the line id each exist but do not belong together; a line is looked up by
    // both.
    expect(() => shop.takeBack({ ...sale, lines: other.lines }, [[0, '1']])).toThrow(ReturnLineNotFoundError);
    shop.db.run("UPDATE sale SET cafe_order_id = 'order'");
    expect(() => shop.takeBack(sale, [[0, '1']])).toThrow(CafeSaleUseCafeRefundError);
  });

  it('of another till are taken with the consent of the cloud', () => {
    const sale = shop.sell([of('tea', '3')], [cash('15')]);
    const lines = sale.lines.map((line) => ({ ...line, lineId: 'their line' }));
    const scope = { ...sale.scope, registerId: 'their register' };
    const theirs: Sale = { ...sale, scope, saleId: 'their sale', lines };
    const request = shop.returnRequest(theirs, [[0, '2']]);
    const { returnId } = request;
    // The consent is tied to this return id and its lines, and brings along the sale, which this
    // till did not post itself.
    shop.engine.acceptCrossTillReservation({
      tenantId: shop.tenantId,
      returnId,
      reservationId: 'consent',
      expiresAt: '2999-01-01T00:00:00.000Z',
      lines: request.lines,
      sale: theirs,
      priorReturns: [],
    });
    // This is a new request with another return id, so the consent given above does not cover it.
    expect(() => shop.takeBack(theirs, [[0, '1']])).toThrow(CrossTillReturnRequiresCloudError);
    expect(shop.engine.returnSale(request)).toMatchObject({ refundTotal: '10.00', refundCash: '10.00' });
    expect(shop.db.all('SELECT cross_till_reservation_id AS id FROM "return"')).toEqual([{ id: 'consent' }]);
  });
});

it('is posted as the manager who allowed it, and a retry needs no second approval', () => {
  const { engine, cashier, owner, tenantId } = shop;
  const signs = enrolledManager(engine, owner);
  const sale = shop.sell([of('tea', '3')], [cash('15')]);
  const request = shop.returnRequest(sale, [[0, '1']], {
    sessionId: cashier.sessionId,
    reasonCode: 'defective',
  });
  expect(() => engine.returnSale(request)).toThrow(ApprovalRequiredError);

  const { staffId: approverStaffId, ...proof } = signs();
  const { approvalId } = engine.approveReturnRequest({
    ...cashier,
    approverStaffId,
    ...proof,
    kind: 'return',
    request,
  });
  const changed = { ...request, approvalId, reason: 'autre' };
  // An approval holds for the request that was shown to the manager; another reason is enough to
  // void it. The refused attempt does not use it up, as the next call shows.
  expect(() => engine.returnSale(changed)).toThrow(ApprovalInvalidError);
  const answer = engine.returnSale({ ...request, approvalId });
  expect(answer).toMatchObject({
    staffId: owner.staffId,
    requestedByStaffId: cashier.staffId,
    reasonCode: 'defective',
  });
  expect(engine.listAuditEvents(tenantId)[0]).toMatchObject({
    action: 'sale.returned',
    detail: { refundCash: '5.00', requestedBy: cashier.staffId, approvalId },
  });
  // The approval is consumed by now, but for this same return id, so the retry passes the
  // authority check and gets the posted return.
  expect(engine.returnSale({ ...request, approvalId }).creditNoteNumber).toBe(answer.creditNoteNumber);
});

it('that fails at its last step leaves nothing behind', () => {
  addCustomer(shop, 'awa', { credit_ceiling: '1000' });
  const sale = coat(credit('50'), cash('50'));
  // The trigger lets the return proceed until its event is queued, when earlier writes such as the
  // refund have to be undone with it.
  shop.db.exec(`CREATE TRIGGER trouble BEFORE INSERT ON outbox WHEN new.event_type = 'sale.returned'
    BEGIN SELECT RAISE(ABORT, 'the disk is gone'); END`);
  const before = everyRow(shop.db);
  expect(() => shop.takeBack(sale, [[0, '1']])).toThrow('the disk is gone');
  expect(everyRow(shop.db)).toEqual(before);
});
