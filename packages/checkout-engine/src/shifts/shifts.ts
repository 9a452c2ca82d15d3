/*
 * Opens and closes the shifts of a register. Both ways check the device, the session and the
 * amount first and do the rest in one transaction, so that the shift, its float and its audit
 * events are stored together or not at all. Opening books the float as a cash movement; closing
 * adds up the shift's movements and cash tips and keeps the difference from the counted cash. Both
 * also apply a pending time zone, opening before it reads the offset, closing after.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import { utcOffsetMinutes } from '@kavru/domain/time/local-time';
import { boundedAmount } from '../amounts.ts';
import type { EngineContext } from '../context-types.ts';
import { deviceInScope, type RegisterRequest } from '../devices/identity.ts';
import { getLocaleSettings } from '../locale/settings.ts';
import { applyPendingZone } from '../locale/zone-changes.ts';
import { hasPermission } from '../staff/permissions.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { cashMoved, insertCashMovement } from './cash-movements.ts';
import { shiftCashTips } from './drawer-tips.ts';
import { NoOpenShiftError, ShiftAlreadyOpenError, ShiftCloseNotAllowedError } from './errors.ts';
import { openOrderNumbers } from './open-order-numbers.ts';
import { getOpenShiftId } from './open-shift.ts';
import { findShift, getOpenShift, type Shift } from './shift-record.ts';

/** Closing a shift would leave café orders behind that nobody paid or cancelled. */
export class OpenCafeOrdersError extends Error {
  readonly count: number;
  readonly numbers: readonly number[];

  constructor(numbers: readonly number[]) {
    super(
      `${numbers.length} café order(s) are still open (N° ${numbers.join(', ')}) — pay or cancel them, ` +
        'or acknowledge them to close the shift',
    );
    this.count = numbers.length;
    this.numbers = numbers;
  }
}

export interface OpenShift extends RegisterRequest {
  /** The cash that lies in the drawer at the start. */
  openingFloat: string;
}

const INSERT_SHIFT = `INSERT INTO register_shift
  (shift_id, tenant_id, outlet_id, register_id, opened_by_staff_id, opened_at, opening_float, status,
   opened_utc_offset_minutes)
  VALUES
  (@shiftId, @tenantId, @outletId, @registerId, @staffId, @at, @openingFloat, 'open', @utcOffset)`;

/** Anybody who is signed in may open a shift. A register has one at a time. */
export function openShift(ctx: EngineContext, params: OpenShift): Shift {
  const { db } = ctx;
  const { scope, deviceId } = params;
  const { tenantId, outletId, registerId } = scope;
  const scale = moneyScaleIn(ctx.db, tenantId);
  deviceInScope(db, deviceId, scope);
  const { staffId } = ctx.auth(params.sessionId, tenantId, deviceId);
  const float = notNegative('opening float', params.openingFloat, scale);

  return withTransaction(db, () => {
    if (getOpenShiftId(db, tenantId, registerId) !== null) {
      throw new ShiftAlreadyOpenError(
        `register ${registerId} already has an open shift; close it before opening another`,
      );
    }
    // Has to come before the offset is read below: a shift that opens after a change of zone then
    // starts with the new offset.
    applyPendingZone(ctx, tenantId, deviceId);
    const shiftId = newId();
    const at = new Date().toISOString();
    const openingFloat = float.toString();
    const utcOffset = utcOffsetAt(db, tenantId, at);
    db.run(INSERT_SHIFT, { shiftId, tenantId, outletId, registerId, staffId, at, openingFloat, utcOffset });
    // An empty drawer gets no movement, since their amounts are positive. Any other float must be
    // booked, as closing finds it among the movements and does not read `openingFloat`.
    if (!float.isZero()) {
      insertCashMovement(db, {
        tenantId,
        registerId,
        shiftId,
        kind: 'opening_float',
        amount: float,
        occurredAt: at,
      });
    }
    const subject = { tenantId, deviceId, staffId, subjectType: 'shift', subjectId: shiftId, occurredAt: at };
    ctx.audit({ ...subject, action: 'shift.opened', detail: { openingFloat } });
    return findShift(db, shiftId)!;
  });
}

