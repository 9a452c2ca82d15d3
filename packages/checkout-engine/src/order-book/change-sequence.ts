import type { Db } from '../store/db.ts';

const NEXT_VALUE = `INSERT INTO cafe_change_counter (tenant_id, last_seq) VALUES (?, 1)
  ON CONFLICT (tenant_id) DO UPDATE SET last_seq = last_seq + 1 RETURNING last_seq`;

/**
 * Stamps a change that kitchen screens and the other tills must learn of: they ask for what is above the last value
 * they saw. Only inside the transaction of that change.
 */
export function nextChangeSeq(db: Db, tenantId: string): number {
  return db.get<{ last_seq: number }>(NEXT_VALUE, tenantId)!.last_seq;
}

const LAST_SEQ = 'SELECT last_seq AS seq FROM cafe_change_counter WHERE tenant_id = ?';

export function lastChangeSeq(db: Db, tenantId: string): number {
  return db.get<{ seq: number }>(LAST_SEQ, tenantId)?.seq ?? 0;
}
