/*
 * Finds the open shift of a register within its tenant, in two forms: one answers null when there
 * is none, the other throws `NoOpenShiftError`, for callers such as cash moved by hand that must
 * book on a shift.
 */
import type { Db } from '../store/db.ts';
import { NoOpenShiftError } from './errors.ts';

const OPEN_SHIFT = `SELECT shift_id FROM register_shift
  WHERE tenant_id = ? AND register_id = ? AND status = 'open'`;

export function getOpenShiftId(db: Db, tenantId: string, registerId: string): string | null {
  return db.get<{ shift_id: string }>(OPEN_SHIFT, tenantId, registerId)?.shift_id ?? null;
}

/** `purpose` completes the refusal's advice "open one before …", for example "selling". */
export function requireOpenShift(db: Db, tenantId: string, registerId: string, purpose?: string): string {
  const shiftId = getOpenShiftId(db, tenantId, registerId);
  if (shiftId !== null) return shiftId;
  const advice = purpose === undefined ? '' : `; open one before ${purpose}`;
  throw new NoOpenShiftError(`register ${registerId} has no open shift${advice}`);
}
