/*
 * Inserts a row for each value in the domain's lists and reads the column back in insertion order.
 * A value that the schema refuses or alters fails the test.
 */
import { TENDER_METHODS } from '@kavru/domain/payment-methods';
import { PROMOTION_KINDS } from '@kavru/domain/promotion-rules';
import { openTestDatabase } from '@kavru/tests/support/database';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, test } from 'vitest';

test.each([
  ['tender', 'method', TENDER_METHODS, { sale_id: 'sale' }],
  ['promotion', 'kind', PROMOTION_KINDS, { target_kind: 'all' }],
])('the store takes every %s.%s that the till offers', (table, column, values, row) => {
  const { db } = openTestDatabase();
  // The tender rows name this sale; the promotion rows do not use it.
  insertRow(db, 'sale', { sale_id: 'sale' });
  for (const value of values) insertRow(db, table, { ...row, [column]: value });
  expect(db.all(`SELECT ${column} FROM ${table} ORDER BY rowid`)).toEqual(
    values.map((value) => ({ [column]: value })),
  );
});
