/*
 * Proves that upgrading an old database keeps what it holds. Each test builds an in-memory
 * database at an older schema version, writes rows as they could stand then, runs the remaining
 * migrations and compares the tables with expected rows. Some tests then insert values that the
 * newest schema must accept; these inserts have no expectation, because a refused one throws and
 * fails the test. The version passed to `databaseAt` matters: it must lie before the migration
 * under test, or the old rows would never pass through it.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { afterEach, expect, test } from 'vitest';
import { connect } from '../connection.ts';
import type { Connection } from '../db.ts';
import { MIGRATIONS, SCHEMA_VERSION } from '../migrations/migration-list.ts';
import { runMigrations } from '../migrations/run-migrations.ts';

/**
 * Filled by each test that opens a database and emptied after it, so that a failed expectation
 * leaves no connection open.
 */
const open: Connection[] = [];
afterEach(() => {
  // `splice(0)` empties the list while handing over its content, so no connection is closed a
  // second time after the next test.
  for (const db of open.splice(0)) db.close();
});

function databaseAt(version: number): Connection {
  const db = connect(':memory:');
  open.push(db);
  // Makes SQLite enforce references, both for the rows a test inserts and for the upgrade that
  // follows. Parents must therefore be inserted before their children.
  db.exec('PRAGMA foreign_keys = ON');
  upgradeTo(db, version);
  return db;
}

function upgradeTo(db: Connection, latest: number): void {
  // Cutting the list off at a version stops the upgrade there, so one database can be taken up in
  // stages with rows written in between.
  const known = MIGRATIONS.filter(({ version }) => version <= latest);
  runMigrations(db, undefined, known);
}

test('the stock journal keeps its rows and their order, and each counts once', () => {
  // Not `databaseAt`, since the old table has to exist before the first migration runs.
  const db = connect(':memory:');
  open.push(db);
  // As a till from before the numbered schema wrote it.
  db.exec(`create table "stock_movement"(movement_id TEXT PRIMARY KEY, tenant_id TEXT NOT NULL,
    outlet_id TEXT NOT NULL, product_id TEXT NOT NULL, quantity_delta TEXT NOT NULL, reason TEXT NOT NULL
    check(reason in('sale','return','receipt','count','waste','damage')),
    sale_id TEXT, staff_id TEXT, unit_cost TEXT, supplier_id TEXT, note TEXT, occurred_at TEXT NOT NULL)`);
  // The NOT NULL columns left out here, such as tenant_id and occurred_at, are left to
  // `insertRow`.
  const move = (movement: string, quantity: string, reason: string, more: Record<string, string> = {}) =>
    insertRow(db, 'stock_movement', {
      movement_id: movement,
      product_id: 'milk',
      quantity_delta: quantity,
      reason,
      ...more,
    });
  const onHand = () => db.all('SELECT product_id, on_hand_milli FROM stock_on_hand');

  move('lost', '100.000', 'receipt');
  move('z', '10.000', 'receipt');
  // Leaves 'z' as the only row, with rowid 2. A migration that copied the rows without their
  // rowids would number it 1, and the last comparison would show it.
  db.run("DELETE FROM stock_movement WHERE movement_id = 'lost'");
  upgradeTo(db, 31);
  // The first table's check refuses 'supplier_return' and it has no document_id or lot_id, so this
  // insert works only once the upgrade to 31 has changed the table. The reasons 'opening',
  // 'transfer_out' and 'recipe' further down test later stages in the same way.
  move('y', '-2.500', 'supplier_return', { document_id: 'return', lot_id: 'lot' });
  upgradeTo(db, 32);
  // 10.000 - 2.500 = 7.500, in thousandths 7500. Had 'z' been counted twice, it would be 17500;
  // with the deleted row, 107500.
  expect(onHand()).toEqual([{ product_id: 'milk', on_hand_milli: 7500 }]);
  move('x', '1.000', 'opening');
  upgradeTo(db, 35);
  expect(onHand()).toEqual([{ product_id: 'milk', on_hand_milli: 8500 }]);
  move('w', '-3.000', 'transfer_out');
  upgradeTo(db, SCHEMA_VERSION);
  // 8500 - 3000: the total must survive the remaining migrations without earlier movements being
  // added again.
  expect(onHand()).toEqual([{ product_id: 'milk', on_hand_milli: 5500 }]);
  move('v', '-0.200', 'recipe');
  expect(onHand()).toEqual([{ product_id: 'milk', on_hand_milli: 5300 }]);

  expect(db.all('SELECT rowid, movement_id, document_id, lot_id FROM stock_movement ORDER BY rowid')).toEqual(
    [
      { rowid: 2, movement_id: 'z', document_id: null, lot_id: null },
      { rowid: 3, movement_id: 'y', document_id: 'return', lot_id: 'lot' },
      { rowid: 4, movement_id: 'x', document_id: null, lot_id: null },
      { rowid: 5, movement_id: 'w', document_id: null, lot_id: null },
      { rowid: 6, movement_id: 'v', document_id: null, lot_id: null },
    ],
  );
  // Rebuilding a table in SQLite drops its indexes, so each must have been created again. The
  // condition on sql leaves out the one SQLite makes itself for the primary key.
  const indexes = db.all<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'index' AND tbl_name = 'stock_movement' AND sql IS NOT NULL ORDER BY name",
  );
  expect(indexes.map(({ name }) => name)).toEqual([
    'idx_stock_movement_document',
    'idx_stock_movement_lot',
    'idx_stock_movement_product_time',
    'idx_stock_movement_time',
  ]);
});

