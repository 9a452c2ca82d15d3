/*
 * Pins how a basket is priced: the order of reductions, the split into line shares, group prices,
 * scale labels, refusals, tax by order mode and the time window of promotions. The tests open a
 * shop with a price list, add promotions or café rows to its database, then call `shop.price` with
 * lines, an optional discount by hand and options such as the price group. Amounts come back as
 * decimal strings, so their number of decimals is checked along with their value. The promotions
 * in force are also asked for directly, apart from the prices they lead to.
 */
import { addProduct, addPromotion, addTax, of } from '@kavru/tests/support/catalogue';
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { insertRow } from '@kavru/tests/support/rows';
import { NOON, openSellingShop } from '@kavru/tests/support/selling-shop';
import { describe, expect, it } from 'vitest';
import type { SaleLineRequest } from '../basket/requests.ts';
import { ProductInactiveError, ProductNotFoundError, ProductNotListedError } from '../catalogue/errors.ts';
import { CustomerGroupPricingError } from '../customers/price-groups.ts';
import { livePromotions } from '../promotions/promotion-record.ts';
import { ProductSoldOutError } from './cafe/pricing-plan.ts';
import { CartonConversionError } from './errors.ts';
import { DiscountTooLargeError } from './price-basket.ts';
import type { PricedLine } from './priced-line.ts';

/**
 * A product in `prices` sells at the price given there; `percentOff` lowers the others, and with
 * null they keep their list price and do not count as group priced.
 */
const group = (prices: Record<string, string>, percentOff: string | null = null) => ({
  groupId: 'g1',
  name: 'Grossistes',
  customerId: 'c1',
  percentOff,
  prices: new Map(Object.entries(prices)),
});

/**
 * Keeps the order of the lines, so results can be compared by position. A field that a line does
 * not carry shows up as undefined, which is not the same as null here.
 */
const column = (lines: PricedLine[], field: keyof PricedLine) => lines.map((line) => line[field]);

describe('a discount on the whole basket', () => {
  // `as const` keeps `kind` the literal 'amount'; as a plain string it would not fit the discount
  // type.
  const amount = (value: string) => ({ kind: 'amount', value, reason: 'Fidélité' }) as const;

  it('is spread over what the lines cost after the basket promotion', () => {
    const shop = openSellingShop({ chair: '50.00', lamp: '30.00' });
    const basket = [of('chair', '1'), of('lamp', '1')];
    // 8.00 over 50.00 and 30.00 is shared 5 to 3.
    expect(column(shop.price(basket, amount('8.00')).lines, 'basketDiscountShare')).toEqual(['5.00', '3.00']);

    addPromotion(shop, {
      promotion_id: 'p1',
      kind: 'basket_threshold',
      basket_kind: 'percent',
      threshold: '50.00',
    });
    // The promotion takes 8.00 off 80.00, which leaves 45.00 and 27.00. The 8.00 by hand is shared
    // over these 72.00: 8 × 45 / 72 = 5.00 and 8 × 27 / 72 = 3.00.
    const priced = shop.price(basket, amount('8.00'));
    expect(priced.promotionBasket).toMatchObject({ promotionId: 'p1', name: 'Promo' });
    expect(priced.promotionBasket?.total.toString()).toBe('8.00');
    expect(priced.basketTotal?.toString()).toBe('8.00');
    expect(column(priced.lines, 'promotionBasketShare')).toEqual(['5.00', '3.00']);
    expect(column(priced.lines, 'basketDiscountShare')).toEqual(['5.00', '3.00']);
    expect(column(priced.lines, 'lineTotal')).toEqual(['40.00', '24.00']);

    // The limit is what remains after the basket promotion, 72.00 and not 80.00. A discount of
    // exactly that much passes and brings the lines to zero; one centime more is refused.
    expect(column(shop.price(basket, amount('72.00')).lines, 'lineTotal')).toEqual(['0.00', '0.00']);
    expect(() => shop.price(basket, amount('72.01'))).toThrow(
      new DiscountTooLargeError(
        "basket discount 72.01 exceeds the basket's gross 72.00 after item discounts",
      ),
    );
  });

  it('leaves a line that is free already with a share of 0.00, and says nothing without a discount', () => {
    const shop = openSellingShop({ chair: '50.00', gift: '30.00' });
    const free = of('gift', '1', { discount: { kind: 'percent', value: '100', reason: 'Cadeau' } });
    const basket = [of('chair', '1'), free];
    // The gift weighs nothing in the split, so the chair bears all 10.00. Its zero share by hand
    // stays '0.00', whereas a zero share of a basket promotion would become null.
    expect(column(shop.price(basket, amount('10')).lines, 'basketDiscountShare')).toEqual(['10.00', '0.00']);
    const plain = shop.price(basket);
    expect(column(plain.lines, 'basketDiscountShare')).toEqual([null, null]);
    expect(column(plain.lines, 'promotionBasketShare')).toEqual([null, null]);
    expect(plain).toMatchObject({ basketTotal: null, promotionBasket: null });
  });

  it('cannot be taken off an empty basket', () => {
    const shop = openSellingShop();
    expect(shop.price([])).toMatchObject({ lines: [], promotionBasket: null });
    // An empty basket sums to zero, so even 0.01 exceeds it. The error thrown is a
    // DiscountTooLargeError, which extends RangeError.
    expect(() => shop.price([], amount('0.01'))).toThrow(RangeError);
  });
});

