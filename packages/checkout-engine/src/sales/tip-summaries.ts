import type { Fixed } from '@kavru/decimal/fixed';
import { sumOfStored } from '../amounts.ts';
import { findShift } from '../shifts/shift-record.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import type { SaleTipRow } from './tips.ts';

/** Amounts are what is left after reversals. */
export interface TipSummary {
  count: number;
  reversals: number;
  cash: string;
  card: string;
  total: string;
}

export interface StaffTips extends TipSummary {
  staffId: string;
}

export interface TipsByStaff extends TipSummary {
  byStaff: StaffTips[];
}

interface CountedTip {
  kind: SaleTipRow['kind'];
  method: SaleTipRow['method'];
  amount: string;
  /** For whom the tip counts. */
  staffId: string;
}

// A reversal counts for whoever took the tip, not for the manager who cancelled it.
const TIPS = `SELECT t.kind, t.method, t.amount, COALESCE(taken.staff_id, t.staff_id) AS staffId
  FROM sale_tip t LEFT JOIN sale_tip taken ON taken.tip_id = t.reverses_tip_id`;
const TIPS_OF_SHIFT = `${TIPS} WHERE t.shift_id = ?`;
const TIPS_OF_DAYS = `${TIPS} WHERE t.tenant_id = ? AND t.business_date BETWEEN ? AND ?`;

/** Null for a shift without tips, and for one of another tenant. */
export function shiftTips(db: Db, tenantId: string, shiftId: string): TipsByStaff | null {
  if (findShift(db, shiftId)?.tenantId !== tenantId) return null;
  return tipsByStaff(db.all<CountedTip>(TIPS_OF_SHIFT, shiftId), moneyScaleIn(db, tenantId));
}

/** Tips of the business dates `from` to `to`, both included; null when there is none. */
export function tipsOfDays(db: Db, tenantId: string, from: string, to: string): TipsByStaff | null {
  return tipsByStaff(db.all<CountedTip>(TIPS_OF_DAYS, tenantId, from, to), moneyScaleIn(db, tenantId));
}

const TABLE_TIPS = `SELECT t.kind, t.method, t.amount, COALESCE(s.server_staff_id, s.staff_id) AS staffId
  FROM sale_tip t JOIN sale s ON s.sale_id = t.sale_id
  WHERE t.tenant_id = ? AND t.business_date BETWEEN ? AND ? AND s.table_id IS NOT NULL`;

/** The tips of table service count for the table's waiter, whoever took the payment. */
export function tableTipsByServer(db: Db, tenantId: string, from: string, to: string): StaffTips[] {
  return perStaff(db.all<CountedTip>(TABLE_TIPS, tenantId, from, to), moneyScaleIn(db, tenantId));
}

function tipsByStaff(tips: readonly CountedTip[], scale: number): TipsByStaff | null {
  return tips.length === 0 ? null : { ...summarise(tips, scale), byStaff: perStaff(tips, scale) };
}

function perStaff(tips: readonly CountedTip[], scale: number): StaffTips[] {
  const staffIds = [...new Set(tips.map((tip) => tip.staffId))].sort();
  return staffIds.map((staffId) => ({
    staffId,
    ...summarise(
      tips.filter((tip) => tip.staffId === staffId),
      scale,
    ),
  }));
}

function summarise(tips: readonly CountedTip[], scale: number): TipSummary {
  const cash = sumOfTips(tips.filter(isCash), scale);
  const total = sumOfTips(tips, scale);
  const count = tips.filter((tip) => tip.kind === 'tip').length;
  return {
    count,
    reversals: tips.length - count,
    cash: cash.toString(),
    card: total.sub(cash).toString(),
    total: total.toString(),
  };
}

function isCash({ method }: Pick<CountedTip, 'method'>): boolean {
  return method === 'cash';
}

function sumOfTips(tips: readonly { amount: string }[], scale: number): Fixed {
  return sumOfStored(tips, 'amount', scale);
}

/** A tip as it is exported, with the number of its ticket. */
export interface TipExportRow extends SaleTipRow {
  receipt_number: string | null;
}

const EXPORT_ROWS = `SELECT t.*, s.receipt_number
  FROM sale_tip t JOIN sale s ON s.sale_id = t.sale_id
  WHERE t.tenant_id = ? AND t.business_date BETWEEN ? AND ? AND +t.rowid <= ?
  ORDER BY t.occurred_at, t.kind = 'reversal'`;

/** `lastRow` leaves out what was written after an export began. */
export function tipExportRows(
  db: Db,
  tenantId: string,
  from: string,
  to: string,
  lastRow = Number.MAX_SAFE_INTEGER,
): TipExportRow[] {
  return db.all<TipExportRow>(EXPORT_ROWS, tenantId, from, to, lastRow);
}
