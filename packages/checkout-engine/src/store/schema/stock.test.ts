/*
 * Tests that `stock_on_hand` stays equal to the sum of the journal. Movements are inserted as text
 * quantities, the journal's trigger adds them up in thousandths, and `RECOUNT_STOCK_ON_HAND` has
 * to reach the same figures from the journal alone. Refused and rolled-back movements must leave
 * no trace in the sum.
 */
import { openTestDatabase } from '@kavru/tests/support/database';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, test } from 'vitest';
import { withTransaction } from '../transaction.ts';
import { RECOUNT_STOCK_ON_HAND } from './stock.ts';

const ON_HAND = 'SELECT product_id, on_hand_milli FROM stock_on_hand ORDER BY product_id';

test('every quantity text counts in the stock on hand, and a recount gives the same', () => {
  const { db } = openTestDatabase();
  // Digits past the third are cut, not rounded: '0.0009' counts 0 and '-1.9999' counts -1999. In
  // the short forms '.5' gives 500 and '+1.25' gives 1250, together 1750.
  const quantities: [product: string, texts: string[], onHand: number][] = [
    ['below zero', ['-1.500'], -1500],
    ['back above', ['-1.500', '2.000'], 500],
    ['less than one', ['-0.250'], -250],
    ['no decimals', ['12', '-2'], 10_000],
    ['short decimals', ['.5', '+1.25'], 1750],
    ['more than three decimals', ['0.0009', '-1.9999'], -1999],
    ['sums that floats get wrong', ['0.100', '0.200', '-0.300'], 0],
    ['a large store', ['999999999.999', '0.001'], 1_000_000_000_000],
  ];
  for (const [product, texts] of quantities) {
    // Each insert fires the trigger; from the second text on, it adds to the product's existing
    // row.
    for (const text of texts) {
      insertRow(db, 'stock_movement', { product_id: product, quantity_delta: text, reason: 'count' });
    }
  }
  // Plain `<` matches SQLite's default byte order for these ASCII names; a locale-aware sort might
  // not.
  const expected = quantities
    .map(([product_id, , on_hand_milli]) => ({ product_id, on_hand_milli }))
    .sort((a, b) => (a.product_id < b.product_id ? -1 : 1));
  expect(db.all(ON_HAND)).toEqual(expected);

  // A wrong figure in every row makes sure that the recount really rewrites them. It deletes
  // before it inserts, hence the transaction.
  db.run('UPDATE stock_on_hand SET on_hand_milli = 7');
  withTransaction(db, () => db.exec(RECOUNT_STOCK_ON_HAND));
  expect(db.all(ON_HAND)).toEqual(expected);
});

test('a movement that is refused or rolled back leaves the stock on hand alone', () => {
  const { db } = openTestDatabase();
  const move = (movement: string, reason: string) =>
    insertRow(db, 'stock_movement', {
      movement_id: movement,
      product_id: 'coffee',
      quantity_delta: '1.000',
      reason,
    });
  move('first', 'receipt');
  // SQLite reports a repeated primary key as a UNIQUE failure.
  expect(() => move('first', 'receipt')).toThrow(/UNIQUE/);
  // 'theft' is in no version's list of reasons.
  expect(() => move('second', 'theft')).toThrow(/CHECK/);
  expect(() =>
    withTransaction(db, () => {
      // This insert succeeds and the trigger counts it, so only the rollback can bring the sum
      // from 2000 back to 1000.
      move('third', 'receipt');
      throw new Error('printer on fire');
    }),
  ).toThrow('printer on fire');
  expect(db.all(ON_HAND)).toEqual([{ product_id: 'coffee', on_hand_milli: 1000 }]);
});