it('takes promotion, discount and basket shares off a line in that order', () => {
  const shop = openSellingShop({ tea: '12.00', pot: '40.00' });
  addPromotion(shop, { kind: 'amount_off', value: '2.00', target_kind: 'product', target_id: 'tea' });
  addPromotion(shop, { kind: 'basket_threshold', basket_kind: 'amount', threshold: '40.00', value: '4.90' });
  const discounted = of('tea', '1', { discount: { kind: 'percent', value: '10', reason: 'Habitué' } });
  const { lines } = shop.price([discounted, of('pot', '1')], {
    kind: 'percent',
    value: '50',
    reason: 'Geste',
  });
  // Tea: 12.00 − 2.00 = 10.00, less 10 percent = 9.00. With the pot the basket is 49.00, so tea
  // bears 4.90 × 9 / 49 = 0.90 and is left with 8.10. Half of that goes by hand: 4.05. Any other
  // order of steps would give other amounts.
  expect(lines[0]).toMatchObject({
    promotionDiscount: '2.00',
    discountAmount: '1.00',
    promotionBasketShare: '0.90',
    basketDiscountShare: '4.05',
    lineTotal: '4.05',
  });
});

describe('the prices of a customer group', () => {
  it('take no promotion and count towards none', () => {
    const shop = openSellingShop({ oil: '50.00', rice: '40.00' });
    addPromotion(shop, { kind: 'percent_off', value: '5', target_kind: 'product', target_id: 'oil' });
    addPromotion(shop, {
      kind: 'basket_threshold',
      basket_kind: 'amount',
      threshold: '100.00',
      value: '10.00',
    });
    const basket = [of('oil', '2'), of('rice', '1')];
    // The oil costs 80.00 and the rice 40.00, together above the threshold of 100.00. Only the
    // rice counts, as the oil sells at the group's price, so the basket promotion is not reached.
    const inGroup = shop.price(basket, null, { priceGroup: group({ oil: '40.00' }) });
    expect(inGroup).toMatchObject({ groupPriced: true, promotionBasket: null });
    expect(inGroup.lines[0]).toMatchObject({
      unitPrice: '40.00',
      listUnitPrice: '50.00',
      groupPriceKind: 'list',
      promotionId: null,
      lineTotal: '80.00',
    });
    // The rice has no group price, so the key is left out altogether rather than set to null.
    expect(inGroup.lines[1]).not.toHaveProperty('listUnitPrice');

    const more = shop.price([of('oil', '2'), of('rice', '3')], null, {
      priceGroup: group({ oil: '40.00' }),
    });
    // Three rice make 120.00 and reach the threshold alone. They take the whole 10.00, and the
    // zero share of the oil is turned into null.
    expect(column(more.lines, 'promotionBasketShare')).toEqual([null, '10.00']);
    // A discount by hand is for all of them.
    const byHand = shop.price(
      basket,
      { kind: 'amount', value: '12', reason: 'Geste' },
      {
        priceGroup: group({ oil: '40.00' }),
      },
    );
    // 12.00 over 80.00 and 40.00 is shared 2 to 1, the group-priced oil included.
    expect(column(byHand.lines, 'basketDiscountShare')).toEqual(['8.00', '4.00']);
  });

  it('stay away from lines with a price of their own and from café orders', () => {
    const shop = openSellingShop({ oil: '50.00', tea: '10.00' });
    addProduct(shop, 'cheese', { unitPrice: '24.70', unit: 'kg' });
    const priceGroup = group({}, '10.00');
    // An overridden price and a label price each win over the group's 10 percent; only the tea
    // goes down, from 10.00 to 9.00.
    const basket = [
      of('oil', '1', { unitPriceOverride: '49.00', overrideReason: 'Abîmé' }),
      of('cheese', '0.5', { labelPrice: '12.35' }),
      of('tea', '1'),
    ];
    const { lines } = shop.price(basket, null, { priceGroup });
    expect(column(lines, 'lineTotal')).toEqual(['49.00', '12.35', '9.00']);
    expect(column(lines, 'groupPriceKind')).toEqual([undefined, undefined, 'percent']);

    insertRow(shop.db, 'cafe_setting', { tenant_id: shop.tenantId, enabled: 1 });
    expect(() => shop.price([of('tea', '1')], null, { priceGroup, cafeSale: true })).toThrow(
      CustomerGroupPricingError,
    );
    // The café setting alone does not rule out group prices: the same tea on the same till is
    // accepted when it is not sold as a café order.
    expect(shop.price([of('tea', '1')], null, { priceGroup }).groupPriced).toBe(true);
  });
});

