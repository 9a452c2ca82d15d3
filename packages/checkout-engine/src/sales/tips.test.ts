/*
 * Runs tip reversals, summaries and the tip setting against a fresh test shop with an open shift
 * for each test. Sales and tips are written as rows, past the posting of a sale, while reversals
 * go through the engine. The outcome is then read back from the summaries, the outbox, the audit
 * list and the closing of the shift.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { insertRow } from '@kavru/tests/support/rows';
import { enrolledManager, openTestShop, type TestShop, type TestStaff } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { PermissionDeniedError } from '../errors.ts';
import { NoOpenShiftError } from '../shifts/errors.ts';
import { MfaEnrollmentRequiredError } from '../staff/errors.ts';
import { tableTipsByServer, tipsOfDays } from './tip-summaries.ts';
import { insertTipRow, type ReverseTip, saleTipOf, TipReversalRefusedError } from './tips.ts';

const TODAY = '2026-03-02';

let shop: TestShop;
let shiftId: string;
// The shop must exist before the shift, since openShift reads its cashier and device.
beforeEach(() => {
  shop = openTestShop();
  shiftId = openShift();
});

/**
 * The drawer starts at 0, so the cash expected at closing comes from the tips alone.
 */
const openShift = () =>
  shop.engine.openShift({ ...shop.cashier, scope: shop.device, openingFloat: '0' }).shiftId;

/** A sale of the cashier with a tip. */
const tipped = (saleId: string, amount: string, method: 'cash' | 'external_terminal', sale = {}) => {
  const { db, tenantId, device } = shop;
  const { staffId, deviceId } = shop.cashier;
  const { registerId } = device;
  const row = { sale_id: saleId, checkout_id: saleId, tenant_id: tenantId, register_id: registerId };
  // The overrides come last, so a test can move the sale to another till, day or table.
  insertRow(db, 'sale', { ...row, staff_id: staffId, business_date: TODAY, ...sale });
  // The tip row keeps the shop's own till and TODAY whatever the sale overrides say. A refusal for
  // another till or day therefore rests on the sale row.
  insertTipRow(db, {
    saleId,
    tenantId,
    registerId,
    shiftId,
    staffId,
    deviceId,
    method,
    amount: Fixed.fromString(amount, 2),
    businessDate: TODAY,
    occurredAt: `${TODAY}T10:00:00.000Z`,
  });
};
const reverse = (saleId: string, by: TestStaff, more: Partial<ReverseTip> = {}) =>
  shop.engine.reverseTip({
    ...by,
    scope: shop.device,
    deviceEpoch: shop.device.deviceEpoch,
    saleId,
    businessDate: TODAY,
    ...more,
  });
/**
 * The tests read the first event listed as the latest one.
 */
const lastAudit = () => shop.engine.listAuditEvents(shop.tenantId)[0];

