import { of } from '@kavru/tests/support/catalogue';
import { openTestShop } from '@kavru/tests/support/shop';
import { describe, expect, it } from 'vitest';
import type { Discount, SaleLineRequest, SaleRequest, TenderRequest } from '../basket/requests.ts';
import { engineContext } from '../contexts.ts';
import { CustomerGroupPricingError } from '../customers/price-groups.ts';
import {
  BasketDiscountReasonRequiredError,
  DiscountReasonRequiredError,
  OverrideReasonRequiredError,
} from './errors.ts';
import {
  assertOneTicketCustomer,
  assertPricingAuthority,
  assertSaleAmounts,
  assertTenderDetails,
} from './sale-request.ts';

describe('a price changed by hand', () => {
  const { engine, owner, cashier } = openTestShop();
  const check = (who: typeof owner, lines: SaleLineRequest[], basket?: Discount) => () =>
    assertPricingAuthority(engineContext(engine), lines, basket, who.staffId);
  const override = (overrideReason: string) => of('tea', '1', { unitPriceOverride: '5', overrideReason });
  const percent = (value: string, reason = 'abîmé') => ({ kind: 'percent', value, reason }) as const;
  const discounted = (discount: Discount) => [of('tea', '1', { discount })];

  it('needs the right first, then a reason; prices come before discounts', () => {
    const basket = [of('tea', '1', { discount: percent('10', '') }), override('')];
    expect(check(cashier, basket)).toThrow(
      "role 'cashier' is not permitted to override a line price (requires permission sale.price_override)",
    );
    expect(check(owner, basket)).toThrow(OverrideReasonRequiredError);
    expect(check(owner, [override('  ')])).toThrow(
      'line for product tea overrides the price but gives no reason',
    );
    expect(check(owner, discounted(percent('10', ' ')))).toThrow(DiscountReasonRequiredError);
    expect(check(owner, [], percent('10', ''))).toThrow(BasketDiscountReasonRequiredError);
    expect(check(cashier, [], percent('10'))).toThrow('is not permitted to apply a basket discount');
    check(owner, [override('affiche'), ...discounted(percent('100'))], percent('0'))();
  });

  it.each([
    [percent('100.0001'), 'a percent discount cannot exceed 100, got 100.0001'],
    [percent('-1'), 'discount value must be positive (it is subtracted, not added), got -1'],
    [percent('ten'), 'not an exact decimal literal: ten'],
  ])('by %j is refused', (discount, message) => {
    expect(check(owner, discounted(discount))).toThrow(message);
  });
});

it.each<[Partial<SaleRequest>, boolean]>([
  [{ priceCustomerId: 'AWA', loyaltyCustomerId: 'awa', customerId: 'awa' }, true],
  [{ priceCustomerId: 'awa', loyaltyCustomerId: 'ben' }, false],
  [{ priceCustomerId: 'awa', customerId: 'ben' }, false],
  [{ priceCustomerId: 'awa', customerId: 'ben', tenders: [] }, true],
  [{ loyaltyCustomerId: 'awa', customerId: 'ben' }, true],
])('the customers %j are one person: %s', (customers, allowed) => {
  const check = () => assertOneTicketCustomer({ tenders: [{ method: 'credit', amount: '1' }], ...customers });
  if (allowed) check();
  else expect(check).toThrow(CustomerGroupPricingError);
});

it.each<[Partial<SaleRequest>, string]>([
  [{ lines: [] }, 'a sale needs at least one line'],
  [{ lines: [of('tea', '0')] }, 'a line quantity must be greater than zero, got 0'],
  [{ lines: [of('tea', '1.0001')] }, 'value 1.0001 has more precision than scale 3 allows'],
  [{ lines: [of('tea', '1', { unitPriceOverride: '-1' })] }, 'a price override cannot be negative, got -1'],
  [
    { lines: [of('tea', '1', { labelPrice: '1.005' })] },
    'label price: amount 1.005 is not a MAD amount at scale 2',
  ],
  [
    { basketDiscount: { kind: 'amount', value: '1.005' } },
    'basket discount: amount 1.005 is not a MAD amount at scale 2',
  ],
  [{ tenders: [{ method: 'cash', amount: '-1' }] }, 'a tender amount cannot be negative, got -1 (cash)'],
  [{ tenders: [{ method: 'cash', amount: '1e3' }] }, 'not an exact decimal literal: 1e3'],
  [{ tenders: [{ method: 'gold' as 'cash', amount: '1' }] }, 'unknown tender method "gold"'],
])('the request %j is refused', (different, message) => {
  const request = { lines: [of('tea', '1')], tenders: [], ...different };
  expect(() => assertSaleAmounts(request, { currency: 'MAD', scale: 2 })).toThrow(message);
});

it('names the currency when an amount has too many decimals for it', () => {
  const line = of('tea', '1', { unitPriceOverride: '1500.5' });
  const check = () => assertSaleAmounts({ lines: [line], tenders: [] }, { currency: 'XOF', scale: 0 });
  expect(check).toThrow('price override: amount 1500.5 is not a XOF amount at scale 0');
});

describe('a payment that is looked up later', () => {
  const detail = (tender: Partial<TenderRequest>) => () =>
    assertTenderDetails({ method: 'cheque', amount: '1', ...tender });

  it.each<Partial<TenderRequest>>([
    { reference: '0012', bank: 'BMCE', dueDate: '2028-02-29' },
    { method: 'bank_transfer' },
    { method: 'external_terminal', reference: 'x'.repeat(200) },
    { method: 'mobile_money', provider: 'wave', reference: ' TX  1 ' },
  ])('says enough with %j', (tender) => {
    detail(tender)();
  });

  it.each<[Partial<TenderRequest>, string]>([
    [{ reference: ' ' }, 'a cheque tender needs the cheque number as its reference'],
    [
      { method: 'bank_transfer', reference: 'x'.repeat(41) },
      'a tender reference is at most 40 characters (bank_transfer)',
    ],
    [{ method: 'cash', bank: 'BMCE' }, 'only a cheque tender has a bank or a due date, not cash'],
    [{ reference: '1', bank: '' }, "a cheque's bank is 1 to 60 characters"],
    [
      { reference: '1', dueDate: '2026-02-29' },
      'cheque dueDate must be a calendar date YYYY-MM-DD, got 2026-02-29',
    ],
    [
      { method: 'mobile_money', reference: 'TX' },
      'a mobile-money tender needs its provider (wave, orange_money, free_money, mtn_momo, moov_money, mixx, sama_money, coris_money)',
    ],
    [
      { method: 'mobile_money', provider: 'wave' },
      'a mobile-money tender needs the transaction reference (1 to 40 characters)',
    ],
    [{ method: 'cash', provider: 'wave' }, 'only a mobile-money tender has a provider, not cash'],
  ])('with %j is refused', (tender, message) => {
    expect(detail(tender)).toThrow(message);
  });
});
