import { Fixed } from '@kavru/decimal/fixed';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { CustomerInactiveError, UnknownCustomerError } from '../customers/errors.ts';
import { PermissionDeniedError } from '../errors.ts';
import { withTransaction } from '../store/transaction.ts';
import { earnLoyaltyInTx, refundLoyaltyTenderInTx, reverseLoyaltyInTx } from './points-ledger.ts';

const AT = '2026-03-02T10:00:00.000Z';
const dh = (amount: string) => Fixed.fromString(amount, 2);

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  insertRow(shop.db, 'customer', {
    customer_id: 'awa',
    tenant_id: shop.tenantId,
    display_name: 'Awa',
    active: 1,
  });
});

const saleRow = (saleId: string, values: Record<string, string | number> = {}) => {
  const row = {
    sale_id: saleId,
    total: '100.00',
    receivable_amount: '0.00',
    loyalty_customer_id: null,
    loyalty_points: null,
    ...values,
  };
  insertRow(shop.db, 'sale', { ...row, tenant_id: shop.tenantId, checkout_id: saleId });
  return row;
};
const refund = (returnId: string, saleId: string, refundTotal: string) =>
  insertRow(shop.db, 'return', {
    return_id: returnId,
    original_sale_id: saleId,
    tenant_id: shop.tenantId,
    refund_total: refundTotal,
  });
const switchOn = (pointsPerMad = '1') =>
  shop.engine.setLoyaltyProgram({ ...shop.owner, enabled: true, pointsPerMad });
const byCashier = () => ({ tenantId: shop.tenantId, staffId: shop.cashier.staffId, at: AT });
const earn = (saleId: string, paid: string, customerId = 'awa') =>
  earnLoyaltyInTx(shop.db, { ...byCashier(), customerId, saleId, paid: dh(paid) });
const balance = () => shop.engine.getLoyaltyBalance(shop.tenantId, 'awa');

describe('earning', () => {
  it('writes the points to the customer and on the sale', () => {
    switchOn();
    saleRow('s1');
    expect(earn('s1', '10.99')).toEqual({ customerId: 'awa', points: 10 });
    expect(balance()).toBe(10);
    const sale = shop.db.get('SELECT loyalty_customer_id, loyalty_points FROM sale');
    expect(sale).toEqual({ loyalty_customer_id: 'awa', loyalty_points: 10 });
    expect(shop.engine.listLoyaltyLedger(shop.tenantId, 'awa')).toMatchObject([
      { kind: 'earn', points: 10, saleId: 's1', returnId: null, occurredAt: AT },
    ]);
  });

  it('looks nobody up while the programme is off, and refuses strangers and archived customers once it is on', () => {
    expect(earn('s1', '50.00', 'nobody')).toBeNull();
    switchOn();
    expect(() => earn('s1', '50.00', 'nobody')).toThrow(UnknownCustomerError);
    shop.db.run('UPDATE customer SET active = 0');
    expect(() => earn('s1', '0.00')).toThrow(CustomerInactiveError);
  });
});

it('takes back exactly what a sale earned, however many parts it is returned in', () => {
  const sale = saleRow('s1', { loyalty_customer_id: 'awa', loyalty_points: 10 });
  const returned = (returnId: string, refundTotal: string) => {
    refund(returnId, 's1', refundTotal);
    return reverseLoyaltyInTx(shop.db, { ...byCashier(), sale, returnId })?.points;
  };
  expect(returned('r1', '33.33')).toBe(3);
  expect(returned('r2', '66.67')).toBe(7);
  expect(returned('r3', '0.00')).toBeUndefined();
  expect(balance()).toBe(-10);
  expect(shop.engine.loyaltySpendable(shop.tenantId, 'awa')).toMatchObject({ points: 0, balance: -10 });
});

