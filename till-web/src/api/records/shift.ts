/** One cash session of this register. The fields of the close are `null` while it is open. */
export interface Shift {
  shiftId: string;
  openedByStaffId: string;
  openedAt: string;
  openingFloat: string;
  status: 'open' | 'closed';
  closedByStaffId: string | null;
  closedAt: string | null;
  countedCash: string | null;
  expectedCash: string | null;
  variance: string | null;
  openedUtcOffsetMinutes: number | null;
  closedUtcOffsetMinutes: number | null;
  cashTips?: string;
}

interface TipSums {
  count: number;
  reversals: number;
  cash: string;
  card: string;
  total: string;
}

export interface ShiftTips extends TipSums {
  byStaff: readonly (TipSums & { staffId: string })[];
}

export interface ShiftAnswer {
  shift: Shift | null;
  /** Only for whoever may know the expected cash. */
  tips?: ShiftTips;
}

export type CashMovementKind = 'paid_in' | 'paid_out' | 'cash_drop';
