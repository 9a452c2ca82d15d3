/*
 * Guards the CHECK list of `tender.method`, which grows over several schema versions, against
 * falling behind `TENDER_METHODS`.
 */
import { TENDER_METHODS } from '@kavru/domain/payment-methods';
import { openTestDatabase } from '@kavru/tests/support/database';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, test } from 'vitest';

test('the store takes every way to pay that the till offers', () => {
  const { db } = openTestDatabase();
  insertRow(db, 'sale', { sale_id: 'sale' });
  for (const method of TENDER_METHODS) insertRow(db, 'tender', { sale_id: 'sale', method });
  // `rowid` follows the order of insertion, so the rows line up with the list.
  expect(db.all('SELECT method FROM tender ORDER BY rowid')).toEqual(
    TENDER_METHODS.map((method) => ({ method })),
  );
});
