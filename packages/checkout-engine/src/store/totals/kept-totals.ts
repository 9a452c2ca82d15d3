import type { Connection } from '../db.ts';
import { StorageFullError, withTransaction } from '../transaction.ts';

/**
 * Sums of a journal that are kept ready, because no request may add up a history that only grows. Like the speed
 * indexes they carry no schema version: every file gets them when it is opened, and their triggers go on
 * counting whoever writes the journal.
 */
export interface KeptTotals {
  tables: readonly string[];
  /** They count the rows that are added. Whoever changes or deletes one has to recount. */
  triggers: readonly string[];
  /**
   * The SQL that makes them, counts what there is and ends with the triggers. TEMP ones live in memory, as long as the
   * connection.
   */
  make(kind: 'TEMP' | ''): string;
}

const DEFINITIONS = 'SELECT sql FROM sqlite_master WHERE name IN (SELECT value FROM json_each(?))';

/** Another release may have had other columns, or counted otherwise: then the totals are made anew. */
function areKept(db: Connection, { tables, triggers, make }: KeptTotals): boolean {
  const names = [...tables, ...triggers];
  const stored = db.all<{ sql: string }>(DEFINITIONS, JSON.stringify(names));
  return (
    stored.length === names.length && stored.every(({ sql }) => make('').includes(sql.replace('CREATE ', '')))
  );
}

/** Has them counted anew by the next `ensureTotals`, even if the power goes before it. */
export function outdateTotals(db: Connection, { triggers }: KeptTotals): void {
  for (const trigger of triggers) db.exec(`DROP TRIGGER IF EXISTS ${trigger}`);
}

export function ensureTotals(db: Connection, totals: KeptTotals): void {
  const { tables, make } = totals;
  if (areKept(db, totals)) return;
  try {
    withTransaction(db, () => {
      // Another process may have opened the file at the same time and been first.
      if (areKept(db, totals)) return;
      outdateTotals(db, totals);
      for (const table of tables) db.exec(`DROP TABLE IF EXISTS ${table}`);
      db.exec(make(''));
    });
  } catch (error) {
    // A full disk must not keep the till from opening, nor from selling once there is room again.
    if (!(error instanceof StorageFullError)) throw error;
    withTransaction(db, () => db.exec(make('TEMP')));
  }
}
