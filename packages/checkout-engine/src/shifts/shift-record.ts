import type { Db } from '../store/db.ts';

/** The time between opening a register's drawer with its float and counting what is in it. */
export interface Shift {
  shiftId: string;
  tenantId: string;
  outletId: string;
  registerId: string;
  openedByStaffId: string;
  openedAt: string;
  openingFloat: string;
  status: 'open' | 'closed';
  // Null while the shift is open.
  closedByStaffId: string | null;
  closedAt: string | null;
  countedCash: string | null;
  expectedCash: string | null;
  /** Counted less expected: negative when cash is missing. */
  variance: string | null;
  openedUtcOffsetMinutes: number | null;
  closedUtcOffsetMinutes: number | null;
  /** Only on a closed shift that took tips; zero when all of them were paid by card. */
  cashTips?: string;
}

interface ShiftRow {
  shift_id: string;
  tenant_id: string;
  outlet_id: string;
  register_id: string;
  opened_by_staff_id: string;
  opened_at: string;
  opening_float: string;
  status: 'open' | 'closed';
  closed_by_staff_id: string | null;
  closed_at: string | null;
  counted_cash: string | null;
  expected_cash: string | null;
  variance: string | null;
  opened_utc_offset_minutes: number | null;
  closed_utc_offset_minutes: number | null;
  cash_tips: string | null;
}

function hydrateShift(row: ShiftRow): Shift {
  return {
    shiftId: row.shift_id,
    tenantId: row.tenant_id,
    outletId: row.outlet_id,
    registerId: row.register_id,
    openedByStaffId: row.opened_by_staff_id,
    openedAt: row.opened_at,
    openingFloat: row.opening_float,
    status: row.status,
    closedByStaffId: row.closed_by_staff_id,
    closedAt: row.closed_at,
    countedCash: row.counted_cash,
    expectedCash: row.expected_cash,
    variance: row.variance,
    openedUtcOffsetMinutes: row.opened_utc_offset_minutes,
    closedUtcOffsetMinutes: row.closed_utc_offset_minutes,
    ...(row.cash_tips !== null && { cashTips: row.cash_tips }),
  };
}

const SHIFT_BY_ID = 'SELECT * FROM register_shift WHERE shift_id = ?';
const OPEN_SHIFT = "SELECT * FROM register_shift WHERE tenant_id = ? AND register_id = ? AND status = 'open'";

/** The shift of that id, whatever its tenant. */
export function findShift(db: Db, shiftId: string): Shift | null {
  const row = db.get<ShiftRow>(SHIFT_BY_ID, shiftId);
  return row ? hydrateShift(row) : null;
}

export function getOpenShift(db: Db, tenantId: string, registerId: string): Shift | null {
  const row = db.get<ShiftRow>(OPEN_SHIFT, tenantId, registerId);
  return row ? hydrateShift(row) : null;
}
