/*
 * Posts sales in a test shop and checks what they leave behind: the returned record, database
 * rows, events for the cloud, the audit entry and balances. Each test starts with a new shop in
 * MAD and the customer awa, whose credit ceiling is 100.00. Where a refusal must leave no trace,
 * the rows of the database are compared before and after. One test replaces the shop by one in
 * XOF, and the last calls postSaleInTx itself to pay a café order.
 */
import { utcOffsetMinutes } from '@kavru/domain/time/local-time';
import { addProduct, addPromotion, of } from '@kavru/tests/support/catalogue';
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
  wave,
} from '@kavru/tests/support/selling-shop';
import { beforeEach, describe, expect, it } from 'vitest';
import type { SaleRequest, TenderRequest, Tip } from '../basket/requests.ts';
import { engineContext } from '../contexts.ts';
import { UnknownCustomerError } from '../customers/errors.ts';
import { CreditAllowanceInsufficientError } from '../shared-tills/credit-share.ts';
import { LotRecalledError } from '../stock/errors.ts';
import type { ReceiveStock } from '../stock/receipts.ts';
import { withTransaction } from '../store/transaction.ts';
import {
  CreditCeilingExceededError,
  CustomerRequiredForCreditError,
  NoCreditCeilingError,
} from './errors.ts';
import { postSaleInTx } from './post-sale.ts';

let shop: SellingShop;
beforeEach(() => {
  shop = openSellingShop({ shirt: '87.50', tea: '10.00', sugar: '3.33' });
  addCustomer(shop, 'awa', { credit_ceiling: '100.00' });
});

const shirt = [of('shirt', '1')];
const rows = (sql: string) => shop.db.all<Record<string, unknown>>(sql);
/**
 * Audit batches are left out, so that tests can pick the remaining events by their position.
 */
const events = () => shop.engine.listPendingOutbox().filter(({ eventType }) => eventType !== 'audit.batch');

