import { describe, expect, it } from 'vitest';
import type { CustomerLoyalty } from '../api/records/promotions.ts';
import {
  newEntry,
  type PaymentEntry,
  paymentState,
  quickCashAmounts,
  tendersOf,
  tipOf,
  withCustomer,
} from './payment-state.ts';
import { NO_DETAILS, type PaymentPart } from './tenders/tenders.ts';

interface Till {
  total?: bigint;
  scale?: number;
  /** The most that the customer's points pay. */
  maxAmount?: string;
}

const settings = { enabled: true, pointsPerMad: '10', minPoints: 100, maxPerSale: null, approvalAbove: null };

function pay(entry: Partial<PaymentEntry>, { total = 4300n, scale = 2, maxAmount }: Till = {}) {
  const answer = maxAmount === undefined ? null : ({ maxAmount } as CustomerLoyalty);
  const terms = { total, scale, tipsTaken: true, points: { settings, answer } };
  const typed = { ...newEntry(null), ...entry };
  const state = paymentState(typed, terms);
  return {
    ...state,
    tenders: state.complete ? tendersOf(typed, state, terms) : null,
    sentTip: tipOf(state, scale),
  };
}

const part = (
  method: PaymentPart['method'],
  amount: string,
  more: Partial<PaymentPart> = {},
): PaymentPart => ({
  ...NO_DETAILS,
  key: method + amount,
  method,
  amount,
  ...more,
});
const cheque = (reference: string) => ({ reference, bank: ' ', dueDate: '' });
const cash = (amount: string) => ({ method: 'cash', amount });
const card = (amount: string) => ({ method: 'external_terminal', amount, reference: null });

describe('cash', () => {
  it.each<[string, string, Till, bigint | null]>([
    ['nothing typed is the exact amount', '', {}, 0n],
    ['a note', '50', {}, 700n],
    ['a comma on its way to decimals', '50,', {}, 700n],
    ['too little', '42,99', {}, null],
    ['a digit too many', '50,000', {}, null],
    ['F CFA', '5000', { total: 4850n, scale: 0 }, 150n],
    ['F CFA has no decimals', '5000,5', { total: 4850n, scale: 0 }, null],
  ])('%s', (_case, received, till, change) => {
    const paid = pay({ received }, till);
    expect([paid.change, paid.complete]).toEqual([change, change !== null]);
  });

  it('offers the notes that people pay with', () => {
    expect(quickCashAmounts(4550n)).toEqual([4550n, 5000n, 10_000n, 20_000n]);
    expect(quickCashAmounts(1234n)).toEqual([1234n, 2000n, 5000n, 10_000n, 20_000n]);
    expect(quickCashAmounts(20_000n)).toEqual([20_000n]);
    expect(quickCashAmounts(0n)).toEqual([]);
  });
});

describe('a tip', () => {
  it('in cash is handed over with the cash', () => {
    expect(pay({ received: '50' }).tip.keepChange).toBe(700n);
    expect(pay({ received: '50', tip: '7,00' })).toMatchObject({
      change: 0n,
      cashDue: 5000n,
      tenders: [cash('50.00')],
      sentTip: { amount: '7.00', method: 'cash' },
    });
    expect(pay({ received: '' }).tip.keepChange).toBeNull();
  });

  it('by card goes through the terminal, in a split payment with its first card', () => {
    expect(pay({ method: 'external_terminal', tip: '5' }).tenders).toEqual([card('48.00')]);
    const parts = [part('cheque', '10', { cheque: cheque('77') }), part('external_terminal', '20')];
    const again = [...parts, part('external_terminal', '5')];
    expect(pay({ parts: again, tip: '5', tipPaidBy: 'external_terminal' }).tenders).toEqual([
      { method: 'cheque', amount: '10.00', reference: '77' },
      card('25.00'),
      card('5.00'),
      cash('8.00'),
    ]);
    // Without a card part it is cash again.
    expect(pay({ parts: parts.slice(0, 1), tip: '5', tipPaidBy: 'external_terminal' })).toMatchObject({
      cashDue: 3800n,
      sentTip: { amount: '5.00', method: 'cash' },
    });
  });

  it.each<[string, Partial<PaymentEntry>, Till, boolean]>([
    ['no amount', { tip: '5,005' }, {}, false],
    ['up to 20,00 on a small ticket', { tip: '20', tipConfirmed: true }, { total: 800n }, true],
    ['too large', { tip: '20,01', tipConfirmed: true }, { total: 800n }, false],
    ['above half of the ticket', { tip: '22' }, {}, false],
    ['above half, confirmed', { tip: '22', tipConfirmed: true }, {}, true],
    ['left over from cash, on credit', { tip: 'abc', method: 'credit', creditCustomerId: 'c' }, {}, true],
  ])('%s', (_case, entry, till, complete) => {
    expect(pay(entry, till).complete).toBe(complete);
  });
});

describe('several payments', () => {
  it('leave the rest for cash, and send none when nothing is left', () => {
    const parts = [part('external_terminal', '20'), part('credit', '3')];
    expect(pay({ parts, received: '50', creditCustomerId: 'c' })).toMatchObject({
      left: 2000n,
      change: 3000n,
      tenders: [card('20.00'), { method: 'credit', amount: '3.00', reference: null }, cash('50.00')],
    });
    // What was counted before does not matter once no cash is due.
    expect(pay({ parts: [part('external_terminal', '43')], received: '1' }).tenders).toEqual([card('43.00')]);
    expect(pay({ parts: [part('external_terminal', '43')], tip: '2' }).tenders).toEqual([
      card('43.00'),
      cash('2.00'),
    ]);
  });

  it.each<[string, PaymentPart[], Till]>([
    ['none yet', [], {}],
    ['more than the total', [part('external_terminal', '43,01')], {}],
    ['one without an amount', [part('external_terminal', ''), part('bank_transfer', '43')], {}],
    ['a cheque without number', [part('cheque', '43', { cheque: cheque(' ') })], {}],
    ['mobile money without operator', [part('mobile_money', '43')], {}],
    ['credit without a customer', [part('credit', '43')], {}],
    ['points that the engine was not asked about', [part('loyalty', '12')], {}],
    ['more points than there are', [part('loyalty', '12,01')], { maxAmount: '12.00' }],
    ['fewer points than the shop takes', [part('loyalty', '9,90')], { maxAmount: '12.00' }],
  ])('cannot be sent: %s', (_case, parts, till) => {
    expect(pay({ parts }, till).complete).toBe(false);
  });

  it('counts the points of a part', () => {
    const paid = pay({ parts: [part('loyalty', '11,99')] }, { maxAmount: '12.00' });
    expect(paid.points).toEqual({ points: 120n, issue: null });
    expect(paid.tenders).toEqual([{ method: 'loyalty', amount: '11.99' }, cash('31.01')]);
    const francs = pay({ parts: [part('loyalty', '500')] }, { total: 4850n, scale: 0, maxAmount: '500' });
    expect(francs.points?.points).toBe(5000n);
  });
});

it('keeps the payment as it was typed when somebody else collects the points, without the points of the one before', () => {
  const [points, card] = [part('loyalty', '10'), part('external_terminal', '20')];
  const entry = { ...newEntry('alaoui'), parts: [points, card] };
  expect(withCustomer(entry, 'alaoui', 'tazi')).toEqual({ ...newEntry('tazi'), parts: [card] });
  const other = { ...newEntry('chosen'), parts: [points] };
  expect(withCustomer(other, 'alaoui', null)).toEqual(newEntry('chosen'));
});
