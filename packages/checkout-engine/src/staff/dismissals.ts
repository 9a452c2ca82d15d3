import type { Db } from '../store/db.ts';
import type { StaffRow } from './staff-row.ts';

// Whoever is let go at one till must not get in again because another till changed the account meanwhile.

const REMEMBER = `INSERT INTO staff_dismissal (staff_id, staff_rev) SELECT staff_id, staff_rev FROM staff WHERE staff_id = ?
  ON CONFLICT (staff_id) DO UPDATE SET staff_rev = excluded.staff_rev`;

/** Right after the account was closed here, in the same transaction. */
export function rememberDismissal(db: Db, staffId: string): void {
  db.run(REMEMBER, staffId);
}

const DISMISSED_IN = 'SELECT staff_rev AS revision FROM staff_dismissal WHERE staff_id = ?';

/** Whether the account was closed at this till, and the cloud has not confirmed it yet. */
export function isDismissalPending(db: Db, row: StaffRow): boolean {
  const revision = db.get<{ revision: number }>(DISMISSED_IN, row.staff_id)?.revision ?? 0;
  return row.active === 0 && revision > row.staff_synced_rev;
}

const CLOSE = 'UPDATE staff SET active = 0 WHERE staff_id = ?';

/** The cloud's newer state of the account has just been stored. Closing it on top of that becomes a change of its own. */
export function dismissAgain(db: Db, staffId: string): void {
  db.run(CLOSE, staffId);
  rememberDismissal(db, staffId);
}
