/*
 * Gives each purchasing document a readable number from a running counter per tenant and kind.
 */
import type { Db } from '../store/db.ts';

const PREFIXES = { purchase_order: 'BC', receipt: 'BR', invoice: 'FF', payment: 'PF', return: 'RF' } as const;
const DIGITS = 6;

/**
 * The first draw inserts 1; a later one meets the conflict and adds 1, so a single statement both
 * counts and reads.
 */
const DRAW = `INSERT INTO purchasing_counter (tenant_id, kind, last_number) VALUES (?, ?, 1)
  ON CONFLICT (tenant_id, kind) DO UPDATE SET last_number = last_number + 1 RETURNING last_number AS drawn`;

/** Inside the document's transaction, so that a posting that fails leaves no gap. */
export function nextNumber(db: Db, tenantId: string, kind: keyof typeof PREFIXES): string {
  return documentNumber(PREFIXES[kind], db.get<{ drawn: number }>(DRAW, tenantId, kind)!.drawn);
}

/**
 * BC and 42 give BC-000042; a number beyond six digits is not cut.
 */
export function documentNumber(prefix: string, drawn: number): string {
  return `${prefix}-${String(drawn).padStart(DIGITS, '0')}`;
}
