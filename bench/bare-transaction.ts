/*
 * Makes a yardstick for a change to the database. The change is really carried out once, while
 * temporary triggers note the rows that it inserts or updates, and from these notes come plain
 * statements against twin tables. Each call of `run` executes them in one transaction and returns
 * the time of that alone. The round counter gives every call new keys, so it can be repeated on
 * the same twins.
 */
import type { Connection, SqlValue } from '@kavru/checkout-engine/store/db';
import { newId, newJournalId } from '@kavru/domain/ids-and-hashes';
import { OwnTime } from './comparison.ts';
import { idsIn, journalPrefix, keyColumnsOf, type Row, tablesOf, UUID } from './tables.ts';

export interface BareTransaction {
  rows: number;
  run(): OwnTime;
}

interface Written {
  table: string;
  row: Row;
  isNew: boolean;
}

let twinsMade = 0;

/**
 * A transaction that does nothing but write as many rows as `change` does, its triggers included: the same new rows
 * under new keys, and one update for each row that it changes. They go to twins of its tables, with the same columns
 * and indexes in the same database.
 */
export function bareTransaction(db: Connection, change: () => unknown): BareTransaction {
  // Read before the change, so that the ids it creates are missing here and get renewed, while
  // references to older rows stay.
  const known = idsIn(db);
  const startedAt = journalPrefix(Date.now());
  const written = rowsWrittenBy(db, change);
  const twin = `bare${++twinsMade}_`;
  for (const table of new Set(written.map(({ table }) => table))) copyTable(db, table, twin);

  const writes = written.map(({ table, row, isNew }) => {
    const columns = Object.keys(row);
    const insert = `INSERT INTO "${twin}${table}" (${columns}) VALUES (${columns.map(() => '?')})`;
    const keys = keyColumnsOf(db, table);
    if (isNew) return { sql: insert, cells: Object.entries(row), keys };
    // An updated row is put into its twin now, outside the measured time, so that each round's
    // UPDATE finds it.
    db.run(insert, ...Object.values(row));
    const found = keys.map((key) => `${key} IS ?`).join(' AND ');
    const sql = `UPDATE "${twin}${table}" SET writes = writes + 1 WHERE ${found}`;
    return { sql, cells: keys.map((key): [string, SqlValue] => [key, row[key]!]), keys: [] };
  });

  let round = 0;
  function run(): OwnTime {
    round += 1;
    const ids = new Map<string, string>();
    const renewed = (value: SqlValue, counts: boolean): SqlValue => {
      // With 12 writes, the number 40 becomes 52 in the first round and 64 in the second. A text
      // gets the round appended: A7 becomes A71.
      if (counts) return typeof value === 'number' ? value + round * writes.length : `${value}${round}`;
      if (typeof value !== 'string' || !UUID.test(value) || known.has(value)) return value;
      const isJournals = value >= startedAt && value.slice(0, 8) <= journalPrefix(Date.now());
      // The map lasts for one round: an id that occurs in several rows gets the same replacement
      // in all of them.
      if (!ids.has(value)) ids.set(value, isJournals ? newJournalId() : newId());
      return ids.get(value)!;
    };
    // Worked out before the clock starts, so making ids is not counted.
    const values = writes.map(({ cells, keys }) =>
      cells.map(([column, value]) => renewed(value, keys.includes(column) && /seq|number/.test(column))),
    );
    const start = performance.now();
    db.run('BEGIN IMMEDIATE');
    for (const [place, { sql }] of writes.entries()) db.run(sql, ...values[place]!);
    db.run('COMMIT');
    return new OwnTime(performance.now() - start);
  }
  return { rows: writes.length, run };
}

/** A row that is written twice counts once. A table without row ids is found by its key. */
function rowsWrittenBy(db: Connection, change: () => unknown): Written[] {
  const tables = tablesOf(db).map(({ name, hasRowid }) => ({
    name,
    keyOf: (row: string) =>
      `json_array(${(hasRowid ? ['rowid'] : keyColumnsOf(db, name)).map((column) => `${row}.${column}`)})`,
  }));
  const triggers = tables.flatMap((table) =>
    ['INSERT', 'UPDATE'].map((event) => ({ ...table, event, trigger: `watch_${event}_${table.name}` })),
  );
  db.exec('CREATE TEMP TABLE written (name, key, isNew)');
  for (const { name, keyOf, event, trigger } of triggers) {
    db.exec(`CREATE TEMP TRIGGER ${trigger} AFTER ${event} ON "${name}"
      BEGIN INSERT INTO written VALUES ('${name}', ${keyOf('NEW')}, ${event === 'INSERT'}); END`);
  }
  change();
  // A row inserted and then updated stays new, thanks to `max`. The order is that of each row's
  // first write.
  const notes = db.all<{ name: string; key: string; isNew: number }>(
    'SELECT name, key, max(isNew) AS isNew FROM written GROUP BY name, key ORDER BY min(rowid)',
  );
  db.exec(`${triggers.map(({ trigger }) => `DROP TRIGGER ${trigger};`).join('')} DROP TABLE written`);
  return notes.map(({ name, key, isNew }) => {
    const { keyOf } = tables.find((table) => table.name === name)!;
    const row = db.get<Row>(`SELECT * FROM "${name}" t WHERE ${keyOf('t')} = ?`, key)!;
    return { table: name, row, isNew: isNew === 1 };
  });
}

/**
 * Descending, 'table' comes before 'index', which needs its table. Indexes that SQLite makes
 * itself have no SQL and come with the table.
 */
const DEFINITIONS = `SELECT sql FROM sqlite_master
  WHERE tbl_name = ? AND type IN ('table', 'index') AND sql IS NOT NULL ORDER BY type DESC`;

/** Without its references: looking them up is no part of writing. */
function copyTable(db: Connection, table: string, twin: string): void {
  for (const { sql } of db.all<{ sql: string }>(DEFINITIONS, table)) {
    // An index gets the prefix twice: `CREATE INDEX day ON sale` becomes `CREATE INDEX bare1_day
    // ON bare1_sale`.
    db.exec(
      sql
        .replace(/^(CREATE (?:UNIQUE )?(?:TABLE|INDEX) "?)/, `$1${twin}`)
        .replace(/^(CREATE (?:UNIQUE )?INDEX \S+\s+ON "?)/, `$1${twin}`)
        .replace(/(,\s*FOREIGN KEY \([^)]*\))?\s+REFERENCES "?\w+"?\s*\([^)]*\)/g, ''),
    );
  }
  // Added after the indexes, so none of them covers the column that the updates change.
  db.exec(`ALTER TABLE "${twin}${table}" ADD COLUMN writes INTEGER DEFAULT 0`);
}