describe('a shirt for 87.50', () => {
  // An amount that is left out is expected as 0.00; a drawer that is left out means that no
  // cash_sale row is written at all.
  interface Outcome {
    cashTendered?: string;
    changeGiven?: string;
    receivableAmount?: string;
    /** What the drawer got for the goods. */
    drawer?: string;
  }
  // Amounts are written both as 20 and as 20.00, and the record must return each as it was given.
  const transfer: TenderRequest = { method: 'bank_transfer', amount: '20' };
  const cheque: TenderRequest = {
    method: 'cheque',
    amount: '20.00',
    reference: '0012',
    bank: 'BMCE',
    dueDate: '2026-02-01',
  };
  const cashTip: Tip = { amount: '5.00', method: 'cash' };
  // 90.00 by card is exactly 87.50 and this tip, so there is nothing to give back.
  const cardTip: Tip = { amount: '2.50', method: 'external_terminal' };

  // In the longest case 20, 20, 20, 7.50, 10 and 20 make 97.50, against 87.50 and a tip of 5.00,
  // so 5.00 is change. The drawer's part for the goods is the 20.00 in cash less 5.00 change and
  // 5.00 tip, which is 10.00.
  it.each<[string, TenderRequest[], Partial<SaleRequest>, Outcome]>([
    ['cash', [cash('100')], {}, { cashTendered: '100.00', changeGiven: '12.50', drawer: '87.50' }],
    ['card', [card('87.50')], {}, {}],
    ['card with a tip', [card('90')], { tip: cardTip }, {}],
    [
      'cash with a tip',
      [cash('100')],
      { tip: cashTip },
      { cashTendered: '100.00', changeGiven: '7.50', drawer: '87.50' },
    ],
    [
      'cash and the carnet',
      [cash('80'), credit('7.50')],
      { customerId: 'awa' },
      { cashTendered: '80.00', receivableAmount: '7.50', drawer: '80.00' },
    ],
    [
      'a bit of everything',
      [cheque, transfer, wave('20'), card('7.50'), credit('10'), cash('20')],
      { customerId: 'awa', tip: cashTip },
      { cashTendered: '20.00', changeGiven: '5.00', receivableAmount: '10.00', drawer: '10.00' },
    ],
  ])('is paid by %s', (_how, tenders, more, outcome) => {
    const sale = shop.sell(shirt, tenders, more);
    const { drawer, ...money } = outcome;
    expect(sale).toMatchObject({
      total: '87.50',
      cashTendered: '0.00',
      changeGiven: '0.00',
      receivableAmount: '0.00',
      receiptNumber: 'T-000001',
      ...money,
      ...(more.tip && { tip: more.tip }),
    });
    expect(sale.tenders.map(({ method, amount }) => [method, amount])).toEqual(
      tenders.map(({ method, amount }) => [method, amount]),
    );
    // The movement counts the goods: of 100.00 in cash with a tip of 5.00 and 7.50 change, it is
    // 87.50. A sale without cash has no row, not one of 0.00.
    const moved = rows("SELECT amount, sale_id FROM cash_movement WHERE kind = 'cash_sale'");
    expect(moved).toEqual(drawer ? [{ amount: drawer, sale_id: sale.saleId }] : []);
    expect(shop.engine.getCustomerBalance(shop.tenantId, 'awa')).toBe(sale.receivableAmount);
    expect(shop.engine.getSaleById(shop.tenantId, sale.saleId)).toEqual(sale);
  });

  // Change is given from cash alone, so 90.00 by card is refused. With the tip 92.50 is due, and
  // 90.00 falls short. The stranger's case has two mistakes, and the unknown customer must be
  // reported before the missing centime.
  it.each<[string, TenderRequest[], Partial<SaleRequest>, string | (new (message: string) => Error)]>([
    ['too much by card', [card('90')], {}, 'tenders exceed amount due'],
    ['too little', [cash('50'), card('37.49')], {}, 'tenders (87.49) do not cover amount due (87.50)'],
    [
      'too little for the tip',
      [cash('90')],
      { tip: cashTip },
      'tenders (90.00) do not cover amount due (87.50 + tip 5.00)',
    ],
    ['credit without a customer', [credit('87.50')], {}, CustomerRequiredForCreditError],
    ['credit for a stranger, and too little', [credit('87.49')], { customerId: 'x' }, UnknownCustomerError],
    ['credit without a ceiling', [credit('87.50')], { customerId: 'ben' }, NoCreditCeilingError],
    ['credit above the ceiling', [credit('87.50')], { customerId: 'chama' }, CreditCeilingExceededError],
    ['a fraction of a centime', [cash('100.005')], {}, 'cash tender: amount 100.005 is not a MAD amount'],
  ])('is not sold for %s', (_why, tenders, more, refusal) => {
    // Both are added before the snapshot, which would otherwise differ by their rows.
    addCustomer(shop, 'ben');
    addCustomer(shop, 'chama', { credit_ceiling: '87.49' });
    const before = everyRow(shop.db);
    expect(() => shop.sell(shirt, tenders, more)).toThrow(refusal);
    expect(everyRow(shop.db)).toEqual(before);
  });

  // The ceiling itself is allowed; with one of 87.49, a centime lower, the same sale is refused in
  // the table above.
  it('may bring the customer exactly to their ceiling', () => {
    addCustomer(shop, 'chama', { credit_ceiling: '87.5' });
    expect(shop.sell(shirt, [credit('87.50')], { customerId: 'chama' }).customerId).toBe('chama');
  });
});

