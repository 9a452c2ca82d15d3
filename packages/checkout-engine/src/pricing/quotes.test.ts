import { of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { NOON, openSellingShop, type SellingShop } from '@kavru/tests/support/selling-shop';
import { describe, expect, it } from 'vitest';
import { ProductInactiveError } from '../catalogue/errors.ts';
import { CustomerInactiveError } from '../customers/errors.ts';
import { PermissionDeniedError } from '../errors.ts';
import { DiscountTooLargeError } from './price-basket.ts';
import { cafeOrderOutletId } from './quotes.ts';

describe('a quote', () => {
  it('says what the sale would cost and writes nothing', () => {
    const shop = openSellingShop({ tea: '5.00' });
    const quote = shop.engine.quote(shop.tenantId, [of('tea', '2')], null, {
      deviceId: shop.device.deviceId,
    });
    expect(quote).toMatchObject({
      subtotal: '8.33',
      taxTotal: '1.67',
      total: '10.00',
      basketDiscountTotal: null,
      promotionBasket: null,
    });
    expect(quote).not.toHaveProperty('priceGroup');
    expect(shop.engine.countPendingOutbox()).toBe(0);
  });

  it.each([
    ['percent', '100', '0.00'],
    ['percent', '100.01', new RangeError('invalid discount value 100.01')],
    ['amount', '-1', new RangeError('invalid discount value -1')],
    [
      'amount',
      '100.01',
      new DiscountTooLargeError(
        "basket discount 100.01 exceeds the basket's gross 5.00 after item discounts",
      ),
    ],
    ['amount', '0.50', '4.50'],
  ] as const)('takes a discount of %s %s', (kind, value, expected) => {
    const shop = openSellingShop({ tea: '5.00' });
    const total = () => shop.engine.quote(shop.tenantId, [of('tea', '1')], { kind, value }).total;
    if (typeof expected === 'string') expect(total()).toBe(expected);
    else expect(total).toThrow(expected);
  });

  it('refuses what the sale would refuse', () => {
    const shop = openSellingShop({ tea: '5.00' });
    shop.db.run('UPDATE product SET active = 0');
    expect(() => shop.engine.quote(shop.tenantId, [of('tea', '1')], null)).toThrow(ProductInactiveError);
  });

  it('gives group prices only to somebody who may', () => {
    const shop = openSellingShop({ tea: '5.00' });
    const { tenantId } = shop;
    insertRow(shop.db, 'customer_group', {
      group_id: 'g1',
      tenant_id: tenantId,
      name: 'Grossistes',
      percent_off: '10.00',
    });
    const addCustomer = (customerId: string, groupId: string | null, active = 1) =>
      insertRow(shop.db, 'customer', {
        customer_id: customerId,
        tenant_id: tenantId,
        display_name: customerId,
        group_id: groupId,
        active,
      });
    addCustomer('trader', 'g1');
    addCustomer('neighbour', null);
    addCustomer('gone', 'g1', 0);
    const quoteFor = (priceCustomerId: string, staffId?: string) =>
      shop.engine.quote(tenantId, [of('tea', '1')], null, { priceCustomerId, staffId });

    expect(quoteFor('trader', shop.cashier.staffId)).toMatchObject({
      total: '4.50',
      priceGroup: { groupId: 'g1', name: 'Grossistes' },
    });
    expect(() => quoteFor('trader')).toThrow(PermissionDeniedError);
    expect(() => quoteFor('trader', 'nobody')).toThrow(
      "role 'unknown' is not permitted to apply a customer group's prices (requires permission customer.group_pricing)",
    );
    expect(quoteFor('neighbour')).not.toHaveProperty('priceGroup');
    expect(() => quoteFor('gone')).toThrow(CustomerInactiveError);
  });
});

describe('an open café order', () => {
  const snapshotOf = (comboId: string, slotId: string, upcharge: string) => ({
    comboId,
    instanceId: 'i1',
    nameFr: 'Petit déjeuner',
    nameAr: null,
    slotId,
    slotNameFr: slotId,
    comboPrice: '50.00',
    upcharge,
    quantity: '1',
  });

  /** One line of an order: at 20 % in the price, without options, formule or promotion unless told otherwise. */
  const line = (productId: string, unitPrice: string, priced: object = {}, more: object = {}) => ({
    input: { productId, quantity: '1', cafeLineId: `line-${productId}` },
    nameFr: productId,
    nameAr: null,
    modifiers: [],
    combo: null,
    priced: {
      baseUnitPrice: unitPrice,
      effectiveUnitPrice: unitPrice,
      taxRate: '20',
      taxInclusive: true,
      promotion: null,
      comboShare: null,
      ...priced,
    },
    ...more,
  });

  function sendOrder(
    shop: SellingShop,
    total: string,
    lines: object[],
    order = {},
    promotion: object | null = null,
  ) {
    insertRow(shop.db, 'cafe_order', {
      order_id: 'o1',
      tenant_id: shop.tenantId,
      device_id: shop.device.deviceId,
      mode: 'sur_place',
      payment: 'pickup',
      status: 'open',
      current_revision: 1,
      ...order,
    });
    insertRow(shop.db, 'cafe_order_revision', {
      order_id: 'o1',
      revision: 1,
      tenant_id: shop.tenantId,
      kind: 'sent',
      operation: 'send',
      lines_json: JSON.stringify({ lines, pricedBasket: { promotion } }),
      total,
    });
  }

  const quoteOrder = (shop: SellingShop, opts = {}) =>
    shop.engine.quoteCafeOrder(shop.tenantId, 'o1', { at: NOON, ...opts });

  it('costs what the guest was told, whatever the catalogue says now', () => {
    const shop = openSellingShop({ coffee: '13.00', cake: '99.00' });
    shop.db.run('UPDATE product SET active = 0');
    const promoted = line('cake', '20.00', {
      promotion: { promotionId: 'gone', discount: '2.00', name: 'Goûter' },
    });
    sendOrder(
      shop,
      '30.00',
      [line('coffee', '12.00'), promoted],
      {},
      { promotionId: 'b1', discount: '3.00' },
    );

    const quote = quoteOrder(shop, { basketDiscount: { kind: 'amount', value: '2.70' } });
    expect(quote).toMatchObject({
      orderId: 'o1',
      revision: 1,
      revisionTotal: '30.00',
      total: '24.30',
      basketDiscountTotal: '2.70',
      promotionBasket: { promotionId: 'b1', name: 'b1', total: '3.00' },
    });
    expect(quote.lines[1]).toMatchObject({
      promotionName: 'Goûter',
      promotionDiscount: '2.00',
      promotionBasketShare: '1.80',
      cafeLineId: 'line-cake',
      baseUnitPrice: '20.00',
      modifiers: null,
      comboShare: null,
    });
  });

  it('keeps its options and formules, and what is on the house', () => {
    const shop = openSellingShop({ omelette: '1', juice: '1', coffee: '1', tea: '1' });
    const shot = {
      groupId: 'g',
      groupNameFr: 'Extra',
      groupNameAr: null,
      optionId: 'shot',
      nameFr: 'Shot',
      nameAr: null,
      priceDelta: '3.00',
      quantity: 2,
    };
    const lines = [
      line('omelette', '40.00', { comboShare: '10.15' }, { combo: snapshotOf('c1', 'plat', '0.00') }),
      line('juice', '15.00', { comboShare: '3.81' }, { combo: snapshotOf('c1', 'jus', '0.00') }),
      line(
        'coffee',
        '12.00',
        { comboShare: '1.04', effectiveUnitPrice: '18.00' },
        { combo: snapshotOf('c1', 'boisson', '2.00'), modifiers: [shot] },
      ),
      line('tea', '10.00', {}, { comp: { reason: 'Attente' } }),
    ];
    sendOrder(shop, '58.00', lines);
    const quote = quoteOrder(shop);
    // The formule, the dearer drink and two shots.
    expect(quote.total).toBe('58.00');
    expect(quote.lines.map((priced) => priced.comboShare)).toEqual(['10.15', '3.81', '1.04', null]);
    expect(quote.lines[2]).toMatchObject({ unitPrice: '18.00', baseUnitPrice: '12.00', modifiers: [shot] });
    expect(quote.lines[3]).toMatchObject({ discountReason: 'Offert : Attente', lineTotal: '0.00' });
  });

  it.each<[string, object, string, string]>([
    ['the tax changed', { taxRate: '10' }, '12.00', 'the tax of line 1 changed since the order was sent'],
    ['the tax moved out of the price', { taxInclusive: false }, '12.00', 'the tax of line 1 changed'],
    ['a unit price does not add up', { effectiveUnitPrice: '11.00' }, '12.00', '(unit_price)'],
    ['the total does not add up', {}, '12.01', '(total)'],
  ])('is not charged when %s', (_, priced, total, message) => {
    const shop = openSellingShop({ coffee: '12.00' });
    sendOrder(shop, total, [line('coffee', '12.00', priced)]);
    expect(() => quoteOrder(shop)).toThrow(message);
  });

  it('is not charged when the share of a formule does not add up', () => {
    const shop = openSellingShop({ omelette: '1', juice: '1' });
    const inFormule = (slot: string) => ({ combo: snapshotOf('c1', slot, '0.00') });
    sendOrder(shop, '50.00', [
      line('omelette', '40.00', { comboShare: '4.00' }, inFormule('plat')),
      line('juice', '15.00', { comboShare: '1.00' }, inFormule('jus')),
    ]);
    expect(() => quoteOrder(shop)).toThrow('(combo_share)');
  });

  it.each([
    ['is paid', { status: 'paid' }, 'café order o1 is paid, not open'],
    ['belongs to another shop', { tenant_id: 'other' }, 'café order o1 not found'],
  ])('is not quoted when it %s', (_, order, message) => {
    const shop = openSellingShop({ coffee: '12.00' });
    sendOrder(shop, '12.00', [line('coffee', '12.00')], order);
    expect(() => quoteOrder(shop)).toThrow(message);
  });

  it('is priced in the outlet of the till that took it, or in this one', () => {
    const shop = openSellingShop();
    const branch = shop.addDevice({ outletId: 'branch', enrolledAt: '2026-01-01T00:00:00.000Z' });
    const outletOf = (deviceId: string) =>
      cafeOrderOutletId(shop.engine.db, { tenantId: shop.tenantId, deviceId });
    expect(outletOf(branch.deviceId)).toBe('branch');
    expect(outletOf('a till next door')).toBe(shop.device.outletId);
  });
});
