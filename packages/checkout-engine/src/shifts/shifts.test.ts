/*
 * Runs whole shifts through the engine of a fresh test shop and checks what the drawer should
 * hold, who may open and close, and what stays in the tables and the audit trail. The helpers act
 * for the cashier, except cash moved by hand, which the owner does because it takes a permission.
 * Tips, café orders and a pending time zone are written straight into the database, where the
 * engine finds them.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop, type TestStaff } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { PermissionDeniedError } from '../errors.ts';
import { insertTipRow } from '../sales/tips.ts';
import { type CashMovementKind, insertCashMovement, type RecordCashMovement } from './cash-movements.ts';
import { NoOpenShiftError, ShiftAlreadyOpenError, ShiftCloseNotAllowedError } from './errors.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const open = (openingFloat = '0', who = shop.cashier, device = shop.device) =>
  shop.engine.openShift({ ...who, deviceId: device.deviceId, scope: device, openingFloat });
const close = (countedCash: string, who: TestStaff = shop.cashier, acknowledgeOpenOrders?: boolean) =>
  shop.engine.closeShift({ ...who, scope: shop.device, countedCash, acknowledgeOpenOrders });
const move = (kind: RecordCashMovement['kind'], amount: string, accountId?: string) =>
  shop.engine.recordCashMovement({
    ...shop.owner,
    scope: shop.device,
    kind,
    amount,
    note: 'monnaie',
    accountId,
  });
const movements = () => shop.db.all('SELECT kind, amount, note FROM cash_movement ORDER BY rowid');
/**
 * Newest first, which is why the expected lists below read backwards.
 */
const actions = () => shop.engine.listAuditEvents(shop.tenantId).map(({ action }) => action);
const occurredAt = '2026-03-02T10:00:00.000Z';

describe('the drawer', () => {
  it('should hold what went in less what went out, and the difference is kept', () => {
    const { shiftId } = open('200');
    // Goes round the engine, for the kinds that `recordCashMovement` does not offer. It writes no
    // audit event, so these five are missing from the trail below.
    const cash = (kind: CashMovementKind, amount: string) =>
      insertCashMovement(shop.db, {
        tenantId: shop.tenantId,
        registerId: shop.device.registerId,
        shiftId,
        kind,
        amount: Fixed.fromString(amount, 2),
        occurredAt,
      });
    cash('cash_sale', '50');
    cash('cash_refund', '10');
    cash('customer_repayment', '7');
    cash('supplier_payment', '9');
    cash('supplier_refund', '2');
    move('paid_in', '20');
    move('paid_out', '30');
    move('cash_drop', '100');

    // 200 + 50 - 10 + 7 - 9 + 2 + 20 - 30 - 100 = 130.00 should be there; 128.50 - 130.00 gives
    // the variance of -1.50.
    const closed = close('128.50');
    expect(closed).toMatchObject({
      shiftId,
      status: 'closed',
      countedCash: '128.50',
      expectedCash: '130.00',
      variance: '-1.50',
    });
    expect(closed).not.toHaveProperty('cashTips');
    expect(actions()).toEqual([
      'shift.closed',
      'cash_movement.cash_drop',
      'cash_movement.paid_out',
      'cash_movement.paid_in',
      'shift.opened',
    ]);
  });

  it('holds the cash tips too; card tips leave a zero behind', () => {
    const { shiftId } = open('100');
    insertRow(shop.db, 'sale', { sale_id: 'sale', tenant_id: shop.tenantId });
    insertTipRow(shop.db, {
      saleId: 'sale',
      tenantId: shop.tenantId,
      registerId: shop.device.registerId,
      shiftId,
      staffId: shop.cashier.staffId,
      deviceId: shop.device.deviceId,
      method: 'external_terminal',
      amount: Fixed.fromString('5', 2),
      businessDate: '2026-03-02',
      occurredAt,
    });
    // A tip row exists, so the cash tips are not null, but none of it is cash: 100.00 + 0.00 stays
    // 100.00, and the 5.00 paid by card is not missed in the drawer.
    expect(close('100')).toMatchObject({ expectedCash: '100.00', cashTips: '0.00' });
  });

  it('starts without a movement when it is empty', () => {
    expect(open('0')).toMatchObject({ openingFloat: '0.00', openedUtcOffsetMinutes: expect.any(Number) });
    // A zero float is kept on the shift but books no movement, for the amount of a movement is
    // positive.
    expect(movements()).toEqual([]);
  });
});

