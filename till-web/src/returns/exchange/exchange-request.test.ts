import { describe, expect, it } from 'vitest';
import type { Product } from '../../api/records/catalogue.ts';
import {
  type ExchangeDraft,
  exchangeLines,
  exchangeTenders,
  hasReason,
  isReturnQuantity,
  newExchange,
  settle,
} from './exchange-request.ts';

it.each([
  ['1', true],
  ['1,5', true],
  ['12,', true],
  ['0', false],
  ['0,000', false],
  ['1,2345', false],
  ['-1', false],
  ['', false],
])('"%s" can come back: %s', (typed, accepted) => {
  expect(isReturnQuantity(typed)).toBe(accepted);
});

const product = { productId: 'savon' } as Product;
const draft = (changes: Partial<ExchangeDraft>): ExchangeDraft => ({ ...newExchange(), ...changes });
const returned = (quantity: string) => new Map([['l1', { quantity, serials: [] }]]);
const article = { key: 'k', product, quantity: '2' };

it('needs goods on both sides, and sends what was typed as the engine reads it', () => {
  expect(exchangeLines(draft({ returned: returned('1') }))).toBeNull();
  expect(exchangeLines(draft({ articles: [article] }))).toBeNull();
  expect(exchangeLines(draft({ returned: returned('0'), articles: [article] }))).toBeNull();
  expect(exchangeLines(draft({ returned: returned(' 1,5 '), articles: [article] }))).toEqual({
    returnLines: [{ originalLineId: 'l1', quantity: '1.5' }],
    newLines: [{ productId: 'savon', quantity: '2' }],
  });
});

it('"Autre" alone is no reason', () => {
  expect(hasReason(draft({ reasonCode: 'other', reason: ' ' }))).toBe(false);
  expect(hasReason(draft({ reasonCode: 'other', reason: 'cadeau en double' }))).toBe(true);
  expect(hasReason(draft({ reasonCode: 'expired' }))).toBe(true);
});

describe('the difference is settled to the centime', () => {
  const cash = { paidBy: 'cash' } as const;
  it.each([
    ['exactly, without a word', '50.00', '', cash, 2, 0n, [{ method: 'cash', amount: '50.00' }]],
    ['with a note', '50.00', '200', cash, 2, 15_000n, [{ method: 'cash', amount: '200.00' }]],
    ['with too little', '50.00', '49,99', cash, 2, null, null],
    ['with centimes that the currency lacks', '500', '500,5', cash, 0, null, null],
    [
      'by card',
      '50.00',
      '',
      { paidBy: 'external_terminal' },
      2,
      0n,
      [{ method: 'external_terminal', amount: '50.00' }],
    ],
    ['when the customer gets money back', '0.00', '', cash, 2, 0n, []],
  ] as const)('%s', (_case, netDue, received, paidBy, scale, change, tenders) => {
    const settlement = settle({ received }, { netDue }, scale);
    expect(settlement.change).toBe(change);
    if (tenders) expect(exchangeTenders(paidBy, settlement, scale)).toEqual(tenders);
  });
});
