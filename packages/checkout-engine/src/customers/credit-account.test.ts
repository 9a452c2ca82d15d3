/*
 * Drives a customer's credit account through the public engine: the ceiling, repayments and manual
 * corrections. Before each test a new shop is opened with one customer who owes nothing, so a
 * balance seen here comes from that test alone. The helpers fill in a valid request and let a test
 * replace single fields. Results are then read back from the balance, the cash drawer, the audit
 * trail and the outbox, because one repayment can touch all four. Refusals are checked together
 * with the state they must leave untouched.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { PermissionDeniedError } from '../errors.ts';
import { NoOpenShiftError } from '../shifts/errors.ts';
import { getCustomerRow } from './customer-records.ts';
import { AdjustmentReasonRequiredError } from './errors.ts';
import type { RecordRepayment } from './repayments.ts';

let shop: TestShop;
let customerId: string;
beforeEach(() => {
  shop = openTestShop();
  customerId = shop.engine.createCustomer({ ...shop.cashier, displayName: 'Awa' }).customerId;
});

/**
 * Neither `method` nor `cash` is set by default, so a bare call is an untyped repayment of 40. The
 * overrides are spread last and therefore win, even when a test passes null or a wrong value.
 */
const repay = (payment: Partial<RecordRepayment>) =>
  shop.engine.recordRepayment({
    ...shop.cashier,
    scope: shop.device,
    customerId,
    amount: '40',
    ...payment,
  });
const balance = () => shop.engine.getCustomerBalance(shop.tenantId, customerId);
/**
 * Writes the shift row directly, for the register of the test device, because the cash path looks
 * for an open shift there.
 */
const openShift = () => {
  const { tenantId, registerId } = shop.device;
  insertRow(shop.db, 'register_shift', { tenant_id: tenantId, register_id: registerId });
};
const drawer = () => shop.db.all('SELECT kind, amount, note FROM cash_movement');
/**
 * The trail is listed newest first, so a limit of one gives the event of the call just made.
 */
const lastAudit = () => shop.engine.listAuditEvents(shop.tenantId, { limit: 1 })[0];

describe('the credit ceiling', () => {
  it('is set by a manager and told to the cloud', () => {
    const { engine, owner, tenantId } = shop;
    // The blanks are dropped and the text is brought to two decimals, so ' 500 ' is stored, sent
    // and audited as '500.00'.
    engine.setCreditCeiling({ ...owner, customerId, ceiling: ' 500 ' });
    expect(getCustomerRow(engine.db, customerId, tenantId).credit_ceiling).toBe('500.00');
    // Creating the customer has already queued an event, so only the last one belongs to the
    // ceiling.
    expect(engine.listPendingOutbox().at(-1)!.payload).toMatchObject({
      customer: { creditCeiling: '500.00' },
    });
    expect(lastAudit()).toMatchObject({
      action: 'customer.credit_ceiling_set',
      detail: { ceiling: '500.00' },
    });
  });

  it('is refused from a cashier, below zero and with too many decimals', () => {
    const { engine, owner, cashier } = shop;
    expect(() => engine.setCreditCeiling({ ...cashier, customerId, ceiling: '5' })).toThrow(
      PermissionDeniedError,
    );
    // The first is negative, the second has a third decimal in a shop that counts two. It is
    // refused rather than rounded to a ceiling that nobody typed.
    for (const ceiling of ['-1', '1.005']) {
      expect(() => engine.setCreditCeiling({ ...owner, customerId, ceiling })).toThrow(RangeError);
    }
  });
});

