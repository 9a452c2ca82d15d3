import type { Connection } from './db.ts';
import { unlessDiskFull } from './transaction.ts';

/**
 * Makes a table that, like the speed indexes, carries no schema version: every file gets it when it is opened.
 * `definition` begins with its name.
 */
export function ensureUnversionedTable(db: Connection, definition: string, tidyUp = () => {}): void {
  const table = `TABLE IF NOT EXISTS ${definition}`;
  unlessDiskFull(
    () => {
      db.exec(`CREATE ${table}`);
      tidyUp();
    },
    () => db.exec(`CREATE TEMP ${table}`),
  );
}
