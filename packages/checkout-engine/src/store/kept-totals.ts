import type { Connection } from './db.ts';
import { StorageFullError, withTransaction } from './transaction.ts';

/**
 * Sums of a journal that are kept ready, because no request may add up a history that only grows. Like the speed
 * indexes they carry no schema version: every file gets them when it is opened, and their trigger goes on counting
 * whoever writes the journal.
 */
export interface KeptTotals {
  /** As long as this trigger stands, the totals are right. */
  trigger: string;
  /** The SQL that makes them and counts what there is. TEMP ones live in memory, as long as the connection. */
  make(kind: 'TEMP' | ''): string;
}

const HAS_TRIGGER = "SELECT 1 FROM sqlite_master WHERE type = 'trigger' AND name = ?";

export function ensureTotals(db: Connection, { trigger, make }: KeptTotals): void {
  if (db.get(HAS_TRIGGER, trigger)) return;
  try {
    withTransaction(db, () => {
      // Another process may have opened the file at the same time and been first.
      if (!db.get(HAS_TRIGGER, trigger)) db.exec(make(''));
    });
  } catch (error) {
    // A full disk must not keep the till from opening, nor from selling once there is room again.
    if (!(error instanceof StorageFullError)) throw error;
    withTransaction(db, () => db.exec(make('TEMP')));
  }
}
