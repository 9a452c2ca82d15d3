import type { Connection, Db } from '@kavru/checkout-engine/store/db';
import { ALL_KEPT_TOTALS } from '@kavru/checkout-engine/store/totals/all-kept-totals';
import { outdateTotals } from '@kavru/checkout-engine/store/totals/kept-totals';
import { OUTBOX_OUTCOMES } from '@kavru/checkout-engine/store/totals/outbox-outcomes';
import { idsIn, journalPrefix, keyColumnsOf, type Row, tablesOf, UUID, valuesOf } from './tables.ts';

// Trading for a year would take half an hour. So one day is traded, and the database repeats whatever rows it left,
// through the same triggers and indexes: under new identifiers, later dates and higher numbers.

export const DAY_MS = 86_400_000;

/** Only while the past is written: the shop is opened again afterwards, with the till's own settings. */
const FAST = `PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA foreign_keys = OFF;
  PRAGMA cache_size = -1000000`;

/** No day uses up more of any sequence. */
const PER_DAY = 10_000;
const SEQUENCE = /^(local_sequence|change_seq|repl_seq)$/;
const DOCUMENT_NUMBER = /^(receipt_|credit_note_)?number$/;

/** What stands in a column that the general rules do not fit. */
const SPECIAL: Record<string, string> = {
  'audit_event.seq': `seq + @day * ${PER_DAY}`,
  // The cloud has it. Nothing that is measured reads it, and it would be almost half of the file.
  'outbox.payload_json': "'{}'",
};

const COUNTERS = {
  document_counter: 'last_number',
  purchasing_counter: 'last_number',
  device_sequence: 'next_sequence',
  cafe_change_counter: 'last_seq',
};

/** Their triggers write them. */
const TOTALS = new Set(ALL_KEPT_TOTALS.flatMap(({ tables }) => tables));

export interface TradedDay {
  startMs: number;
  /** For each table, the statement that writes its rows once more. */
  inserts: string[];
}

/** Watches a day that begins at `startMs` and ends before midnight, UTC. */
export function recordDay(db: Db, startMs: number, trade: () => void): TradedDay {
  const lastRowOf = (table: string) =>
    db.get<{ last: number }>(`SELECT coalesce(max(rowid), 0) AS last FROM "${table}"`)!.last;
  const known = idsIn(db);
  const before = tablesOf(db)
    .filter(({ name, hasRowid }) => hasRowid && !TOTALS.has(name))
    .map(({ name }) => ({ name, first: lastRowOf(name) + 1 }));
  trade();

  const born = new Set([...idsIn(db, 'keys')].filter((id) => !known.has(id)));
  const date = dateOf(startMs);
  const inserts = before.flatMap(({ name, first }) => {
    const source = `FROM "${name}" WHERE rowid BETWEEN ${first} AND ${lastRowOf(name)}`;
    const rows = db.all<Row>(`SELECT * ${source}`);
    // The others are counters and settings, which are there once for all days.
    if (!valuesOf(rows, keyColumnsOf(db, name)).some((key) => born.has(key) || key === date)) return [];
    const columns = Object.keys(rows[0]!);
    const copies = columns.map((column) => {
      const values = valuesOf(rows, [column]);
      if (SEQUENCE.test(column)) return `${column} + @day * ${PER_DAY}`;
      if (DOCUMENT_NUMBER.test(column))
        return `rtrim(${column}, '0123456789') || (rowid + @day * ${PER_DAY})`;
      if (values.some((value) => UUID.test(value) && born.has(value))) return newIdIn(column, startMs);
      if (values.some((value) => value.includes(date))) return `replace(${column}, '${date}', @date)`;
      return `"${column}"`;
    });
    const values = columns.map((column, place) => SPECIAL[`${name}.${column}`] ?? copies[place]);
    return `INSERT INTO "${name}" ("${columns.join('", "')}") SELECT ${values} ${source}`;
  });
  return { startMs, inserts };
}

/** It ends with the number of its day, as no real one does. A journal's also begins with that day's time. */
function newIdIn(column: string, startMs: number): string {
  const inJournal = `${column} BETWEEN '${journalPrefix(startMs)}' AND '${journalPrefix(startMs + DAY_MS)}'`;
  return `iif(${inJournal}, @time, substr(${column}, 1, 6)) || substr(${column}, 7, 26) || @mark || substr(${column}, 37)`;
}

/**
 * Writes the days from `first` to `last`, counted from the recorded one, of which there may be several parts. The
 * connection is of no further use then.
 */
export function repeatDay(db: Connection, parts: TradedDay[], first: number, last: number): void {
  db.exec(FAST);
  db.exec('BEGIN');
  const { startMs } = parts[0]!;
  const inserts = parts.flatMap((part) => part.inserts);
  for (let day = first; day <= last; day += 1) {
    const at = startMs + day * DAY_MS;
    const [time, mark] = [journalPrefix(at).slice(0, 6), String(day).padStart(4, 'x')];
    for (const insert of inserts) db.run(insert, { day: BigInt(day), date: dateOf(at), time, mark });
    // The cloud has heard of everything.
    db.run('DELETE FROM cafe_cloud_dirty');
  }
  for (const [table, column] of Object.entries(COUNTERS)) {
    db.run(`UPDATE ${table} SET ${column} = ${column} + ?`, BigInt(last * PER_DAY));
  }
  // The copied events were never pending.
  outdateTotals(db, OUTBOX_OUTCOMES);
  db.exec('COMMIT');
  db.close();
}

export function dateOf(timeMs: number): string {
  return new Date(timeMs).toISOString().slice(0, 10);
}
