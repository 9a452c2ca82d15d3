import { openTestDatabase } from '@kavru/tests/support/database';
import { expect, it } from 'vitest';
import { insertRecord } from './insert-record.ts';

it('refuses a field that the store would forget, and a name that is more than a name', () => {
  const { db } = openTestDatabase();
  const supplier = { supplierId: 's', tenantId: 't', displayName: 'Atlas', createdAt: '2026-01-01' };
  insertRecord(db, 'supplier', supplier);
  expect(db.get('SELECT display_name FROM supplier')).toEqual({ display_name: 'Atlas' });

  const another = { ...supplier, supplierId: 's2' };
  expect(() => insertRecord(db, 'supplier', { ...another, iban: 'MA64' })).toThrow('no column named iban');
  expect(() => insertRecord(db, 'supplier', { ...another, 'phone) --': null })).toThrow(
    'no names for supplier',
  );
});
