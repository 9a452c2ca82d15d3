import { openTestDatabase } from '@kavru/tests/support/database';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, test } from 'vitest';
import type { Connection } from '../db.ts';
import { rewriteTable } from '../migrations/table-changes.ts';
import { openDatabase } from '../open-database.ts';
import { ensureTotals } from './kept-totals.ts';
import { LOT_TOTALS } from './lot-totals.ts';

const move = (db: Connection, lot: string | null, quantity: string) =>
  insertRow(db, 'stock_movement', {
    product_id: 'milk',
    lot_id: lot,
    quantity_delta: quantity,
    reason: 'count',
  });

const left = (db: Connection) =>
  db
    .all<object>('SELECT lot_id, on_hand_milli FROM stock_lot_on_hand ORDER BY lot_id')
    .map((row) => Object.values(row));

test.each([
  ['did not count', ''],
  [
    'counted otherwise',
    `CREATE TRIGGER trg_stock_movement_lot AFTER INSERT ON stock_movement
       BEGIN UPDATE stock_lot_on_hand SET on_hand_milli = 7; END`,
  ],
])('what is left of a lot is right in a file of software that %s, and after an upgrade', (_, trigger) => {
  const { db, path } = openTestDatabase();
  move(db, 'A', '3.000');
  db.exec(`DROP TRIGGER trg_stock_movement_lot; ${trigger}`);
  move(db, 'A', '-0.500');
  move(db, 'B', '1.000');
  move(db, null, '9.000');

  const reopened = openDatabase(path);
  expect(left(reopened)).toEqual([
    ['A', 2500],
    ['B', 1000],
  ]);
  rewriteTable(reopened, 81, 'stock_movement', (sql) =>
    sql.replace("'recipe_return'", "'recipe_return', 'gift'"),
  );
  move(reopened, 'B', '-1.000');
  expect(left(reopened)).toEqual([
    ['A', 2500],
    ['B', 0],
  ]);
  reopened.close();
});

test('a till starts on a file in which other software kept other totals and indexes', () => {
  const { db, path } = openTestDatabase();
  move(db, 'A', '3.000');
  const definitions = (file: Connection) => file.all('SELECT name, sql FROM sqlite_master ORDER BY name');
  const expected = definitions(db);
  db.exec(`DROP TABLE stock_lot_on_hand; CREATE TABLE stock_lot_on_hand (lot_id TEXT PRIMARY KEY, left_over TEXT);
    DROP INDEX idx_cafe_order_recent; CREATE INDEX idx_cafe_order_recent ON cafe_order (status)`);

  const reopened = openDatabase(path);
  expect(left(reopened)).toEqual([['A', 3000]]);
  expect(definitions(reopened)).toEqual(expected);
  reopened.close();
});

test('a year of movements is not counted again at every start', () => {
  const { db, path } = openTestDatabase();
  move(db, 'A', '3.000');
  db.run('UPDATE stock_lot_on_hand SET on_hand_milli = 1');
  const reopened = openDatabase(path);
  expect(left(reopened)).toEqual([['A', 1]]);
  reopened.close();
});

test('a till that opens on a full disk can sell from its lots once there is room', () => {
  const { db } = openTestDatabase();
  db.exec('DROP TRIGGER trg_stock_movement_lot; DROP TABLE stock_lot_on_hand');
  move(db, 'A', '3.000');
  db.exec('VACUUM');
  const { pages } = db.get<{ pages: number }>('SELECT page_count AS pages FROM pragma_page_count')!;
  db.exec(`PRAGMA max_page_count = ${pages}`);
  ensureTotals(db, LOT_TOTALS);
  db.exec('PRAGMA max_page_count = 1000000');
  move(db, 'A', '-1.000');
  expect(left(db)).toEqual([['A', 2000]]);
  expect(db.get("SELECT 1 FROM sqlite_master WHERE name = 'stock_lot_on_hand'")).toBeUndefined();
});
