/*
 * Checks which changes to a request keep its approval hash and which give another one. The return
 * and exchange suites each hold a base request and a `hash` helper that lays a partial change over
 * it, so a case compares the changed request with the untouched one. The last suite feeds
 * `managerApprovalHash` untyped subjects, since that function checks their form itself and throws
 * when it fails.
 */
import { describe, expect, it } from 'vitest';
import {
  type ExchangeToApprove,
  managerApprovalHash,
  type ReturnToApprove,
  returnApprovalHash,
} from './fingerprints.ts';

const common = {
  scope: { tenantId: 'shop' },
  deviceId: 'till',
  originalSaleId: 'sale',
  returnId: 'return',
  reason: 'Trop petit',
};

describe('an approved return', () => {
  const request: ReturnToApprove = {
    ...common,
    lines: [{ originalLineId: 'line', quantity: '1', serials: ['AB-1', 'AB-2'] }],
    refundMobileMoney: { provider: 'wave', reference: 'TX 12' },
  };
  const hash = (change: Partial<ReturnToApprove> = {}) =>
    returnApprovalHash({ kind: 'return', request: { ...request, ...change } });

  // Each row passes through one normalising step: quantities become canonical text, serials are
  // normalised and put in order, and the reference has its blanks collapsed to "TX 12". An empty
  // id list adds no member at all, so it hashes like a missing one, and `approvalId` is never
  // copied into the hashed object.
  it.each<[string, Partial<ReturnToApprove>]>([
    ['the quantity in full', { lines: [{ ...request.lines[0]!, quantity: '1.000' }] }],
    ['serials typed otherwise', { lines: [{ ...request.lines[0]!, serials: ['ab - 2', ' ab-1'] }] }],
    ['a reference with more blanks', { refundMobileMoney: { provider: 'wave', reference: ' TX   12 ' } }],
    ['an empty list', { notPreparedLineIds: [] }],
    ['its approval', { approvalId: 'approval' }],
  ])('is the same with %s', (_case, change) => {
    expect(hash(change)).toBe(hash());
  });

  // The return's reason is hashed exactly as typed, so one trailing blank is enough to need a new
  // approval. A null refund leaves its member out of the hash.
  it.each<[string, Partial<ReturnToApprove>]>([
    ['another quantity', { lines: [{ ...request.lines[0]!, quantity: '2' }] }],
    ['another reason', { reason: 'Trop petit ' }],
    ['a refund in cash', { refundMobileMoney: null }],
    ['a line that was never made', { notPreparedLineIds: ['line'] }],
    ['another till', { deviceId: 'other' }],
  ])('is another one with %s', (_case, change) => {
    expect(hash(change)).not.toBe(hash());
  });
});

describe('an approved exchange', () => {
  const request: ExchangeToApprove = {
    ...common,
    exchangeId: 'exchange',
    saleCheckoutId: 'checkout',
    returnLines: [{ originalLineId: 'line', quantity: '1' }],
    newLines: [{ productId: 'shoes', quantity: '1' }],
    tenders: [{ method: 'cash', amount: '1500' }],
  };
  const hash = (change: Partial<ExchangeToApprove> = {}) =>
    returnApprovalHash({ kind: 'exchange', request: { ...request, ...change } });

  it('is bound to what the customer pays, however the amount is written', () => {
    // "1500.00" and "1500" give the same amount text, and a missing reference is hashed as null.
    expect(hash({ tenders: [{ method: 'cash', amount: '1500.00', reference: null }] })).toBe(hash());
    expect(hash({ tenders: [{ method: 'cash', amount: '1600' }] })).not.toBe(hash());
    expect(hash({ tenders: [{ method: 'external_terminal', amount: '1500' }] })).not.toBe(hash());
  });

  it('is bound to the new goods, but not to what the kitchen is told about them', () => {
    const [shoes] = request.newLines;
    expect(hash({ newLines: [{ ...shoes!, unitPriceOverride: '10' }] })).not.toBe(hash());
    const withNote = { ...shoes!, kitchenNote: 'vite' };
    expect(hash({ newLines: [withNote] })).toBe(hash());
  });
});

describe("a manager's approval", () => {
  // Null makes the hash fall back to IMEI rules, so "phone" is read as an IMEI and "watch" as a
  // serial.
  const tracked = (productId: string) => (productId === 'watch' ? 'serial' : null);
  const imeis = (serials: unknown, reason: unknown = 'Lu sur la boîte') =>
    managerApprovalHash('imei_override', { reason, serials }, tracked);

  it('covers the same units in any order and spelling', () => {
    const a = { productId: 'phone', serial: '351204770021461' };
    const b = { productId: 'watch', serial: 'SN-1' };
    // Here the reason is trimmed before it is hashed, unlike the reason of a return.
    expect(imeis([b, a], ' Lu sur la boîte ')).toBe(imeis([a, b]));
    expect(imeis([{ productId: 'PHONE', serial: '35-120477-002146-1' }])).toBe(imeis([a]));
    expect(imeis([a])).not.toBe(imeis([a, b]));
  });

  // An empty list, a bare string, a unit without its serial and one unit more than the 10,000
  // allowed all end as no units, hence the same error.
  it.each([
    [[]],
    ['351204770021461'],
    [[{ productId: 'phone' }]],
    [Array(10_001).fill({ productId: 'a', serial: 'b' })],
  ])('needs a list of units', (serials) => {
    expect(() => imeis(serials)).toThrow('an IMEI override approval names the IMEIs and the reason');
  });

  it('for points is bound to the sale, the customer and the amount', () => {
    const hash = (amount: unknown) =>
      managerApprovalHash('loyalty_redeem', { checkoutId: 'C1', customerId: 'awa', amount }, tracked);
    expect(hash('35')).toBe(hash('35.00'));
    expect(hash('35')).not.toBe(hash('36'));
    // The amount must be text; the number 35 is refused rather than converted.
    expect(() => hash(35)).toThrow('a points payment approval names the sale, the customer and the amount');
  });
});