describe('points', () => {
  beforeEach(() => usePoints(shop, 'awa', 900));

  // Here 20.00 costs 200 points, so 900 less 200 spent, with 60 earned, leaves 760.
  it('are spent like money, and earned on the rest', () => {
    const sale = shop.sell(shirt, [points('20'), credit('7.50'), cash('60')], {
      loyaltyCustomerId: 'awa',
      customerId: 'awa',
    });
    expect(sale.tenders[0]).toEqual({
      method: 'loyalty',
      amount: '20',
      reference: null,
      points: 200,
      customerId: 'awa',
    });
    expect(sale.loyalty).toEqual({ customerId: 'awa', points: 60 });
    expect(shop.engine.getLoyaltyBalance(shop.tenantId, 'awa')).toBe(760);
  });

  // The shirt takes 875 of the 900 points. The row keeps the customer whose points were spent,
  // while the sale's loyalty is null because it tells of points earned.
  it('alone leave the customer on the sale, without points earned', () => {
    const sale = shop.sell(shirt, [points('87.50')], { loyaltyCustomerId: 'awa' });
    expect(sale).toMatchObject({ loyalty: null, customerId: null });
    expect(rows('SELECT loyalty_customer_id, loyalty_points FROM sale')).toEqual([
      { loyalty_customer_id: 'awa', loyalty_points: null },
    ]);
  });

  // With two tills, this one may use just what it was granted: 50.01 is refused though the ceiling
  // of awa is 100.00. The next sale uses both grants up, 50.00 on credit and 300 points worth
  // 30.00.
  it('and credit come out of the share of a till among several, and the cloud is told so', () => {
    const { engine, tenantId } = shop;
    engine.setTenantDeviceCount(tenantId, 2);
    engine.setCreditAllowanceGranted(tenantId, 'awa', '50.00');
    engine.setLoyaltyAllowanceGranted(tenantId, 'awa', 300);
    const pay = (tenders: TenderRequest[]) =>
      shop.sell(shirt, tenders, { customerId: 'awa', loyaltyCustomerId: 'awa' });
    expect(() => pay([credit('50.01'), cash('37.49')])).toThrow(CreditAllowanceInsufficientError);

    const sale = pay([credit('50'), points('30'), cash('7.50')]);
    expect(engine.creditAllowance(tenantId, 'awa').remaining).toBe('0.00');
    expect(engine.loyaltyAllowance(tenantId, 'awa').remaining).toBe(0);
    const [customer, posted] = events();
    expect(customer?.eventType).toBe('customer.upserted');
    expect(posted?.payload).toEqual({ sale: { ...sale, creditAllowance: true, loyaltyAllowance: true } });
  });
});

it('gives the same record now, later and to the cloud, without what the sale did not use', () => {
  const sale = shop.sell(shirt, [cash('87.50')]);
  expect(events().map(({ eventType, payload }) => [eventType, payload])).toEqual([['sale.posted', { sale }]]);
  expect(shop.engine.getSaleByCheckoutId(shop.tenantId, sale.checkoutId)).toEqual(sale);
  // toEqual ignores a key whose value is undefined, so the keys themselves are checked here.
  expect(Object.keys(sale)).not.toContain('tip');
  expect(Object.keys(sale)).not.toContain('cafeOrderId');
  expect(sale).toMatchObject({
    basketDiscount: null,
    promotionBasket: null,
    loyalty: null,
    customerId: null,
  });
  // Worked out for the moment of the sale, as the offset of Casablanca can change in the course of
  // a year.
  const offset = utcOffsetMinutes('Africa/Casablanca', Date.parse(sale.postedAt));
  expect(sale).toMatchObject({ currency: 'MAD', utcOffsetMinutes: offset });
});