test('a transfer received before transfers came in parts has its one receipt', () => {
  // One version before receipts get their own tables, so that the data step of 37 finds these
  // rows.
  const db = databaseAt(36);
  const receivedAt = '2026-03-02T09:00:00.000Z';
  // All three transfers can share one number because the unique index covers only direction 'out'.
  const transfer = (id: string, status: string, received: boolean) =>
    insertRow(db, 'stock_transfer', {
      transfer_id: id,
      direction: 'in',
      number: 'TR-000001',
      status,
      received_at: received ? receivedAt : null,
      receive_reason: received ? 'one bottle broken' : null,
    });
  const line = (id: string, transferId: string, more: Record<string, string>) =>
    insertRow(db, 'stock_transfer_line', {
      line_id: id,
      transfer_id: transferId,
      quantity: '3.000',
      ...more,
    });
  transfer('here', 'partially_received', true);
  line('a', 'here', { quantity_received: '2.000', in_movement_id: 'movement', unit_cost: '4.0000' });
  // Without a quantity_received, this line must get no receipt line, although its transfer does
  // get a receipt.
  line('b', 'here', {});
  transfer('elsewhere', 'received', true);
  line('c', 'elsewhere', { quantity_received: '3.000', quantity_damaged: '1.000' });
  // No received_at, so no receipt is made and the status stays as it is.
  transfer('on its way', 'sent', false);

  upgradeTo(db, SCHEMA_VERSION);

  expect(db.all('SELECT transfer_id, status FROM stock_transfer ORDER BY rowid')).toEqual([
    { transfer_id: 'here', status: 'received' },
    { transfer_id: 'elsewhere', status: 'received' },
    { transfer_id: 'on its way', status: 'sent' },
  ]);
  // 'here' counts as local because its line 'a' has an in_movement_id; the line of 'elsewhere' has
  // none.
  expect(
    db.all(`SELECT receipt_id, transfer_id, received_at, business_date, reason, final, local
      FROM stock_transfer_receipt ORDER BY rowid`),
  ).toEqual(
    ['here', 'elsewhere'].map((id) => ({
      receipt_id: id,
      transfer_id: id,
      received_at: receivedAt,
      business_date: '2026-03-02',
      reason: 'one bottle broken',
      final: 1,
      local: id === 'here' ? 1 : 0,
    })),
  );
  // Line 'a' had no damaged quantity, which becomes '0.000', as the new column may not be null.
  expect(
    db.all(`SELECT receipt_id, line_id, quantity_received, quantity_damaged, unit_cost, in_movement_id
      FROM stock_transfer_receipt_line ORDER BY line_id`),
  ).toEqual([
    {
      receipt_id: 'here',
      line_id: 'a',
      quantity_received: '2.000',
      quantity_damaged: '0.000',
      unit_cost: '4.0000',
      in_movement_id: 'movement',
    },
    {
      receipt_id: 'elsewhere',
      line_id: 'c',
      quantity_received: '3.000',
      quantity_damaged: '1.000',
      unit_cost: null,
      in_movement_id: null,
    },
  ]);
});

