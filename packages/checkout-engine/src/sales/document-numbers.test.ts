/*
 * Draws numbers from a real test database, each in a transaction of its own. Both tests share that
 * database, so counters carry on from one draw to the next.
 */
import { openTestDatabase } from '@kavru/tests/support/database';
import { expect, it } from 'vitest';
import { withTransaction } from '../store/transaction.ts';
import { type DocumentKind, nextDocumentNumber } from './document-numbers.ts';

const { db } = openTestDatabase();
const draw = (registerId: string, kind: DocumentKind = 'sale') =>
  withTransaction(db, () => nextDocumentNumber(db, registerId, kind));

it('numbers tickets and credit notes of every register from one, without a gap after a failed sale', () => {
  expect([draw('till 1'), draw('till 1', 'credit_note'), draw('till 2')]).toEqual([
    'T-000001',
    'A-000001',
    'T-000001',
  ]);
  const failingSale = () =>
    withTransaction(db, () => {
      // The number is really drawn here; the error then rolls the counter back to 1, and the next
      // draw gets T-000002 again.
      expect(nextDocumentNumber(db, 'till 1', 'sale')).toBe('T-000002');
      throw new Error('recalled lot');
    });
  expect(failingSale).toThrow('recalled lot');
  expect(draw('till 1')).toBe('T-000002');
});

it('goes on after the millionth ticket', () => {
  // Six digits are a minimum width, so a seventh is not cut off.
  db.run("INSERT INTO document_counter (register_id, kind, last_number) VALUES ('old till', 'sale', 999999)");
  expect(draw('old till')).toBe('T-1000000');
});
