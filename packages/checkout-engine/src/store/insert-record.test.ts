import { openTestDatabase } from '@kavru/tests/support/database';
import { expect, it } from 'vitest';
import { insertRecord, upsertRecord } from './insert-record.ts';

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

it('stores a record under its own names, whatever the one before it had', () => {
  const { db } = openTestDatabase();
  const supplier = { tenantId: 't', displayName: 'Atlas', createdAt: '2026-01-01' };
  insertRecord(db, 'supplier', { ...supplier, supplierId: 's1', phone: '0522' });
  insertRecord(db, 'supplier', { ...supplier, supplierId: 's2', openingBalance: '10' });
  insertRecord(db, 'supplier', { ...supplier, supplierId: 's3' });
  expect(db.all('SELECT phone, opening_balance FROM supplier ORDER BY supplier_id')).toEqual([
    { phone: '0522', opening_balance: null },
    { phone: null, opening_balance: '10' },
    { phone: null, opening_balance: null },
  ]);
});

it('writes every field over the row that has the key, but for those that stay as first written', () => {
  const { db } = openTestDatabase();
  const first = {
    supplierId: 's',
    tenantId: 't',
    displayName: 'Atlas',
    phone: '0522',
    createdAt: '2026-01-01',
  };
  const next = { ...first, tenantId: 'other', displayName: 'Rif', phone: null, createdAt: '2026-02-02' };
  insertRecord(db, 'supplier', { ...first, openingBalance: '10' });
  upsertRecord(db, 'supplier', 'supplierId', next, ['createdAt']);
  upsertRecord(db, 'supplier', 'supplierId', { ...next, supplierId: 's2' }, ['createdAt']);
  expect(
    db.all(
      'SELECT tenant_id, display_name, phone, created_at, opening_balance FROM supplier ORDER BY supplier_id',
    ),
  ).toEqual([
    { tenant_id: 't', display_name: 'Rif', phone: null, created_at: '2026-01-01', opening_balance: '10' },
    { tenant_id: 'other', display_name: 'Rif', phone: null, created_at: '2026-02-02', opening_balance: null },
  ]);
});
