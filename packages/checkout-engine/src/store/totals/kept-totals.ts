import type { Connection } from '../db.ts';
import { StorageFullError, withTransaction } from '../transaction.ts';

/**
 * Sums of a journal that are kept ready, because no request may add up a history that only grows. Like the speed
 * indexes they carry no schema version: every file gets them when it is opened, and their trigger goes on counting
 * whoever writes the journal.
 */
export interface KeptTotals {
  table: string;
  /** It counts the rows that are added. Whoever changes or deletes one has to recount. */
  trigger: string;
  /**
   * The SQL that makes them, counts what there is and ends with the trigger. TEMP ones live in memory, as long as the
   * connection.
   */
  make(kind: 'TEMP' | ''): string;
}

const DEFINITIONS = 'SELECT sql FROM sqlite_master WHERE name IN (?, ?)';

/** Another release may have had other columns, or counted otherwise: then the totals are made anew. */
function areKept(db: Connection, { table, trigger, make }: KeptTotals): boolean {
  const stored = db.all<{ sql: string }>(DEFINITIONS, table, trigger);
  return stored.length === 2 && stored.every(({ sql }) => make('').includes(sql.replace('CREATE ', '')));
}

/** Has them counted anew by the next `ensureTotals`, even if the power goes before it. */
export function outdateTotals(db: Connection, { trigger }: KeptTotals): void {
  db.exec(`DROP TRIGGER IF EXISTS ${trigger}`);
}

export function ensureTotals(db: Connection, totals: KeptTotals): void {
  const { table, trigger, make } = totals;
  if (areKept(db, totals)) return;
  try {
    withTransaction(db, () => {
      // Another process may have opened the file at the same time and been first.
      if (areKept(db, totals)) return;
      db.exec(`DROP TRIGGER IF EXISTS ${trigger}; DROP TABLE IF EXISTS ${table}; ${make('')}`);
    });
  } catch (error) {
    // A full disk must not keep the till from opening, nor from selling once there is room again.
    if (!(error instanceof StorageFullError)) throw error;
    withTransaction(db, () => db.exec(make('TEMP')));
  }
}