it('gives spent points back and notes on each return what it gave back, even nothing', () => {
  const sale = saleRow('s1', { receivable_amount: '20.00' });
  insertRow(shop.db, 'tender', {
    sale_id: 's1',
    method: 'loyalty',
    amount: '30',
    points: 300,
    customer_id: 'awa',
  });
  const returned = (returnId: string, refundTotal: string, available: string) => {
    refund(returnId, 's1', refundTotal);
    return refundLoyaltyTenderInTx(shop.db, { ...byCashier(), sale, returnId, available: dh(available) });
  };
  expect(returned('r1', '20.00', '0.00')).toEqual({ customerId: 'awa', amount: dh('0.00'), points: 0 });
  expect(returned('r2', '40.00', '40.00')).toEqual({ customerId: 'awa', amount: dh('15.00'), points: 150 });
  expect(returned('r3', '40.00', '40.00')).toMatchObject({ amount: dh('15.00'), points: 150 });
  expect(balance()).toBe(300);
  expect(shop.db.all('SELECT refund_to_points AS money, points_refunded AS points FROM "return"')).toEqual([
    { money: '0.00', points: 0 },
    { money: '15.00', points: 150 },
    { money: '15.00', points: 150 },
  ]);
});

it('lists the newest entries first, at least one and at most 500', () => {
  const addEntry = (points: number) =>
    insertRow(shop.db, 'loyalty_ledger', {
      tenant_id: shop.tenantId,
      customer_id: 'awa',
      kind: 'earn',
      points,
      occurred_at: AT,
    });
  withTransaction(shop.db, () => {
    for (let points = 1; points <= 501; points++) addEntry(points);
  });
  const listed = (limit: number) => shop.engine.listLoyaltyLedger(shop.tenantId, 'awa', limit);
  expect(listed(0).map(({ points }) => points)).toEqual([501]);
  expect(listed(1000)).toHaveLength(500);
});

describe('the settings', () => {
  const spending = { enabled: true, pointsPerMad: '10', minPoints: 0, maxPerSale: null };
  const save = (different: object) =>
    shop.engine.setLoyaltyRedemption({ ...shop.owner, ...spending, ...different });

  it('start switched off, are kept apart and audited', () => {
    expect(shop.engine.getLoyaltyProgram(shop.tenantId)).toEqual({ enabled: false, pointsPerMad: '1' });
    expect(shop.engine.getLoyaltyRedemption(shop.tenantId)).toEqual({
      ...spending,
      enabled: false,
      approvalAbove: null,
    });
    const stored = save({ maxPerSale: '50', approvalAbove: '20.5' });
    expect(stored).toEqual({
      enabled: true,
      pointsPerMad: '10.0000',
      minPoints: 0,
      maxPerSale: '50.00',
      approvalAbove: '20.50',
    });
    expect(switchOn('0.5')).toEqual({ enabled: true, pointsPerMad: '0.5' });
    expect(shop.engine.getLoyaltyRedemption(shop.tenantId)).toEqual(stored);
    expect(shop.engine.listAuditEvents(shop.tenantId)).toMatchObject([
      { action: 'loyalty.program_updated', detail: { enabled: true, pointsPerMad: '0.5' } },
      { action: 'loyalty.redemption_updated', detail: stored },
    ]);
  });

  it.each([
    [
      { pointsPerMad: '0.0000' },
      'points per MAD for spending must be a positive number with at most 4 decimals',
    ],
    [
      { pointsPerMad: '1e3' },
      'points per MAD for spending must be a positive number with at most 4 decimals',
    ],
    [{ minPoints: 1.5 }, 'the minimum points must be a whole number ≥ 0'],
    [{ minPoints: Number.NaN }, 'the minimum points must be a whole number ≥ 0'],
    [{ maxPerSale: '0.00' }, 'the cap per sale must be a positive amount with at most 2 decimals (or none)'],
    [
      { approvalAbove: '-5' },
      'the approval threshold must be a positive amount with at most 2 decimals (or none)',
    ],
  ])('refuse %j', (different, message) => {
    expect(() => save(different)).toThrow(new RangeError(message));
    expect(() => switchOn('0')).toThrow('points per MAD must be a positive number with at most 4 decimals');
  });

  it('take no centimes where the currency has none', () => {
    insertRow(shop.db, 'locale_setting', { tenant_id: shop.tenantId, currency: 'XOF' });
    expect(() => save({ maxPerSale: '10.50' })).toThrow(RangeError);
    expect(save({ maxPerSale: '1000' })).toMatchObject({ maxPerSale: '1000' });
  });

  it('are not for a cashier', () => {
    const attempt = () =>
      shop.engine.setLoyaltyProgram({ ...shop.cashier, enabled: true, pointsPerMad: '1' });
    expect(attempt).toThrow(PermissionDeniedError);
  });
});