describe("a scale's label whose goods cost something else by now", () => {
  // 12.35 / 24.70 = 0.500 and 12.35 / 26.00 = 0.475. At a price of zero there is nothing to divide
  // by, so the requested 0.5 stays. At 99999.00 the result rounds to zero and is raised to 0.001,
  // the least quantity.
  it.each([
    ['24.70', '0.500'],
    ['26.00', '0.475'],
    ['0.00', '0.5'],
    ['99999.00', '0.001'],
  ])('is paid as printed: at %s a kilo, %s are sold', (unitPrice, quantity) => {
    const shop = openSellingShop();
    addProduct(shop, 'cheese', { unitPrice, unit: 'kg' });
    expect(shop.price([of('cheese', '0.5', { labelPrice: '12.35' })]).lines).toMatchObject([
      { quantity: Number(quantity).toFixed(3), unitPrice, labelPrice: '12.35', lineTotal: '12.35' },
    ]);
  });
});

describe('a line that cannot be sold as asked', () => {
  // One shop serves all the cases below, which works because pricing writes nothing: a refused
  // line leaves no trace for the next case.
  const shop = openSellingShop({ tea: '10.00', free: '0.00' });
  addProduct(shop, 'old', { unitPrice: '1.00', active: 0 });
  addProduct(shop, 'elsewhere', { unitPrice: '1.00' });
  insertRow(shop.db, 'outlet_product_override', {
    product_id: 'elsewhere',
    tenant_id: shop.tenantId,
    listed: 0,
  });
  addProduct(shop, 'water', { unitPrice: '2.00', carton_size: 12 });
  addProduct(shop, 'cheese', { unitPrice: '24.70', unit: 'kg' });

  // The constructor type takes error classes whatever their arguments. The label of -1.00 is tried
  // on a free product on purpose: the label is checked before a price of zero ends the calculation
  // early.
  it.each<[SaleLineRequest, abstract new (...args: never[]) => Error, string]>([
    [of('nothing', '1'), ProductNotFoundError, 'product nothing not found'],
    [of('old', '1'), ProductInactiveError, 'product old (SKU-old) is archived and cannot be sold'],
    [
      of('elsewhere', '1'),
      ProductNotListedError,
      'product SKU-elsewhere (elsewhere) is not listed at this outlet and cannot be sold here',
    ],
    [
      of('tea', '12', { cartonBreakdown: { cartons: '1', units: '0' } }),
      CartonConversionError,
      'product tea has no cartonSize set; cannot sell by carton',
    ],
    [
      of('water', '26', { cartonBreakdown: { cartons: '2', units: '3' } }),
      CartonConversionError,
      '2 carton(s) of 12 + 3 unit(s) = 27.000, but quantity given was 26',
    ],
    [
      of('cheese', '0.5', { labelPrice: '12.35', unitPriceOverride: '20.00' }),
      RangeError,
      'a price-embedded label line cannot also carry a price override (product SKU-cheese)',
    ],
    [of('free', '1', { labelPrice: '-1.00' }), RangeError, 'label price must be positive, got -1.00'],
    [
      of('tea', '1', { discount: { kind: 'amount', value: '10.01', reason: 'Geste' } }),
      RangeError,
      'discount 10.01 exceeds line gross 10.00 for product tea',
    ],
    [
      of('tea', '1.0001'),
      RangeError,
      'value 1.0001 has more precision than scale 3 allows; round explicitly first',
    ],
  ])('%j', (line, refusal, message) => {
    // Priced twice because `toThrow` checks either the class or the message in one call.
    expect(() => shop.price([line])).toThrow(refusal);
    expect(() => shop.price([line])).toThrow(message);
  });

  it('sells the same products when the request is right', () => {
    // The counterpart of the refusals: 2 × 12 + 3 = 27 matches the quantity, and the label comes
    // without an override.
    const { lines } = shop.price([
      of('water', '27', { cartonBreakdown: { cartons: '2', units: '3' } }),
      of('cheese', '0.5', { labelPrice: '12.35' }),
    ]);
    expect(column(lines, 'lineTotal')).toEqual(['54.00', '12.35']);
  });

  it('checks only what is new in a revised order', () => {
    const ordered = of('old', '2', { cafeLineId: 'l1' });
    // The product is archived, so a line passes only if it asks for nothing beyond `baseLines`.
    // Going from 2 to 1 adds nothing; going to 3 does, and so does a line without the café line id
    // of the ordered one.
    const revise = (line: SaleLineRequest) =>
      shop.price([line], null, { validateAvailability: 'added-only', baseLines: [ordered] });
    expect(revise({ ...ordered, quantity: '1' }).lines).toHaveLength(1);
    expect(() => revise({ ...ordered, quantity: '3' })).toThrow(ProductInactiveError);
    expect(() => revise(of('old', '1'))).toThrow(ProductInactiveError);
  });

  it('refuses what is sold out on the business date, on a café till', () => {
    const cafe = openSellingShop({ cake: '30.00' });
    insertRow(cafe.db, 'cafe_setting', { tenant_id: cafe.tenantId, enabled: 1 });
    insertRow(cafe.db, 'cafe_product', {
      product_id: 'cake',
      tenant_id: cafe.tenantId,
      sold_out_business_date: '2026-01-15',
    });
    expect(() => cafe.price([of('cake', '1')])).toThrow(new ProductSoldOutError('cake', 'cake'));
    // The mark holds for one business date only. Without the option the date is derived from the
    // pricing instant, which falls on the marked day above.
    expect(cafe.price([of('cake', '1')], null, { businessDate: '2026-01-16' }).lines).toHaveLength(1);
  });
});

