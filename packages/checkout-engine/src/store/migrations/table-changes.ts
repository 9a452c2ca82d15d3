import type { Connection, Db } from '../db.ts';
import { createTableSql, type Remade } from '../schema/table.ts';

/*
 * Changes to tables that already hold rows. They work on the table as it stands in the file, which software
 * of another year may have written, and never on what this software would write today. Each leaves a table
 * alone that already has what the change brings.
 */

export function columnNames(db: Db, table: string): string[] {
  return db
    .all<{ name: string }>('SELECT name FROM pragma_table_info(?) ORDER BY cid', table)
    .map((column) => column.name);
}

/** The CREATE text kept in the file, or nothing for a table that does not exist. */
export function tableSql(db: Db, table: string): string | undefined {
  return db.get<{ sql: string }>("SELECT sql FROM sqlite_master WHERE type = 'table' AND name = ?", table)
    ?.sql;
}

export function addMissingColumns(db: Connection, table: string, columns: readonly string[]): void {
  const present = new Set(columnNames(db, table));
  for (const column of columns) {
    if (!present.has(column.split(/\s/, 1)[0]!)) db.exec(`ALTER TABLE ${table} ADD COLUMN ${column}`);
  }
}

/** Adds values to the list that a column's CHECK allows. */
export function widenValues(
  db: Connection,
  version: number,
  table: string,
  column: string,
  values: readonly string[],
): void {
  const clause = new RegExp(
    `\\b(${column}\\s+TEXT\\s+NOT\\s+NULL\\s+CHECK\\s*\\(\\s*${column}\\s+IN\\s*\\()([^)]*)(\\)\\s*\\))`,
    'i',
  );
  rewriteTable(db, version, table, (sql) =>
    sql.replace(clause, (unchanged, head: string, list: string, tail: string) => {
      const missing = values.map((value) => `'${value}'`).filter((value) => !list.includes(value));
      return missing.length === 0 ? unchanged : `${head}${[list.trim(), ...missing].join(', ')}${tail}`;
    }),
  );
}

/**
 * SQLite cannot change a constraint in place: the table is made anew from its own text as `rewrite` returns it.
 * A text that comes back unchanged leaves the table as it is.
 */
export function rewriteTable(
  db: Connection,
  version: number,
  table: string,
  rewrite: (sql: string) => string,
): void {
  const sql = tableSql(db, table);
  const rewritten = sql === undefined ? undefined : rewrite(sql);
  if (rewritten === undefined || rewritten === sql) return;
  const head = new RegExp(`^CREATE\\s+TABLE\\s+(?:IF\\s+NOT\\s+EXISTS\\s+)?"?${table}"?(?=[\\s(])`, 'i');
  const columns = columnNames(db, table);
  replaceTable(db, version, table, {
    createSql: rewritten.replace(head, `CREATE TABLE ${temporaryName(table, version)}`),
    columns,
    values: columns,
  });
}

/** Makes the table anew with another list of columns. */
export function remakeTable(db: Connection, version: number, table: string, remade: Remade): void {
  const present = new Set(columnNames(db, table));
  if (present.size === 0 || (remade.unlessColumn !== undefined && present.has(remade.unlessColumn))) return;
  const filled = new Map(Object.entries(remade.filledWith));
  const columns = remade.columns
    .map((column) => column.split(/[\s(]/, 1)[0]!)
    .filter((name) => present.has(name) || filled.has(name));
  replaceTable(db, version, table, {
    createSql: createTableSql(temporaryName(table, version), remade.columns),
    columns,
    values: columns.map((name) => (present.has(name) ? name : filled.get(name)!)),
  });
}

function temporaryName(table: string, version: number): string {
  return `${table}_v${version}`;
}

/** Rows keep their `rowid`: many readers return them in the order in which they were written. */
function replaceTable(
  db: Connection,
  version: number,
  table: string,
  next: { createSql: string; columns: readonly string[]; values: readonly string[] },
): void {
  const temporary = temporaryName(table, version);
  const kept = db.all<{ sql: string }>(
    `SELECT sql FROM sqlite_master
     WHERE tbl_name = ? AND type IN ('index', 'trigger') AND sql IS NOT NULL ORDER BY type, name`,
    table,
  );
  db.exec(next.createSql);
  db.exec(
    `INSERT INTO ${temporary} (rowid, ${next.columns.join(', ')})
     SELECT rowid, ${next.values.join(', ')} FROM ${table}`,
  );
  db.exec(`DROP TABLE ${table}`);
  db.exec(`ALTER TABLE ${temporary} RENAME TO ${table}`);
  for (const { sql } of kept) db.exec(sql);
}