describe('a shift', () => {
  it('is opened once for each register', () => {
    open();
    expect(() => open()).toThrow(ShiftAlreadyOpenError);
    const neighbour = shop.addDevice();
    const staff = shop.cashier;
    // The session is checked together with the device that asks, so it has to move to the
    // neighbour along with the cashier.
    shop.db.run(
      'UPDATE staff_session SET device_id = ? WHERE session_id = ?',
      neighbour.deviceId,
      staff.sessionId,
    );
    expect(open('10', staff, neighbour).registerId).toBe(neighbour.registerId);
  });

  it('is closed by who opened it, or by a manager', () => {
    const { shiftId } = open();
    expect(() => close('0', shop.addStaff('cashier'))).toThrow(
      new ShiftCloseNotAllowedError(
        `only the staff who opened shift ${shiftId}, or an owner/admin, may close it`,
      ),
    );
    expect(close('0', shop.owner).closedByStaffId).toBe(shop.owner.staffId);
    expect(() => close('0')).toThrow(NoOpenShiftError);
    expect(shop.engine.getOpenShift(shop.tenantId, shop.device.registerId)).toBeNull();
  });

  it('is not closed over café orders that nobody paid, unless that is intended', () => {
    open();
    const order = { tenant_id: shop.tenantId, mode: 'emporter', payment: 'pickup', status: 'open' };
    const here = { ...order, register_id: shop.device.registerId };
    // Inserted against the order of their days: N° 9 has the earlier business day and so precedes
    // N° 3 in the message.
    insertRow(shop.db, 'cafe_order', { ...here, business_date: '2026-03-02', order_number: 3 });
    insertRow(shop.db, 'cafe_order', { ...here, business_date: '2026-03-01', order_number: 9 });
    // Neither of these two counts: one is a replica of an order held elsewhere, the other belongs
    // to another register and was not taken over.
    insertRow(shop.db, 'cafe_order', { ...here, order_number: 4, replica_of: 'other till' });
    insertRow(shop.db, 'cafe_order', { ...order, order_number: 5, register_id: 'other' });

    expect(() => close('0')).toThrow('2 café order(s) are still open (N° 9, 3) — pay or cancel them');
    expect(close('0', shop.cashier, true).status).toBe('closed');
    expect(actions().slice(0, 2)).toEqual(['shift.closed_with_open_orders', 'shift.closed']);
  });

  it('keeps its time zone: a new one takes effect with the last shift closed', () => {
    open();
    const { tenantId, device, db, engine } = shop;
    insertRow(db, 'outlet_time_zone', {
      tenant_id: tenantId,
      outlet_id: device.outletId,
      version: 1,
      pending: 1,
      pending_time_zone: 'Asia/Kathmandu',
      pending_version: 2,
    });
    // Asia/Kathmandu is 5 h 45 min ahead of UTC: 5 * 60 + 45 = 345. Closing takes its offset
    // before the pending zone is applied, so the next shift is the first to show 345.
    expect(close('0').closedUtcOffsetMinutes).not.toBe(345);
    expect(engine.getLocaleSettings(tenantId).timeZone).toBe('Asia/Kathmandu');
    expect(open().openedUtcOffsetMinutes).toBe(345);
  });
});

describe('cash moved by hand', () => {
  // The amount is judged before the shift is looked up, so the first three complain about the
  // amount although no shift is open either. Only the 5 gets as far as the shift.
  it.each<[string, string]>([
    ['0.00', 'cash movement amount must be positive, got 0.00'],
    ['-5.00', 'cash movement amount must be positive, got -5.00'],
    ['5.001', 'value 5.001 has more precision than scale 2 allows'],
    ['5', 'has no open shift'],
  ])('of %s without an open shift is refused: %s', (amount, message) => {
    expect(() => move('paid_in', amount)).toThrow(message);
  });

  it('leaves nothing behind when it names an account it cannot go to', () => {
    open();
    expect(() => move('paid_out', '5', 'safe')).toThrow('record an expense instead');
    expect(() => move('cash_drop', '5', 'safe')).toThrow('money account safe not found');
    // Both refusals come after the movement was inserted: it is the rollback of the transaction
    // that leaves the table empty.
    expect(movements()).toEqual([]);
    expect(actions()).toEqual(['shift.opened']);
  });

  it('needs the permission', () => {
    open();
    const scope = shop.device;
    const drop = { ...shop.cashier, scope, kind: 'cash_drop' as const, amount: '5', note: null };
    expect(() => shop.engine.recordCashMovement(drop)).toThrow(PermissionDeniedError);
  });
});