it('taxes a café order by its mode without changing what the guest pays', () => {
  const shop = openSellingShop({ coffee: '12.00' });
  addTax(shop, 'onTop', '20', false);
  addProduct(shop, 'service', { unitPrice: '10.00', tax_category_id: 'onTop' });
  // Without a WHERE clause both tax categories get these rates. The one added on top of the price
  // must ignore them, since a lower rate there would change what the guest pays.
  shop.db.run(`UPDATE tax_category SET rate_by_mode_json = '{"sur_place":"20.00","emporter":"10"}'`);

  const mode = (orderMode: 'sur_place' | 'emporter') =>
    shop.price([of('coffee', '1'), of('service', '1')], null, { orderMode });
  // '20.00' equals the usual rate as a number, so the line does not count as taxed by mode.
  expect(mode('sur_place')).toMatchObject({ modeRated: false, lines: [{ taxAmount: '2.00' }, {}] });
  // At 10 percent, 12.00 / 1.10 = 10.91 before tax, leaving 1.09 of tax, and the total stays
  // 12.00. The service keeps its 20 percent on top of 10.00.
  expect(mode('emporter')).toMatchObject({
    modeRated: true,
    lines: [
      { taxRatePercent: '10', lineSubtotal: '10.91', taxAmount: '1.09', lineTotal: '12.00' },
      { taxRatePercent: '20', taxAmount: '2.00', lineTotal: '12.00' },
    ],
  });
});

