import type { Connection, SqlValue } from '@kavru/checkout-engine/store/db';
import { newId } from '@kavru/domain/ids-and-hashes';

interface Column {
  name: string;
  type: string;
  notnull: number;
  dflt_value: string | null;
  pk: number;
}

/**
 * Writes a row of which the test names only what it is about; every other required column gets a stand-in:
 * a new id for the key, zero for the rest. For rows whose own operation is not what is tested.
 */
export function insertRow(db: Connection, table: string, values: Record<string, SqlValue>): void {
  const row = { ...values };
  for (const column of db.all<Column>(`PRAGMA table_info("${table}")`)) {
    const required = column.pk > 0 || (column.notnull === 1 && column.dflt_value === null);
    if (!required || column.name in row) continue;
    if (column.type === 'INTEGER') row[column.name] = 0;
    else row[column.name] = column.pk > 0 ? newId() : '0';
  }
  const names = Object.keys(row);
  db.run(
    `INSERT INTO "${table}" (${names.join(', ')}) VALUES (${names.map((name) => `@${name}`).join(', ')})`,
    row,
  );
}

/** All rows of all tables: equal before and after says that nothing at all was written. */
export function everyRow(db: Connection): Record<string, unknown[]> {
  const tables = db.all<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'");
  return Object.fromEntries(tables.map(({ name }) => [name, db.all(`SELECT * FROM "${name}"`)]));
}

export function countRows(db: Connection, table: string): number {
  return db.get<{ n: number }>(`SELECT count(*) AS n FROM "${table}"`)!.n;
}
