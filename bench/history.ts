import type { Connection } from '@kavru/checkout-engine/store/db';
import { type BenchShop, reopen, saleOf } from './shop.ts';

const RANDOM_REST = `'-4' || substr(lower(hex(randomblob(2))), 2) || '-a' || substr(lower(hex(randomblob(2))), 2) ||
  '-' || lower(hex(randomblob(6)))`;

/** A version-4 UUID, made by the database. */
const NEW_ID = `lower(hex(randomblob(4)) || '-' || hex(randomblob(2))) || ${RANDOM_REST}`;

/** A sale's identifier is random; those of its rows begin with the time of the sale. */
const JOURNAL_ID = `printf('%08x', ((unixepoch() - ago * 86400) * 1000 + abs(random() % 36000000)) >> 16) || '-' ||
  lower(hex(randomblob(2))) || ${RANDOM_REST}`;
const ROW_ID = `substr(past.journal_id, 1, 13) || ${RANDOM_REST}`;

/** Only while the past is written: the shop is opened again afterwards, with the till's own settings. */
const FAST = 'PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF; PRAGMA cache_size = -4000000';

/** One sale of one day of the past, beside the sale of today that it repeats. */
const PAST_SALES = `
  CREATE TEMP TABLE past AS
    WITH RECURSIVE day (ago) AS (SELECT 1 UNION ALL SELECT ago + 1 FROM day WHERE ago < @days)
    SELECT s.sale_id AS today, ${NEW_ID} AS id, ${JOURNAL_ID} AS journal_id, ago,
      (SELECT count(*) FROM sale) + row_number() OVER (ORDER BY ago DESC, s.posted_at) AS number
    FROM day CROSS JOIN sale s;`;

/** What stands in the past's rows instead of today's. Every other column is copied. */
const CHANGED: Record<string, Record<string, string>> = {
  sale: {
    sale_id: 'past.id',
    checkout_id: NEW_ID,
    business_date: "date(t.business_date, '-' || ago || ' days')",
    posted_at: daysAgo('posted_at'),
    receipt_number: "printf('T-%06d', number)",
  },
  sale_line: { line_id: ROW_ID, sale_id: 'past.id' },
  tender: { tender_id: ROW_ID, sale_id: 'past.id' },
  cash_movement: {
    movement_id: ROW_ID,
    sale_id: 'past.id',
    shift_id: "'shift of ' || ago",
    occurred_at: daysAgo('occurred_at'),
  },
  stock_movement: { movement_id: ROW_ID, sale_id: 'past.id', occurred_at: daysAgo('occurred_at') },
  print_job: { print_job_id: ROW_ID, sale_id: 'past.id', created_at: daysAgo('created_at') },
  audit_event: {
    audit_id: ROW_ID,
    subject_id: 'past.id',
    occurred_at: daysAgo('occurred_at'),
    seq: '(SELECT max(seq) FROM audit_event) + number',
    hash: 'lower(hex(randomblob(32)))',
  },
  outbox: {
    event_id: ROW_ID,
    aggregate_id: 'past.id',
    created_at: daysAgo('created_at'),
    local_sequence: '(SELECT max(local_sequence) FROM outbox) + number',
    // The cloud has it. Nothing that is measured reads it, and it would be almost half of the file.
    payload_json: "'{}'",
    status: "'accepted'",
  },
};

const NUMBERS_GO_ON = `
  UPDATE document_counter SET last_number = (SELECT max(number) FROM past);
  UPDATE device_sequence SET next_sequence = (SELECT max(local_sequence) + 1 FROM outbox);`;

/**
 * Gives the shop a past: a day of real sales, repeated for as many days back. Every row passes the same triggers
 * and indexes as if it had been sold.
 */
export function sellForDays(shop: BenchShop, salesPerDay: number, daysBack: number): BenchShop {
  const { db, engine } = shop;
  for (let sale = 0; sale < salesPerDay; sale += 1) engine.checkout(saleOf(shop));
  if (daysBack > 0) {
    db.exec(FAST);
    db.exec('BEGIN');
    db.run(PAST_SALES, { days: daysBack });
    for (const table of Object.keys(CHANGED)) repeatRows(db, table);
    db.exec(NUMBERS_GO_ON);
    db.exec('COMMIT');
  }
  db.close();
  return reopen(shop);
}

function repeatRows(db: Connection, table: string): void {
  const changed = CHANGED[table]!;
  const columns = db.all<{ name: string }>(`PRAGMA table_info(${table})`).map(({ name }) => name);
  const values = columns.map((column) => changed[column] ?? `t.${column}`);
  const sale = ['sale_id', 'aggregate_id', 'subject_id'].find((column) => columns.includes(column));
  // The past comes first in the join, so that the rows lie in the order in which they would have been sold.
  db.run(
    `INSERT INTO ${table} (${columns})
      SELECT ${values} FROM past CROSS JOIN ${table} t ON t.${sale} = past.today`,
  );
}

function daysAgo(column: string): string {
  return `strftime('%Y-%m-%dT%H:%M:%fZ', t.${column}, '-' || ago || ' days')`;
}