test('print jobs remember whether anything may have come out of the printer', () => {
  const db = databaseAt(44);
  // The third value is only expected, never inserted. Attempts decide it for failed jobs: 3 give 1
  // and none give 0, while a queued job with 2 and a cancelled one with 1 stay at 0.
  const jobs: [status: string, attempts: number, reached: number][] = [
    ['queued', 2, 0],
    ['printed', 1, 1],
    ['failed', 0, 0],
    ['failed', 3, 1],
    ['cancelled', 1, 0],
  ];
  for (const [status, attempts] of jobs) {
    insertRow(db, 'print_queue', { document_kind: 'labels', copy: 'duplicate', status, attempts });
  }
  upgradeTo(db, SCHEMA_VERSION);
  expect(db.all('SELECT status, attempts, reached_printer, destination FROM print_queue')).toEqual(
    jobs.map(([status, attempts, reached_printer]) => ({
      status,
      attempts,
      reached_printer,
      destination: 'receipt',
    })),
  );
  insertRow(db, 'print_queue', { document_kind: 'kitchen_ticket', copy: 'original', status: 'queued' });
});

test('a café that was open before the dashboard existed reports its last 92 days', () => {
  const db = databaseAt(49);
  // A day in UTC, cut from the ISO text: 86,400,000 milliseconds make one day.
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);
  // One day on either side of the limit of 92, so that only the first order may be reported.
  for (const [order, days] of [
    ['recent', 91],
    ['old', 93],
  ] as const) {
    insertRow(db, 'cafe_order', {
      order_id: order,
      order_number: days,
      business_date: daysAgo(days),
      mode: 'sur_place',
      payment: 'now',
      status: 'paid',
    });
    insertRow(db, 'kitchen_ticket', {
      ticket_id: `ticket of ${order}`,
      order_id: order,
      station: 'bar',
      kind: 'new',
      ack_source: 'kds',
    });
    // Two lines of the same sale, which must still be reported as one sale.
    for (const line of [1, 2]) {
      insertRow(db, 'sale_line_recipe', {
        line_id: `${order} ${line}`,
        sale_id: `sale of ${order}`,
        business_date: daysAgo(days),
      });
    }
  }

  upgradeTo(db, SCHEMA_VERSION);

  expect(db.all('SELECT kind, id FROM cafe_cloud_dirty ORDER BY rowid')).toEqual([
    { kind: 'ticket', id: 'ticket of recent' },
    { kind: 'sale', id: 'sale of recent' },
  ]);
  expect(db.get('SELECT id, facts_since FROM cafe_cloud_state')).toEqual({ id: 1, facts_since: daysAgo(92) });
  // Tickets are acknowledged at the till, too, and orders change in more ways than before.
  db.run("UPDATE kitchen_ticket SET ack_source = 'till'");
  // The index serves as the revision, so the three rows get 0, 1 and 2.
  for (const [revision, operation] of ['add', 'transfer', 'comp'].entries()) {
    insertRow(db, 'cafe_order_revision', {
      revision,
      kind: 'modified',
      operation,
      request_id: operation,
    });
  }
});