describe('cancelling a tip', () => {
  it('takes the cash out of the drawer that is open now, in the name of the manager', () => {
    tipped('sale', '5', 'cash');
    expect(reverse('sale', shop.owner)).toMatchObject({
      amount: '5.00',
      approvedByStaffId: shop.owner.staffId,
    });
    // The tip still reads 5.00 after the reversal, which is a row of its own and does not change
    // the first.
    expect(saleTipOf(shop.db, 'sale')).toEqual({ amount: '5.00', method: 'cash' });
    // One tip of 5.00 and one reversal of -5.00 leave 0.00. Both count under the cashier who took
    // the tip, though the owner cancelled it.
    expect(shop.engine.shiftTips(shop.tenantId, shiftId)).toEqual({
      count: 1,
      reversals: 1,
      cash: '0.00',
      card: '0.00',
      total: '0.00',
      byStaff: [
        { staffId: shop.cashier.staffId, count: 1, reversals: 1, cash: '0.00', card: '0.00', total: '0.00' },
      ],
    });
    const [event] = shop.engine.listPendingOutbox();
    // In the event staffId is who cancelled and tipStaffId is who took the tip.
    expect(event).toMatchObject({
      eventType: 'sale.tip_reversed',
      payload: {
        tipReversal: {
          saleId: 'sale',
          amount: '5.00',
          businessDate: TODAY,
          staffId: shop.owner.staffId,
          tipStaffId: shop.cashier.staffId,
          calculationVersion: 'kavru-calc-2026.5',
        },
      },
    });
    // Float 0, tip 5 and reversal -5 leave nothing to count.
    expect(shop.engine.closeShift({ ...shop.cashier, scope: shop.device, countedCash: '0' })).toMatchObject({
      expectedCash: '0.00',
      cashTips: '0.00',
    });
  });

  it('is refused for a sale without tip, twice, on another till and on another day', () => {
    tipped('twice', '5', 'cash');
    tipped('elsewhere', '5', 'cash', { register_id: 'other' });
    tipped('yesterday', '5', 'cash', { business_date: '2026-03-01' });
    // The first reversal succeeds here, so the one in the loop below is the second.
    reverse('twice', shop.owner);
    const refusals = ['unknown', 'twice', 'elsewhere', 'yesterday'].map((saleId) => {
      try {
        reverse(saleId, shop.owner);
      } catch (error) {
        return error;
      }
      // A reversal that goes through gives null, so it shows up as a mismatch in the list instead
      // of passing unnoticed.
      return null;
    });
    expect(refusals).toEqual([
      new TipReversalRefusedError('unknown', 'no_tip'),
      new TipReversalRefusedError('twice', 'already_reversed'),
      new TipReversalRefusedError('elsewhere', 'other_register'),
      new TipReversalRefusedError('yesterday', 'other_day'),
    ]);
  });

  it('is open to a cashier only with a manager beside them', () => {
    tipped('sale', '5', 'external_terminal');
    expect(() => reverse('sale', shop.cashier)).toThrow(
      "role 'cashier' is not permitted to cancel a tip (requires permission tip.cancel)",
    );
    const approver = { staffId: shop.owner.staffId, pin: '4711' };
    // The owner holds the right but has not enrolled a second factor yet, so the approval is
    // refused. The denial is recorded under the cashier who asked, with the owner in the detail.
    expect(() => reverse('sale', shop.cashier, { approver })).toThrow(MfaEnrollmentRequiredError);
    expect(lastAudit()).toMatchObject({
      action: 'sale.tip_reversal_denied',
      staffId: shop.cashier.staffId,
      detail: { approver: shop.owner.staffId, why: 'approver_mfa_not_enrolled' },
    });

    const manager = enrolledManager(shop.engine, shop.owner);
    // Once the owner is enrolled the same request passes. The audit then turns round: the owner is
    // the one who acted and the cashier is kept as the one who requested it.
    reverse('sale', shop.cashier, { approver: manager() });
    expect(lastAudit()).toMatchObject({
      action: 'sale.tip_reversed',
      staffId: shop.owner.staffId,
      detail: { amount: '5.00', method: 'external_terminal', requestedByStaffId: shop.cashier.staffId },
    });
  });

  it('needs an open shift', () => {
    tipped('sale', '5', 'cash');
    // Counted as 5 because the tip is still in the drawer. The tip itself could be cancelled, so
    // the closed shift is what causes the refusal.
    shop.engine.closeShift({ ...shop.cashier, scope: shop.device, countedCash: '5' });
    expect(() => reverse('sale', shop.owner)).toThrow(NoOpenShiftError);
  });
});

it('counts table tips for the waiter, and exports every row in order', () => {
  tipped('counter', '5', 'cash');
  tipped('table', '7.50', 'external_terminal', { table_id: 'T4', server_staff_id: 'waiter' });
  reverse('counter', shop.owner);
  const { engine, db, tenantId } = shop;
  // The counter sale has no table and is left out. The table's tip goes to the waiter, though the
  // cashier took the payment.
  expect(tableTipsByServer(db, tenantId, TODAY, TODAY)).toEqual([
    { staffId: 'waiter', count: 1, reversals: 0, cash: '0.00', card: '7.50', total: '7.50' },
  ]);
  // Two tips and one reversal: 5.00 + 7.50 - 5.00 = 7.50.
  expect(tipsOfDays(engine.db, tenantId, TODAY, TODAY)).toMatchObject({
    count: 2,
    reversals: 1,
    total: '7.50',
  });
  expect(tipsOfDays(engine.db, tenantId, '2026-03-03', '2026-03-04')).toBeNull();
  // Both tips carry the same time. The export sorts by time and, at equal times, puts reversals
  // after tips.
  expect(engine.tipExportRows(tenantId, TODAY, TODAY).map(({ kind, amount }) => [kind, amount])).toEqual([
    ['tip', '5.00'],
    ['tip', '7.50'],
    ['reversal', '-5.00'],
  ]);
  // The shift exists and has tips, so null here comes from the tenant check alone.
  expect(engine.shiftTips('other tenant', shiftId)).toBeNull();
});

it('turns tips on and off for who may change the settings', () => {
  const { engine, owner, cashier, tenantId } = shop;
  // A tenant that has never chosen has tips switched off.
  expect(engine.getTipSetting(tenantId)).toEqual({ enabled: false });
  expect(() => engine.setTipSetting({ ...cashier, enabled: true })).toThrow(PermissionDeniedError);
  expect(engine.setTipSetting({ ...owner, enabled: true })).toEqual({ enabled: true });
  expect(engine.setTipSetting({ ...owner, enabled: false })).toEqual({ enabled: false });
});