it('counts in whole francs where the currency has no centimes', () => {
  const shop = openSellingShop({ rice: '1000', soap: '335' });
  insertRow(shop.db, 'locale_setting', {
    tenant_id: shop.tenantId,
    currency: 'XOF',
    time_zone: 'Africa/Dakar',
  });
  const { lines } = shop.price([of('rice', '0.333'), of('soap', '1')], {
    kind: 'amount',
    value: '101',
    reason: 'Geste',
  });
  // The rice costs 333 and the soap 335. Exact shares of 101 would be 50.35 and 50.65; in whole
  // francs they become 50 and 51, which still add up to 101.
  expect(column(lines, 'basketDiscountShare')).toEqual(['50', '51']);
  expect(column(lines, 'lineTotal')).toEqual(['283', '284']);
});

describe('promotions in force', () => {
  // The start belongs to the period and the end does not, so two promotions that meet at noon
  // would not both run. Outlets that cannot be parsed as JSON switch the promotion off instead of
  // opening it to all.
  it.each<[string, Record<string, string>, boolean]>([
    ['from its first minute', { starts_at: '2026-01-15T12:00' }, true],
    ['not a minute earlier', { starts_at: '2026-01-15T12:01' }, false],
    ['until its last minute', { ends_at: '2026-01-15T12:01' }, true],
    ['not at its end', { ends_at: '2026-01-15T12:00' }, false],
    ['not in another outlet', { outlet_ids: '["elsewhere"]' }, false],
    ['nowhere when its outlets are unreadable', { outlet_ids: 'everywhere' }, false],
  ])('%s', (_, values, runs) => {
    // Noon on the wall of a shop in Casablanca.
    const shop = openSellingShop({ tea: '10.00' });
    addPromotion(shop, values);
    expect(livePromotions(shop.db, shop.tenantId, NOON, shop.device.outletId)).toHaveLength(runs ? 1 : 0);
    expect(shop.price([of('tea', '1')]).lines[0]?.lineTotal).toBe(runs ? '9.00' : '10.00');
  });

  it('count in the outlet they name, in either letter case', () => {
    const shop = openSellingShop();
    const { outletId } = shop.device;
    addPromotion(shop, { outlet_ids: JSON.stringify([outletId.toUpperCase()]) });
    expect(livePromotions(shop.db, shop.tenantId, NOON, outletId)).toHaveLength(1);
    // Without an outlet, a promotion that names outlets does not run.
    expect(livePromotions(shop.db, shop.tenantId, NOON, null)).toHaveLength(0);
  });

  it('are found without reading those of all past years', () => {
    const { engine, tenantId } = openSellingShop();
    // Expects a search by index that also bounds the end of the promotion, so that ended ones are
    // skipped unread. Rewriting the end expression in the query or in the index can break their
    // match and fail here, even if the results stay the same.
    expect(queryPlansOf(engine, (db) => livePromotions(db, tenantId, NOON, null))).toContain(
      'SEARCH promotion USING INDEX idx_promotion_end (tenant_id=? AND active=? AND <expr>>?)',
    );
  });
});
