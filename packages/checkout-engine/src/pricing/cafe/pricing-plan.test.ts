import { of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openSellingShop } from '@kavru/tests/support/selling-shop';
import { describe, expect, it } from 'vitest';
import { CafePackDisabledError } from '../../cafe/pack-switch.ts';
import {
  assertPricedLineIdentity,
  CafeLineIdDuplicateError,
  KitchenNoteTooLongError,
} from './pricing-plan.ts';

describe('a basket with café lines', () => {
  it('is refused on a till that is no café, unless the café fields are empty', () => {
    const { price } = openSellingShop({ tea: '10.00' });
    expect(() => price([of('tea', '1', { kitchenNote: 'sans sucre' })])).toThrow(CafePackDisabledError);
    expect(() => price([of('tea', '1', { modifiers: [{ optionId: 'mint' }] })])).toThrow(
      'modifiers, formules and kitchen notes need the café pack',
    );
    const { lines } = price([of('tea', '1', { kitchenNote: ' ', modifiers: [], cafeLineId: 'l1' })]);
    expect(lines[0]).not.toHaveProperty('cafeLineId');
  });

  it('keeps on every line what the order has to remember', () => {
    const shop = openSellingShop({ tea: '10.00', cake: '30.00' });
    insertRow(shop.db, 'cafe_setting', { tenant_id: shop.tenantId, enabled: 1 });
    const basket = [of('tea', '1', { kitchenNote: ' sans sucre ' }), of('cake', '1')];
    expect(shop.price(basket).lines).toMatchObject([
      { kitchenNote: 'sans sucre', nameFr: 'tea', baseUnitPrice: '10.00', cafeLineId: null },
      { kitchenNote: null, nameFr: 'cake', baseUnitPrice: '30.00', comboShare: null },
    ]);
    expect(shop.price([of('cake', '1')]).lines[0]).not.toHaveProperty('nameFr');

    const twice = of('tea', '1', { cafeLineId: 'l1' });
    expect(() => shop.price([twice, twice])).toThrow(CafeLineIdDuplicateError);
    expect(shop.price([of('tea', '1', { kitchenNote: '☕'.repeat(140) })]).lines).toHaveLength(1);
    expect(() => shop.price([of('tea', '1', { kitchenNote: '☕'.repeat(141) })])).toThrow(
      KitchenNoteTooLongError,
    );
  });
});

describe('the second look at a priced line', () => {
  const { lines } = openSellingShop({ tea: '10.00' }).price([of('tea', '2')]);
  const meta = {
    baseUnitPrice: '10.00',
    deltas: [],
    comboShare: null,
    inclusive: true,
    overridden: false,
    scale: 2,
  };

  it.each([
    [{}, { deltas: ['1.00', '-0.50'] }, 'unit price 10.00 ≠ base 10.00 + deltas 1.00+-0.50'],
    [{ lineTotal: '19.99' }, {}, 'line total 19.99 ≠ gross 20.00 minus its reductions (20.00)'],
    [{ discountAmount: '0.01' }, {}, 'line total 20.00 ≠ gross 20.00 minus its reductions (19.99)'],
  ])('finds what does not add up: %j %j', (changed, different, message) => {
    const check = () => assertPricedLineIdentity({ ...lines[0]!, ...changed }, { ...meta, ...different });
    expect(check).toThrow(`pricing identity broken: ${message}`);
  });
});
