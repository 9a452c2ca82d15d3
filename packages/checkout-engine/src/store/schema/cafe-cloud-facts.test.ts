/*
 * Exercises the triggers that fill cafe_cloud_dirty. Each test changes orders, tickets, recipes or
 * returns and then compares the marks left behind. Reading the marks also empties the table, so an
 * expectation covers only what happened since the previous one.
 */
import { openTestDatabase } from '@kavru/tests/support/database';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, test } from 'vitest';
import type { Connection } from '../db.ts';

/**
 * The order id doubles as the register, which keeps two orders apart in the unique index on
 * tenant, register, business date and order number.
 */
function insertOrder(db: Connection, orderId: string, replicaOf: string | null): void {
  insertRow(db, 'cafe_order', {
    order_id: orderId,
    register_id: orderId,
    mode: 'emporter',
    payment: 'pickup',
    status: 'open',
    replica_of: replicaOf,
  });
}

/** The marks made since the last call, which takes them away as sending them does. */
function takeMarks(db: Connection): string[] {
  const marks = db.all<{ mark: string }>(
    "SELECT kind || ' ' || id AS mark FROM cafe_cloud_dirty ORDER BY rowid",
  );
  // A mark left here would hide the next one for the same subject, because the triggers do nothing
  // on a conflict.
  db.run('DELETE FROM cafe_cloud_dirty');
  return marks.map(({ mark }) => mark);
}

test('the owner hears of every ticket that this till holds, and of no other', () => {
  const { db } = openTestDatabase();
  insertOrder(db, 'ours', null);
  insertOrder(db, 'theirs', 'other till');
  insertRow(db, 'kitchen_ticket', { ticket_id: 'a', order_id: 'ours', station: 'bar', kind: 'new' });
  insertRow(db, 'kitchen_ticket', { ticket_id: 'b', order_id: 'theirs', station: 'bar', kind: 'new' });
  insertRow(db, 'kitchen_ticket', { ticket_id: 'c', order_id: 'theirs', station: 'cuisine', kind: 'new' });
  expect(takeMarks(db)).toEqual(['ticket a']);

  // screen_seen_at is not among the columns that the update trigger watches.
  db.run("UPDATE kitchen_ticket SET screen_seen_at = 'now'");
  expect(takeMarks(db)).toEqual([]);
  // The trigger goes by the columns named in SET, so even an unchanged value marks the ticket.
  // Tickets b and c are updated too, but their order is still a replica.
  db.run('UPDATE kitchen_ticket SET delivery = delivery');
  expect(takeMarks(db)).toEqual(['ticket a']);

  // Clearing replica_of makes the order this till's own, which marks all its tickets at once.
  db.run("UPDATE cafe_order SET replica_of = NULL WHERE order_id = 'theirs'");
  expect(takeMarks(db)).toEqual(['ticket b', 'ticket c']);
});

test('a sale or return made from recipes is reported again whenever its consumption changes', () => {
  const { db } = openTestDatabase();
  // The rows below name a sale and lines that are never inserted.
  db.exec('PRAGMA foreign_keys = OFF');
  insertRow(db, 'sale_line_recipe', { line_id: 'latte', sale_id: 'sale' });
  expect(takeMarks(db)).toEqual(['sale sale']);
  for (const change of [
    "INSERT INTO sale_line_ingredient (line_id, ingredient_id, per_unit, quantity, seq) VALUES ('latte', 'milk', '0.200', '0.200', 0)",
    "UPDATE sale_line_ingredient SET quantity = '0.300'",
    'DELETE FROM sale_line_ingredient',
    "UPDATE sale_line_recipe SET revised_at = 'now'",
  ]) {
    db.run(change);
    expect(takeMarks(db), change).toEqual(['sale sale']);
  }

  insertRow(db, 'return', { return_id: 'return' });
  // No sale_line_recipe row exists for this line, so the return is not marked.
  insertRow(db, 'return_line', { return_id: 'return', original_line_id: 'a bottle' });
  expect(takeMarks(db)).toEqual([]);
  insertRow(db, 'return_line', { return_id: 'return', original_line_id: 'latte' });
  expect(takeMarks(db)).toEqual(['return return']);
});

test('a mark that still waits never refuses a change, however the change is written', () => {
  const { db } = openTestDatabase();
  insertOrder(db, 'ours', null);
  insertRow(db, 'kitchen_ticket', { ticket_id: 'a', order_id: 'ours', station: 'bar', kind: 'new' });
  insertRow(db, 'sale_line_recipe', { line_id: 'latte', sale_id: 'sale' });

  // The mark from the first insert still waits, so the trigger meets a conflict inside an upsert.
  db.run(`INSERT INTO kitchen_ticket (ticket_id, tenant_id, order_id, revision, station, kind, lines_json, change_seq, created_at)
    SELECT ticket_id, tenant_id, order_id, revision, station, kind, lines_json, 2, created_at FROM kitchen_ticket WHERE true
    ON CONFLICT (ticket_id) DO UPDATE SET delivery = 'sent'`);
  db.run(`INSERT INTO sale_line_recipe SELECT * FROM sale_line_recipe WHERE true
    ON CONFLICT (line_id) DO UPDATE SET revised_at = 'now'`);
  // An OR clause on the outer statement would override an OR IGNORE in the trigger, but not its ON
  // CONFLICT DO NOTHING.
  db.run("UPDATE OR ABORT kitchen_ticket SET ready_at = 'now'");

  expect(db.get('SELECT delivery, ready_at FROM kitchen_ticket')).toEqual({
    delivery: 'sent',
    ready_at: 'now',
  });
  expect(takeMarks(db)).toEqual(['ticket a', 'sale sale']);
});
