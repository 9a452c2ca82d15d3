import { connect } from '../connection.ts';
import type { Connection } from '../db.ts';
import { ALL_TABLES } from '../schema/all-tables.ts';
import { columnsIn, createIndexSql, createTableSql } from '../schema/table.ts';
import { tableSql } from './table-changes.ts';

export const BASELINE_VERSION = 17;

interface ColumnInfo {
  name: string;
  type: string;
  mandatory: number;
  standard: string | null;
  key: number;
}

const COLUMNS_OF = `
  SELECT name, type, "notnull" AS mandatory, dflt_value AS standard, pk AS key FROM pragma_table_info(?) ORDER BY cid`;

/**
 * The first numbered schema. Databases older than the numbering have most of its tables already, some of them
 * without their later columns; these are repaired first, the rest is created.
 */
export function baseline(db: Connection): void {
  const tables = ALL_TABLES.filter((table) => columnsIn(table, BASELINE_VERSION));
  const schema = tables.flatMap((table) => [
    createTableSql(table.name, columnsIn(table, BASELINE_VERSION) ?? []),
    ...(table.indexes[BASELINE_VERSION] ?? []).map(createIndexSql),
  ]);
  const reference = connect(':memory:');
  try {
    for (const statement of schema) reference.exec(statement);
    for (const { name } of tables) if (tableSql(db, name)) repairTable(db, reference, name);
  } finally {
    reference.close();
  }
  for (const statement of schema) db.exec(statement);
}

function repairTable(db: Connection, reference: Connection, table: string): void {
  const present = new Set(db.all<ColumnInfo>(COLUMNS_OF, table).map((column) => column.name));
  for (const column of reference.all<ColumnInfo>(COLUMNS_OF, table)) {
    if (present.has(column.name)) continue;
    if (column.key > 0) {
      throw new Error(
        `table ${table} is missing primary-key column ${column.name}; cannot be repaired in place`,
      );
    }
    if (column.mandatory && column.standard === null) {
      throw new Error(
        `table ${table} is missing NOT NULL column ${column.name} with no default; cannot be added in place`,
      );
    }
    const standard = column.standard === null ? '' : ` DEFAULT ${column.standard}`;
    const mandatory = column.mandatory ? ' NOT NULL' : '';
    db.exec(`ALTER TABLE ${table} ADD COLUMN "${column.name}" ${column.type}${standard}${mandatory}`);
  }
}