it('keeps every discount with its reason, and the shares add up', () => {
  // The lines come to 36.33, above the threshold of 20, so this 1.00 comes off as well as the
  // discount given by hand.
  addPromotion(shop, { kind: 'basket_threshold', threshold: '20', basket_kind: 'amount', value: '1' });
  const lines = [
    of('tea', '3', { discount: { kind: 'percent', value: '10', reason: 'boîte abîmée' } }),
    of('sugar', '1'),
    of('sugar', '2', { unitPriceOverride: '3', overrideReason: 'prix affiché' }),
  ];
  const basketDiscount = { kind: 'amount', value: '5', reason: 'fidèle' } as const;
  const sale = shop.sell(lines, [cash('50')], { basketDiscount });
  // 27.00 + 3.33 + 6.00, less 1.00 and 5.00.
  expect(sale).toMatchObject({
    total: '30.33',
    basketDiscount: { ...basketDiscount, total: '5.00' },
    promotionBasket: { total: '1.00' },
  });
  const [audit] = shop.engine.listAuditEvents(shop.tenantId);
  expect(audit).toMatchObject({
    action: 'sale.posted',
    subjectId: sale.saleId,
    detail: {
      total: '30.33',
      priceOverrides: [{ productId: 'sugar', unitPrice: '3.00', reason: 'prix affiché' }],
      discounts: [{ productId: 'tea', discountAmount: '3.00', reason: 'boîte abîmée' }],
      basketDiscount: {
        total: '5.00',
        shares: sale.lines.map((line) =>
          expect.objectContaining({ productId: line.productId, share: line.basketDiscountShare }),
        ),
      },
    },
  });
});

// A discount of 100 percent leaves nothing due: the sale is posted without a tender, and the
// drawer gets no row of zero.
it('sells for nothing without a tender', () => {
  const free = of('tea', '1', { discount: { kind: 'percent', value: '100', reason: 'cadeau' } });
  expect(shop.sell([free], [])).toMatchObject({ total: '0.00', tenders: [] });
  expect(rows("SELECT * FROM cash_movement WHERE kind = 'cash_sale'")).toEqual([]);
});

// 1.5 at 350 is 525. With 20 percent tax included the net is 437.5, given as 438, and the tax is
// 87, so that both still make 525. From 1000, the goods and the tip of 25 leave 450.
it('sells in a currency without decimals', () => {
  shop = openSellingShop({ rice: '350' }, 'XOF');
  const sale = shop.sell([of('rice', '1.5')], [cash('1000')], { tip: { amount: '25', method: 'cash' } });
  expect(sale).toMatchObject({
    total: '525',
    subtotal: '438',
    taxTotal: '87',
    changeGiven: '450',
    currency: 'XOF',
  });
  // 350.0 is a whole amount, but it is written with one decimal place more than the currency has.
  expect(() => shop.sell([of('rice', '1')], [cash('350.0')])).toThrow('is not a XOF amount at scale 0');
});

describe('stock', () => {
  const stockOf = (productId: string) =>
    shop.engine.getStockOnHand(shop.tenantId, shop.device.outletId, productId);
  const receive = (
    productId: string,
    more: Omit<ReceiveStock, 'deviceId' | 'sessionId' | 'scope' | 'productId'>,
  ) => shop.engine.receiveStock({ ...shop.owner, scope: shop.device, productId, ...more });

  // A month from 31 January ends on the last day of February. The units keep the order of the
  // request, A3 before A1, and two of the three received leave 1.000.
  it('goes down with the sale; the units sold carry it, with their warranty', () => {
    addProduct(shop, 'phone', { unitPrice: '900', serial_tracking: 'serial', warranty_months: 1 });
    receive('phone', { quantity: '3', serials: ['A1', 'A2', 'A3'] });
    const sale = shop.sell([of('phone', '2', { serials: ['A3', 'A1'] })], [card('1800')], {
      businessDate: '2026-01-31',
    });
    const warrantyEndsOn = '2026-02-28';
    expect(sale.lines[0]?.serials).toEqual([
      { serial: 'A3', warrantyEndsOn },
      { serial: 'A1', warrantyEndsOn },
    ]);
    expect(stockOf('phone')).toBe('1.000');
    const [posted, recorded] = events().slice(-2);
    expect(posted?.eventType).toBe('sale.posted');
    expect(recorded).toMatchObject({
      eventType: 'serial.recorded',
      aggregateId: sale.saleId,
      payload: { serialEvents: [{ serial: 'A3', documentNumber: 'T-000001' }, { serial: 'A1' }] },
    });
    // A2 is the unit still in stock; the sale is refused because two of its lines name it.
    const twice = [of('phone', '1', { serials: ['A2'] }), of('phone', '1', { serials: ['A2'] })];
    expect(() => shop.sell(twice, [card('1800')])).toThrow('serial number A2 is given twice');
    // 9.00 is a hundredth of the price of 900, which is no whole phone.
    const forNothing = of('phone', '1', { serials: ['A2'], labelPrice: '9.00' });
    expect(() => shop.sell([forNothing], [card('9')])).toThrow('a sale line is in whole units');
  });

  // The tea could be sold and part of the sum is on credit, yet the recalled milk stops it all.
  // The sale after it gets T-000001, so the refused one has used up no number.
  it('in a recalled lot stops the whole sale: no row, no ticket number and no event is left of it', () => {
    addProduct(shop, 'milk', { unitPrice: '8', track_lots: 1 });
    receive('milk', { quantity: '5', lotNumber: 'L1' });
    shop.db.run("UPDATE stock_lot SET recalled_at = '2026-01-10T00:00:00.000Z'");
    const before = everyRow(shop.db);
    const basket = [of('tea', '1'), of('milk', '1')];
    expect(() => shop.sell(basket, [cash('20'), credit('1')], { customerId: 'awa' })).toThrow(
      LotRecalledError,
    );
    expect(everyRow(shop.db)).toEqual(before);
    expect(shop.sell(shirt, [cash('100')]).receiptNumber).toBe('T-000001');
  });
});

