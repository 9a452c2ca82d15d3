/*
 * Tests the checks on a return request: which sale may be returned, and whether the reason, the
 * mobile money details and the list of unprepared lines are acceptable. The sale checks share one
 * test shop whose four sales are inserted before the tests run and are only read afterwards. The
 * other tests call the validators directly, without a database.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { describe, expect, it } from 'vitest';
import { TenantIsolationError } from '../errors.ts';
import { CafeSaleUseCafeRefundError } from '../order-book/order-errors.ts';
import { SaleNotFoundError } from '../sales/errors.ts';
import { refTenant } from '../shared-tills/reference-tenant.ts';
import { CrossTillReturnNotAllowedError } from './cross-till-returns.ts';
import {
  assertNotPreparedLineIds,
  getSaleRowForReturn,
  type ReturnRequest,
  refundMobileMoneyOf,
  refuseCafeSale,
  validateReturnReason,
} from './return-request.ts';

describe('a sale to return', () => {
  const { db, tenantId } = openTestShop();
  const sale = (saleId: string, tenant: string, orderId: string | null = null) =>
    insertRow(db, 'sale', {
      sale_id: saleId,
      checkout_id: saleId,
      tenant_id: tenant,
      cafe_order_id: orderId,
    });
  sale('ours', tenantId);
  // Neither the shop's own tenant id nor a foreign one: this sale reaches the branch that
  // `allowReference` decides.
  sale('other till', refTenant(tenantId));
  sale('stranger', 'another shop');
  sale('coffee', tenantId, 'order');

  it("is the shop's own; one of another till only where that is meant", () => {
    expect(getSaleRowForReturn(db, 'ours', tenantId)).toMatchObject({ sale_id: 'ours' });
    expect(() => getSaleRowForReturn(db, 'other till', tenantId)).toThrow(CrossTillReturnNotAllowedError);
    expect(getSaleRowForReturn(db, 'other till', tenantId, { allowReference: true }).sale_id).toBe(
      'other till',
    );
    // This sale exists, so the tenant check refuses it; 'none' has no row and fails earlier, as
    // not found.
    expect(() => getSaleRowForReturn(db, 'stranger', tenantId)).toThrow(TenantIsolationError);
    expect(() => getSaleRowForReturn(db, 'none', tenantId)).toThrow(SaleNotFoundError);
  });

  it('of a café order goes back through the order', () => {
    expect(() => refuseCafeSale(db, tenantId, 'coffee')).toThrow(
      new CafeSaleUseCafeRefundError('coffee', 'order'),
    );
    // Passing means not throwing. The unknown sale passes too, since getSaleRowForReturn is what
    // reports it.
    refuseCafeSale(db, tenantId, 'ours');
    refuseCafeSale(db, tenantId, 'none');
  });
});

it('needs a known reason, and a note with "other"', () => {
  // The cast lets a code outside the type, such as 'mood', reach the runtime check.
  const reason = (reasonCode: string | undefined, text = '') =>
    validateReturnReason({ reasonCode, reason: text } as Pick<ReturnRequest, 'reason' | 'reasonCode'>);
  reason(undefined);
  reason('defective');
  reason('other', 'cadeau en double');
  // The note is trimmed first, so a single space counts as empty.
  expect(() => reason('other', ' ')).toThrow('reason "other" needs a note');
  expect(() => reason('mood')).toThrow("unknown return reason code 'mood'");
});

it('is paid back by mobile money only with a provider and its reference', () => {
  const refund = (provider: string, reference: string) =>
    refundMobileMoneyOf({ refundMobileMoney: { provider, reference } } as Pick<
      ReturnRequest,
      'refundMobileMoney'
    >);
  expect(refundMobileMoneyOf({})).toBeNull();
  expect(refund('wave', ' TX   12 ')).toEqual({ provider: 'wave', reference: 'TX 12' });
  // A string given to toThrow only has to be part of the message, so the provider list may go on
  // after these two.
  expect(() => refund('pigeon', 'TX')).toThrow(
    'a mobile-money refund needs its provider (wave, orange_money',
  );
  expect(() => refund('wave', ' ')).toThrow(
    'a mobile-money refund needs the transaction reference (1 to 40 characters)',
  );
});

it('refuses a list of unprepared lines that is none', () => {
  expect(() => assertNotPreparedLineIds(undefined)).not.toThrow();
  expect(() => assertNotPreparedLineIds(['l'])).not.toThrow();
  // Null is refused although undefined passes; the others are a bare string and an array with a
  // non-string element.
  for (const value of [null, 'l', [1]]) expect(() => assertNotPreparedLineIds(value)).toThrow(RangeError);
});
