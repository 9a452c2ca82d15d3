import type { Db, SqlValue } from '@kavru/checkout-engine/store/db';

// What the store's tables are like, for whoever copies their rows without knowing them.

export type Row = Record<string, SqlValue>;

export const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/;

export function tablesOf(db: Db): { name: string; hasRowid: number }[] {
  return db.all(`SELECT name, NOT wr AS hasRowid FROM pragma_table_list
    WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite%' ORDER BY name`);
}

const KEY_COLUMNS = `SELECT DISTINCT c.name FROM pragma_index_list(?) i, pragma_index_info(i.name) c WHERE i."unique"`;

/** Those that stand in the primary key or in another unique index. */
export function keyColumnsOf(db: Db, table: string): string[] {
  return db.all<{ name: string }>(KEY_COLUMNS, table).map(({ name }) => name);
}

export function valuesOf(rows: readonly Row[], columns: readonly string[]): string[] {
  return rows.flatMap((row) => columns.map((column) => String(row[column])));
}

/** The identifiers that stand anywhere in the store, or only those that are part of a key. */
export function idsIn(db: Db, where: 'anywhere' | 'keys' = 'anywhere'): Set<string> {
  const values = tablesOf(db).flatMap(({ name }) => {
    const rows = db.all<Row>(`SELECT * FROM "${name}"`);
    return valuesOf(rows, where === 'keys' ? keyColumnsOf(db, name) : Object.keys(rows[0] ?? {}));
  });
  return new Set(values.filter((value) => UUID.test(value)));
}

/** How a journal's identifier begins at that time. */
export function journalPrefix(timeMs: number): string {
  return timeMs.toString(16).padStart(12, '0').slice(0, 8);
}
