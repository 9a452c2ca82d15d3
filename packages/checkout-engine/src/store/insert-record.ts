import type { Db, SqlValue } from './db.ts';

const NAME = /^[a-z][A-Za-z0-9]*$/;

/**
 * Stores a record as a new row. The columns are the record's own names (`dueDate` is `due_date`), so a new field cannot
 * be forgotten in a list: the database refuses one that has no column.
 */
export function insertRecord(db: Db, table: string, record: Readonly<Record<string, SqlValue>>): void {
  const names = Object.keys(record);
  // They become part of the statement. A record that was spread from a request could bring any.
  if (!names.every((name) => NAME.test(name))) throw new Error(`no names for ${table}: ${names}`);
  const columns = names.map((name) => name.replace(/[A-Z]/g, (capital) => `_${capital.toLowerCase()}`));
  db.run(
    `INSERT INTO ${table} (${columns.join()}) VALUES (${names.map((name) => `@${name}`).join()})`,
    record,
  );
}