describe('a repayment', () => {
  it('in cash goes into the drawer of the open shift', () => {
    openShift();
    // The named method wins over the contradicting `cash: false`: the money still goes into the
    // drawer, and the audit detail below says `cash: true`.
    expect(repay({ method: 'cash', cash: false, note: 'merci' })).toMatchObject({
      kind: 'repayment',
      amount: '40.00',
      paymentMethod: 'cash',
    });
    expect(drawer()).toEqual([{ kind: 'customer_repayment', amount: '40.00', note: 'merci' }]);
    // Nothing was owed before, so 0 − 40 leaves −40.00, which is money held for the customer. The
    // entry itself keeps the positive 40.00, since its kind gives the direction.
    expect(balance()).toBe('-40.00');
    expect(lastAudit()!.detail).toEqual({ customerId, amount: '40.00', cash: true, method: 'cash' });
  });

  it('in cash is refused as a whole without an open shift', () => {
    // The customer's creation is already waiting in the outbox, so the count is compared with this
    // one and not with zero.
    const events = shop.engine.countPendingOutbox();
    expect(() => repay({ cash: true })).toThrow(NoOpenShiftError);
    expect(balance()).toBe('0.00');
    expect(shop.engine.countPendingOutbox()).toBe(events);
  });

  // The second column is the stored reference. A bank transfer may go without one, a cheque number
  // keeps its leading zeros, and a mobile-money reference is trimmed, has its inner blanks reduced
  // to one and gets the provider in front: ' TX  1 ' becomes 'wave:TX 1'.
  it.each<[Partial<RecordRepayment>, string | undefined]>([
    [{}, undefined],
    [{ method: 'other' }, undefined],
    [{ method: 'bank_transfer' }, undefined],
    [{ method: 'bank_transfer', reference: 'VIR 7' }, 'VIR 7'],
    [{ method: 'cheque', reference: ' 0017 ' }, '0017'],
    [{ method: 'mobile_money', provider: 'wave', reference: ' TX  1 ' }, 'wave:TX 1'],
  ])('paid as %o needs no shift and keeps the reference %s', (payment, reference) => {
    expect(repay(payment).reference).toBe(reference);
    // No shift is open in these cases, so success together with an empty drawer shows that the
    // cash path was not taken.
    expect(drawer()).toEqual([]);
  });

  // Leaving the method out is allowed, but an explicit null counts as an unknown method. The 36
  // characters are one more than the 35 that wave takes.
  it.each<[Partial<RecordRepayment>, string]>([
    [{ amount: '0' }, 'repayment amount must be positive, got 0'],
    [{ amount: '6111245590012' }, 'repayment amount is too large: 6111245590012'],
    [{ method: null }, 'unknown repayment method "null"'],
    [{ method: 'gold' }, 'unknown repayment method "gold"'],
    [{ provider: 'wave' }, 'only a mobile-money repayment has a provider, not an untyped one'],
    [{ method: 'cheque', provider: 'wave' }, 'only a mobile-money repayment has a provider, not cheque'],
    [
      { method: 'mobile_money', reference: 'TX' },
      'a mobile-money repayment needs its provider (wave, orange_money, free_money, mtn_momo, moov_money, mixx, sama_money, coris_money)',
    ],
    [
      { method: 'mobile_money', provider: 'wave', reference: 'x'.repeat(36) },
      "a mobile-money repayment's transaction reference is at most 35 characters for wave",
    ],
    [
      { method: 'cash', reference: '17' },
      'a repayment reference (at most 40 characters) goes with a cheque or a bank transfer',
    ],
    [{ method: 'cheque', reference: ' ' }, 'a cheque repayment needs the cheque number'],
  ])('paid as %o is refused: %s', (payment, message) => {
    // An error object is compared by its whole message, whereas a plain string would also pass
    // when it is only a part of it.
    expect(() => repay(payment)).toThrow(new RangeError(message));
    expect(balance()).toBe('0.00');
  });
});

describe('a correction of the balance', () => {
  const correct = (change: { direction?: string; amount?: string; reason?: string }) =>
    shop.engine.adjustCustomerBalance({
      ...shop.owner,
      customerId,
      direction: 'increase',
      amount: '12.50',
      reason: ' oubli ',
      ...change,
    });

  it('is written down with its reason', () => {
    // The reason is trimmed and becomes the note of the ledger entry.
    expect(correct({})).toMatchObject({ kind: 'adjustment_increase', note: 'oubli' });
    correct({ direction: 'decrease', amount: '2' });
    // 12.50 added and 2.00 taken off leave 10.50.
    expect(balance()).toBe('10.50');
    // Both entries may carry the same time. The ledger then falls back on the order of insertion,
    // so a limit of one still gives the decrease.
    expect(shop.engine.listCustomerLedger(shop.tenantId, customerId, 1)).toMatchObject([
      { kind: 'adjustment_decrease', amount: '2.00' },
    ]);
  });

  it('needs a reason, a direction and an amount', () => {
    expect(() => correct({ reason: ' ' })).toThrow(AdjustmentReasonRequiredError);
    expect(() => correct({ direction: 'up' })).toThrow('direction must be increase or decrease');
    // The direction alone says which way the balance moves, so a negative amount is no second way
    // to write a decrease.
    expect(() => correct({ amount: '-1' })).toThrow('adjustment amount must be positive, got -1');
  });
});