// priceCustomerId picks the prices and does not put the customer on the sale: customerId stays
// null. The shirt has no group price, so for the same customer that sale has no priceGroup.
it("sells at the group's prices and names the group, only where a line has them", () => {
  const { db, tenantId } = shop;
  insertRow(db, 'customer_group', { group_id: 'pro', tenant_id: tenantId, name: 'Pro', active: 1 });
  insertRow(db, 'customer_group_price', { group_id: 'pro', product_id: 'tea', unit_price: '8.00' });
  addCustomer(shop, 'ben', { group_id: 'pro' });
  const withGroup = shop.sell([of('tea', '1')], [cash('8')], { priceCustomerId: 'ben' });
  expect(withGroup).toMatchObject({
    priceGroup: { groupId: 'pro', name: 'Pro', customerId: 'ben' },
    lines: [{ unitPrice: '8.00', listUnitPrice: '10.00', groupPriceKind: 'list' }],
    customerId: null,
  });
  expect(shop.sell(shirt, [cash('87.50')], { priceCustomerId: 'ben' })).not.toHaveProperty('priceGroup');
});

it('puts the café order that it pays on the ticket', () => {
  const { engine, db, tenantId } = shop;
  insertRow(db, 'cafe_setting', { tenant_id: tenantId, enabled: 1 });
  const order = { orderId: 'order', orderNumber: 7, mode: 'sur_place', businessDate: '2026-01-14' } as const;
  const check = { tableId: 't4', tableLabel: 'Table 4', covers: 0, serverStaffId: 'sara' };
  const request = shop.saleRequest([of('tea', '2', { kitchenNote: ' sans sucre ' })], [cash('20')]);
  // Prefix T2 and number 7 give the reference T2-007. The covers of 0 must come through as 0 and
  // not as null.
  const paidOrder = { ...order, prefix: 'T2', check };
  // postSaleInTx is called directly, to hand over the order, so the test opens the transaction
  // itself.
  const sale = withTransaction(db, () =>
    postSaleInTx(engineContext(engine), { request, staffId: shop.owner.staffId, tip: null, paidOrder }),
  );
  expect(sale).toMatchObject({
    cafeOrderId: 'order',
    orderNumber: 7,
    orderMode: 'sur_place',
    orderBusinessDate: '2026-01-14',
    orderRef: 'T2-007',
    orderRegisterId: shop.device.registerId,
    tableLabel: 'Table 4',
    covers: 0,
    serverStaffId: 'sara',
    lines: [{ nameFr: 'tea', baseUnitPrice: '10.00', kitchenNote: 'sans sucre', modifiers: null }],
  });
});