export interface CloseShift extends RegisterRequest {
  /** What lies in the drawer, counted before anybody is told what should. */
  countedCash: string;
  /**
   * Only an explicit true lets the shift close over open orders; the audit trail then lists their
   * numbers.
   */
  acknowledgeOpenOrders?: boolean | undefined;
}

/**
 * Finds the shift by its id alone: `closeShift` has read in the same transaction that it is open.
 */
const CLOSE_SHIFT = `UPDATE register_shift SET status = 'closed', closed_by_staff_id = @staffId, closed_at = @at,
    counted_cash = @counted, expected_cash = @expected, variance = @variance,
    closed_utc_offset_minutes = @utcOffset, cash_tips = @cashTips
  WHERE shift_id = @shiftId`;

/** A difference between the count and the books is recorded and never corrected. */
export function closeShift(ctx: EngineContext, params: CloseShift): Shift {
  const { db } = ctx;
  const { scope, deviceId } = params;
  const { tenantId, registerId } = scope;
  const scale = moneyScaleIn(ctx.db, tenantId);
  deviceInScope(db, deviceId, scope);
  const { staffId } = ctx.auth(params.sessionId, tenantId, deviceId);
  const counted = notNegative('counted cash', params.countedCash, scale);

  return withTransaction(db, () => {
    const shift = getOpenShift(db, tenantId, registerId);
    if (!shift) throw new NoOpenShiftError(`register ${registerId} has no open shift`);
    const { shiftId } = shift;
    if (shift.openedByStaffId !== staffId && !hasPermission(db, staffId, 'shift.close_any')) {
      throw new ShiftCloseNotAllowedError(
        `only the staff who opened shift ${shiftId}, or an owner/admin, may close it`,
      );
    }
    const openOrders = openOrderNumbers(db, tenantId, registerId);
    if (openOrders.length > 0 && params.acknowledgeOpenOrders !== true)
      throw new OpenCafeOrdersError(openOrders);

    const at = new Date().toISOString();
    // Null means that no tip was taken and is stored as null, so the closed shift has no
    // `cashTips`. Zero means that there were tips but none in cash; as an object it passes the
    // test below and adds nothing.
    const cashTips = shiftCashTips(db, shiftId, scale);
    // The float is already in this sum as the movement `opening_float`. With a float of 100.00, a
    // cash sale of 50.00 and cash tips of 5.00, 155.00 is expected; a count of 154.00 gives a
    // variance of -1.00.
    const moved = cashMoved(db, shiftId, scale);
    const expected = cashTips ? moved.add(cashTips) : moved;
    const cash = {
      expected: expected.toString(),
      counted: counted.toString(),
      variance: counted.sub(expected).toString(),
    };
    const utcOffset = utcOffsetAt(db, tenantId, at);
    db.run(CLOSE_SHIFT, { shiftId, staffId, at, ...cash, utcOffset, cashTips: cashTips?.toString() ?? null });

    const subject = { tenantId, deviceId, staffId, subjectType: 'shift', subjectId: shiftId, occurredAt: at };
    ctx.audit({ ...subject, action: 'shift.closed', detail: cash });
    if (openOrders.length > 0) {
      const detail = { count: openOrders.length, numbers: openOrders };
      ctx.audit({ ...subject, action: 'shift.closed_with_open_orders', detail });
    }
    // Comes after the offset was taken and the shift closed, so this shift ends in the zone it ran
    // in and the next one starts in the new one.
    applyPendingZone(ctx, tenantId, deviceId);
    return findShift(db, shiftId)!;
  });
}

/**
 * Zero passes, for a drawer may start or end empty. The text is parsed at the tenant's money
 * scale, so "0" is stored as 0.00 at scale 2.
 */
function notNegative(what: string, amount: string, scale: number): Fixed {
  const parsed = boundedAmount(amount, scale, what);
  if (parsed.isNegative()) throw new RangeError(`the ${what} cannot be negative, got ${amount}`);
  return parsed;
}

/**
 * Asks for the offset at that very instant, since a zone with summer time has two in a year. The
 * zone is read at each call, so the answer can differ before and after `applyPendingZone`.
 */
function utcOffsetAt(db: Db, tenantId: string, instant: string): number {
  return utcOffsetMinutes(getLocaleSettings(db, tenantId).timeZone, Date.parse(instant));
}
