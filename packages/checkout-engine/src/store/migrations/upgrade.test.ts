import { type StoredAuditChainRow, verifyAuditChain } from '@kavru/domain/audit-chain';
import { insertRow } from '@kavru/tests/support/rows';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { connect } from '../connection.ts';
import type { Connection } from '../db.ts';
import { MIGRATIONS, SCHEMA_VERSION } from './migration-list.ts';
import { runMigrations } from './run-migrations.ts';

let db: Connection;

beforeEach(() => {
  db = connect(':memory:');
  db.exec('PRAGMA foreign_keys = ON');
});

afterEach(() => db.close());

function upgradeTo(latest: number): void {
  const known = MIGRATIONS.filter(({ version }) => version <= latest);
  runMigrations(db, undefined, known);
}

test('the audit trail of earlier years is linked without a gap, for each till on its own', () => {
  upgradeTo(35);
  const lengths = { 'till 1': 1001, 'till 2': 1 };
  for (const [device, length] of Object.entries(lengths)) {
    for (let number = 0; number < length; number += 1) {
      insertRow(db, 'audit_event', { device_id: device, detail: number % 2 ? null : `{"n":${number}}` });
    }
  }
  upgradeTo(SCHEMA_VERSION);
  for (const [device, length] of Object.entries(lengths)) {
    const rows = db.all<StoredAuditChainRow>(
      `SELECT seq, audit_id AS auditId, tenant_id AS tenantId, device_id AS deviceId, staff_id AS staffId, action,
         subject_type AS subjectType, subject_id AS subjectId, detail, occurred_at AS occurredAt,
         prev_hash AS prevHash, hash
       FROM audit_event WHERE device_id = ? ORDER BY rowid`,
      device,
    );
    expect(verifyAuditChain(rows)).toEqual({ verifiedThrough: length, breaks: [] });
  }
});

test('stock requests keep their lines when their table is replaced', () => {
  upgradeTo(41);
  insertRow(db, 'stock_transfer_request', { request_id: 'request', direction: 'out', status: 'pending' });
  insertRow(db, 'stock_transfer_request_line', { request_id: 'request' });
  upgradeTo(SCHEMA_VERSION);
  db.run("UPDATE stock_transfer_request SET status = 'rejected'");
  expect(db.all('PRAGMA foreign_key_check')).toEqual([]);
  expect(() => db.run('DELETE FROM stock_transfer_request')).toThrow('FOREIGN KEY');
});

test('earlier payments keep their order when new means of payment come', () => {
  upgradeTo(62);
  insertRow(db, 'sale', { sale_id: 'sale' });
  insertRow(db, 'tender', { rowid: 9, tender_id: 'second', sale_id: 'sale', method: 'cash' });
  insertRow(db, 'tender', { rowid: 4, tender_id: 'first', sale_id: 'sale', method: 'credit' });
  upgradeTo(SCHEMA_VERSION);
  for (const method of ['cheque', 'bank_transfer', 'loyalty', 'mobile_money']) {
    insertRow(db, 'tender', { tender_id: method, sale_id: 'sale', method });
  }
  const tenders = db.all<{ tender_id: string }>('SELECT tender_id FROM tender ORDER BY rowid');
  expect(tenders.map((tender) => tender.tender_id)).toEqual([
    'first',
    'second',
    'cheque',
    'bank_transfer',
    'loyalty',
    'mobile_money',
  ]);
  expect(() => insertRow(db, 'tender', { sale_id: 'sale', method: 'shells' })).toThrow('CHECK');
});

test('roles made before some actions needed a permission still allow them', () => {
  upgradeTo(73);
  const kept = ['loyalty.redeem', 'stock.receive', 'stock.adjust', 'serial.adjust', 'customer.group_pricing'];
  for (const permissions of ['["no.such.right",7,"stock.adjust"]', '{}', 'not JSON']) {
    insertRow(db, 'staff_role', { status: 'active', permissions });
  }
  upgradeTo(SCHEMA_VERSION);
  for (const role of db.all<{ permissions: string }>('SELECT permissions FROM staff_role')) {
    expect(JSON.parse(role.permissions).sort()).toEqual([...kept].sort());
  }
});

test('data from before the schema was numbered is repaired, or refused when it cannot be', () => {
  upgradeTo(17);
  db.exec('ALTER TABLE staff DROP COLUMN totp_secret; PRAGMA user_version = 0');
  upgradeTo(SCHEMA_VERSION);
  expect(db.all('SELECT totp_secret FROM staff')).toEqual([]);

  db.exec('DROP TABLE audit_event; CREATE TABLE audit_event (tenant_id TEXT); PRAGMA user_version = 0');
  expect(() => upgradeTo(SCHEMA_VERSION)).toThrow(
    'table audit_event is missing primary-key column audit_id; cannot be repaired in place',
  );
});

test('a change of staff that tills share raises the revision, unless the statement sets it', () => {
  upgradeTo(SCHEMA_VERSION);
  insertRow(db, 'staff', { display_name: 'Amina', role: 'cashier' });
  const revisionAfter = (change: string) => {
    db.exec(`UPDATE staff SET ${change}`);
    return db.get('SELECT staff_rev FROM staff');
  };
  expect(revisionAfter('failed_pin_attempts = 3')).toEqual({ staff_rev: 1 });
  expect(revisionAfter("display_name = 'Amina'")).toEqual({ staff_rev: 2 });
  expect(revisionAfter("role_id = 'baker'")).toEqual({ staff_rev: 3 });
  expect(revisionAfter("pin_hash = 'new', staff_rev = 7")).toEqual({ staff_rev: 7 });
});
