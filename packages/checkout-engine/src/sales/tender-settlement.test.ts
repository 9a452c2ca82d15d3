/*
 * Checks the arithmetic of tenders and tips on plain values, without a shop or a database. Tips
 * pass through parseTip before settleTenders sees them, as text amounts would in a request.
 * Results are flattened to one line of text, so that each table row can set its tenders beside the
 * whole outcome.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { describe, expect, it } from 'vitest';
import { assertTipCap, parseTip, settleTenders, TipInvalidError } from './tender-settlement.ts';

const dh = (amount: string) => Fixed.fromString(amount, 2);

describe('the tenders of a sale', () => {
  interface Paid {
    total: string;
    cash?: string;
    card?: string;
    credit?: string;
    cashTip?: string;
    cardTip?: string;
  }
  const settle = ({ total, cash = '0', card = '0', credit = '0', cashTip, cardTip }: Paid) => {
    // A cash tip wins if both are given. With neither, this method goes unused, because the next
    // line hands parseTip null.
    const method = cashTip ? 'cash' : 'external_terminal';
    const tip = parseTip((cashTip ?? cardTip) ? { amount: cashTip ?? cardTip, method } : null, 2);
    const paid = { total: dh(total), cash: dh(cash), card: dh(card), credit: dh(credit), tip };
    const result = settleTenders(paid);
    // "exceed" and "short" come back as plain strings and are compared as they are.
    if (typeof result === 'string') return result;
    return `change ${result.changeGiven}, cash ${result.cashGoods}, other ${result.nonCashGoods}`;
  };

  // For 87.50 paid with 100 cash and a 5 cash tip, the cash due is 92.50 and the change 7.50. With
  // 105 cash for 100 and a tip of 10, change stops at zero and only 95 is left for the goods,
  // hence "short".
  it.each<[Paid, string]>([
    [{ total: '87.50', cash: '100' }, 'change 12.50, cash 87.50, other 0.00'],
    [{ total: '87.50', cash: '100', cashTip: '5' }, 'change 7.50, cash 87.50, other 0.00'],
    [{ total: '100', cash: '105', cashTip: '10' }, 'short'],
    [{ total: '87.50', cash: '80', credit: '7.50' }, 'change 0.00, cash 80.00, other 7.50'],
    [{ total: '87.50', card: '90' }, 'exceed'],
    [{ total: '87.50', card: '90', cardTip: '2.50' }, 'change 0.00, cash 0.00, other 87.50'],
    [{ total: '100', card: '120', cardTip: '10' }, 'exceed'],
    [{ total: '100', card: '60', cash: '50' }, 'change 10.00, cash 40.00, other 60.00'],
    [{ total: '0' }, 'change 0.00, cash 0.00, other 0.00'],
    [{ total: '0.01' }, 'short'],
  ])('%j: %s', (paid, outcome) => {
    expect(settle(paid)).toBe(outcome);
  });

  it('never let a card tip be more than what the terminal took', () => {
    // Card and cash together cover the goods, yet 5 by card cannot contain a tip of 10, so it
    // throws before any settling.
    expect(() => settle({ total: '100', card: '5', cash: '95', cardTip: '10' })).toThrow(
      'invalid tip (tenders): a card tip of 10.00 needs card payments of at least that amount',
    );
  });
});

describe('a tip', () => {
  // Each row passes the checks before the one it is meant to fail: shape, method, form of the
  // amount, then zero.
  it.each<[unknown, string]>([
    ['5', 'invalid tip (amount): the tip must be { amount, method }'],
    [
      { amount: '5', method: 'credit' },
      'invalid tip (method): a tip is paid in cash or by card, never on the carnet (got "credit")',
    ],
    [
      { amount: 5, method: 'cash' },
      'invalid tip (amount): amount must be a positive decimal with at most 2 decimals, got 5',
    ],
    [
      { amount: '-5', method: 'cash' },
      'invalid tip (amount): amount must be a positive decimal with at most 2 decimals, got "-5"',
    ],
    [{ amount: '0.00', method: 'cash' }, 'invalid tip (amount): a tip must be more than 0'],
  ])('sent as %j is refused', (tip, message) => {
    expect(() => parseTip(tip, 2)).toThrow(message);
  });

  it('has no fraction where the currency has none', () => {
    // TipInvalidError is no RangeError, so this expects the refusal to come from parsing at scale
    // 0.
    expect(() => parseTip({ amount: '5.50', method: 'cash' }, 0)).toThrow(RangeError);
  });

  it.each([
    ['20.00', '8.00', '20.01'],
    ['150.00', '150.00', '150.01'],
    ['2000', '8', '2001'],
  ])('of %s is accepted on a sale of %s, one of %s is not', (most, total, tooMuch) => {
    // The floor is a number of units: 2000 units are 20.00 at scale 2 but 2000 at scale 0. On a
    // sale of 150.00 the total is the higher limit.
    const amount = (text: string) => Fixed.fromString(text, total.includes('.') ? 2 : 0);
    // The highest accepted tip must not throw, which fails the test by itself.
    assertTipCap(amount(most), amount(total));
    expect(() => assertTipCap(amount(tooMuch), amount(total))).toThrow(TipInvalidError);
  });
});
