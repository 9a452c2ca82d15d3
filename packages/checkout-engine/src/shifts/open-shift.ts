import type { Db } from '../store/db.ts';

const OPEN_SHIFT = `SELECT shift_id FROM register_shift
  WHERE tenant_id = ? AND register_id = ? AND status = 'open'`;

export function getOpenShiftId(db: Db, tenantId: string, registerId: string): string | null {
  return db.get<{ shift_id: string }>(OPEN_SHIFT, tenantId, registerId)?.shift_id ?? null;
}
