import type { Connection } from './db.ts';
import { isDiskFull } from './transaction.ts';

/**
 * Makes a table that, like the speed indexes, carries no schema version: every file gets it when it is opened.
 * `definition` begins with its name.
 */
export function ensureUnversionedTable(db: Connection, definition: string, tidyUp = () => {}): void {
  const table = `TABLE IF NOT EXISTS ${definition}`;
  try {
    db.exec(`CREATE ${table}`);
    tidyUp();
  } catch (error) {
    // A full disk must not keep the till from opening.
    if (!isDiskFull(error)) throw error;
    db.exec(`CREATE TEMP ${table}`);
  }
}
