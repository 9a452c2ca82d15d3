import { Fixed } from '@kavru/decimal/fixed';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { ApprovalInvalidError, ApprovalRequiredError } from '../approvals/errors.ts';
import { managerApprovalHash } from '../approvals/fingerprints.ts';
import { CustomerInactiveError } from '../customers/errors.ts';
import {
  LoyaltyCustomerRequiredError,
  LoyaltyPointsInsufficientError,
  LoyaltyRedeemBelowMinimumError,
  LoyaltyRedeemCapExceededError,
  LoyaltyRedeemDisabledError,
} from './errors.ts';
import { checkLoyaltyTender } from './redemption.ts';

const CHECKOUT = 'c0000000-0000-4000-8000-000000000001';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  const { db, tenantId } = shop;
  insertRow(db, 'customer', { customer_id: 'awa', tenant_id: tenantId, display_name: 'Awa', active: 1 });
  insertRow(db, 'loyalty_ledger', { tenant_id: tenantId, customer_id: 'awa', kind: 'earn', points: 500 });
  switchOn();
});

const switchOn = (different: object = {}) =>
  shop.engine.setLoyaltyRedemption({
    ...shop.owner,
    enabled: true,
    pointsPerMad: '10',
    minPoints: 20,
    maxPerSale: '40',
    approvalAbove: '30',
    ...different,
  });

const pay = (amount: string, different: object = {}) => {
  const request = {
    scope: { ...shop.device },
    deviceId: shop.device.deviceId,
    checkoutId: CHECKOUT,
    tenders: [{ method: 'cash' }, { method: 'loyalty' }],
    loyaltyCustomerId: 'awa',
    ...different,
  };
  return checkLoyaltyTender(shop.engine.db, request, Fixed.fromString(amount, 2), shop.cashier.staffId);
};

describe('a payment with points', () => {
  it('costs its worth in points', () => {
    expect(pay('12.34')).toEqual({ customerId: 'awa', points: 124, shared: false, approvedByStaffId: null });
    expect(pay('0.00', { tenders: [{ method: 'cash' }] })).toBeNull();
  });

  it.each([
    ['twice on one sale', '5.00', { tenders: [{ method: 'loyalty' }, { method: 'loyalty' }] }, RangeError],
    ['without a customer', '5.00', { loyaltyCustomerId: null }, LoyaltyCustomerRequiredError],
    ['of nothing', '0.00', {}, RangeError],
    ['above the cap', '40.01', {}, LoyaltyRedeemCapExceededError],
    ['below the fewest points', '1.90', {}, LoyaltyRedeemBelowMinimumError],
    ['so large that a manager has to agree', '30.01', {}, ApprovalRequiredError],
  ])('is refused %s', (_why, amount, different, refusal) => {
    expect(() => pay(amount, different)).toThrow(refusal);
  });

  it('is refused when the customer has too few points, is archived, or spending is off', () => {
    switchOn({ maxPerSale: null });
    expect(() => pay('50.01')).toThrow(
      new LoyaltyPointsInsufficientError({
        amount: '50.01',
        customerId: 'awa',
        spendable: 500,
        needed: 501,
        shared: false,
      }),
    );
    shop.db.run('UPDATE customer SET active = 0');
    expect(() => pay('5.00')).toThrow(CustomerInactiveError);
    switchOn({ enabled: false });
    expect(() => pay('5.00')).toThrow(LoyaltyRedeemDisabledError);
  });

  it('spends only the share of this till once there are two', () => {
    shop.engine.setTenantDeviceCount(shop.tenantId, 2);
    shop.engine.setLoyaltyAllowanceGranted(shop.tenantId, 'awa', 20, 1200);
    expect(pay('2.00')).toMatchObject({ points: 20, shared: true });
    expect(() => pay('2.01')).toThrow(
      "paying 2.01 spends 21 points; this till's share of customer awa's points is 20 (the points are shared between tills)",
    );
    expect(shop.engine.loyaltySpendable(shop.tenantId, 'awa')).toMatchObject({
      points: 20,
      balance: 500,
      cloudBalance: 1200,
    });
  });
});

describe("a manager's approval of a large payment", () => {
  const approve = (amount: string) => {
    const subject = { checkoutId: CHECKOUT, customerId: 'awa', amount };
    insertRow(shop.db, 'manager_approval', {
      approval_id: 'ok',
      tenant_id: shop.tenantId,
      device_id: shop.device.deviceId,
      kind: 'loyalty_redeem',
      payload_hash: managerApprovalHash('loyalty_redeem', subject, () => null),
      requested_by_staff_id: shop.cashier.staffId,
      approved_by_staff_id: shop.owner.staffId,
      expires_at: '2999-01-01T00:00:00.000Z',
    });
  };

  it('is used up by the sale that it was given for', () => {
    approve('35');
    expect(pay('35.00', { loyaltyApprovalId: 'ok' })?.approvedByStaffId).toBe(shop.owner.staffId);
    expect(shop.db.get('SELECT used_for_id FROM manager_approval')).toEqual({ used_for_id: CHECKOUT });
  });

  it('is no good for another amount', () => {
    approve('35');
    expect(() => pay('36.00', { loyaltyApprovalId: 'ok' })).toThrow(
      new ApprovalInvalidError('request_changed'),
    );
    expect(shop.db.get('SELECT used_for_id FROM manager_approval')).toEqual({ used_for_id: null });
  });
});
