import { instantOfChange } from '../change-instants.ts';
import { enqueueOutboxEvent } from '../outbox.ts';
import type { Db } from '../store/db.ts';
import { TELLS_OF_CUSTOMER } from '../store/speed-indexes.ts';
import { withTransaction } from '../store/transaction.ts';
import type { LedgerEntryRow } from './credit-ledger.ts';
import { UnknownCustomerError } from './errors.ts';

// The cloud keeps a copy of every customer and of every ledger entry but the credit sales, which travel with
// their sale. All functions here but the catch-up run inside the transaction of the change that they report.

/** A customer as the cloud and the tenant's other tills learn them. */
export interface CustomerSnapshot {
  customerId: string;
  displayName: string;
  phone: string | null;
  creditCeiling: string | null;
  active: boolean;
  createdAt: string;
  snapshotAt: string;
  /** Both are absent as long as nobody decided about a group; null means that the customer is in none. */
  groupId?: string | null;
  groupSetAt?: string;
}

interface ProfileRow {
  customerId: string;
  displayName: string;
  phone: string | null;
  creditCeiling: string | null;
  active: number;
  createdAt: string;
  groupId: string | null;
  groupSetAt: string | null;
}

const PROFILE = `SELECT customer_id AS customerId, display_name AS displayName, phone,
    credit_ceiling AS creditCeiling, active, created_at AS createdAt,
    group_id AS groupId, group_set_at AS groupSetAt
  FROM customer WHERE customer_id = ?`;

export function customerSyncSnapshot(
  db: Db,
  customerId: string,
  snapshotAt: string = new Date().toISOString(),
): CustomerSnapshot {
  const row = db.get<ProfileRow>(PROFILE, customerId);
  if (!row) throw new UnknownCustomerError(`customer ${customerId} not found`);
  const { groupId, groupSetAt, ...profile } = row;
  return {
    ...profile,
    active: row.active === 1,
    snapshotAt,
    ...(groupSetAt !== null && { groupId, groupSetAt }),
  };
}

const MARK_PROFILE = `INSERT INTO customer_sync_mark (customer_id, profile_enqueued_at) VALUES (?, ?)
  ON CONFLICT (customer_id) DO NOTHING`;

/** Says that the cloud knows the customer. The first instant stays. */
export function markProfileSent(db: Db, customerId: string, at: string): void {
  db.run(MARK_PROFILE, customerId, at);
}

const LAST_FROM_DIRECTORY = 'SELECT dir_snapshot_at AS at FROM customer WHERE customer_id = ?';
const LAST_SENT = `SELECT payload_json ->> '$.customer.snapshotAt' AS at FROM outbox
  WHERE aggregate_id = ? AND ${TELLS_OF_CUSTOMER} AND event_type = 'customer.upserted' AND status <> 'quarantined'
  ORDER BY rowid DESC LIMIT 1`;

/** Later than every profile of the customer that the cloud and the other tills can have. */
function instantOfProfile(db: Db, customerId: string): string {
  const known = [LAST_FROM_DIRECTORY, LAST_SENT].map((sql) => db.get<{ at: string | null }>(sql, customerId));
  return instantOfChange(...known.map((row) => row?.at));
}

/**
 * Sends the customer as they are now. Whoever changes a profile calls this in the same transaction: until the
 * cloud has the event, its directory leaves the profile on this till alone.
 */
export function enqueueCustomerProfile(db: Db, tenantId: string, deviceId: string, customerId: string): void {
  const now = new Date().toISOString();
  enqueueOutboxEvent(db, {
    tenantId,
    deviceId,
    aggregateId: customerId,
    eventType: 'customer.upserted',
    payload: { customer: customerSyncSnapshot(db, customerId, instantOfProfile(db, customerId)) },
    occurredAt: now,
  });
  markProfileSent(db, customerId, now);
}

const PROFILE_WAS_SENT = 'SELECT 1 FROM customer_sync_mark WHERE customer_id = ?';

/** For events that name a customer: the cloud has to know them first. */
export function ensureCustomerProfileQueued(
  db: Db,
  tenantId: string,
  deviceId: string,
  customerId: string,
): void {
  if (!db.get(PROFILE_WAS_SENT, customerId)) enqueueCustomerProfile(db, tenantId, deviceId, customerId);
}

const ENTRY_WAS_SENT = 'SELECT 1 FROM ledger_sync_mark WHERE entry_id = ?';
const ENTRY = `SELECT entry_id AS entryId, customer_id AS customerId, kind, amount, staff_id AS staffId, note,
    occurred_at AS occurredAt, payment_method AS paymentMethod, reference
  FROM customer_ledger_entry WHERE entry_id = ?`;
const MARK_ENTRY = 'INSERT INTO ledger_sync_mark (entry_id, enqueued_at) VALUES (?, ?)';

/** Sends a ledger entry, once. */
export function enqueueLedgerEntry(db: Db, tenantId: string, deviceId: string, entryId: string): void {
  if (db.get(ENTRY_WAS_SENT, entryId)) return;
  const row = db.get<Omit<LedgerEntryRow, 'saleId'>>(ENTRY, entryId);
  if (!row || row.kind === 'credit_sale') return;
  ensureCustomerProfileQueued(db, tenantId, deviceId, row.customerId);
  const { paymentMethod, reference, ...entry } = row;
  enqueueOutboxEvent(db, {
    tenantId,
    deviceId,
    aggregateId: entryId,
    eventType: 'customer.ledger_entry',
    payload: {
      entry: { ...entry, ...(paymentMethod && { paymentMethod }), ...(reference && { reference }) },
    },
    occurredAt: row.occurredAt,
  });
  db.run(MARK_ENTRY, entryId, new Date().toISOString());
}

export interface CustomerBackfill {
  profiles: number;
  entries: number;
  alreadyDone: boolean;
}

const BACKFILL_DONE = 'SELECT 1 FROM customer_sync_backfill WHERE id = 1';
const SET_BACKFILL_DONE = 'INSERT INTO customer_sync_backfill (id, done_at) VALUES (1, ?)';
const UNSENT_CUSTOMERS = `SELECT customer_id AS id FROM customer
  WHERE tenant_id = ? AND customer_id NOT IN (SELECT customer_id FROM customer_sync_mark)
  ORDER BY created_at, rowid`;
const UNSENT_ENTRIES = `SELECT entry_id AS id FROM customer_ledger_entry
  WHERE tenant_id = ? AND kind <> 'credit_sale' AND entry_id NOT IN (SELECT entry_id FROM ledger_sync_mark)
  ORDER BY occurred_at, rowid`;

/**
 * Sends the customers and entries that are older than this exchange with the cloud. It happens once for the whole
 * database; every later call costs a single look-up.
 */
export function backfillCustomerSync(db: Db, tenantId: string, deviceId: string): CustomerBackfill {
  if (db.get(BACKFILL_DONE)) return { profiles: 0, entries: 0, alreadyDone: true };
  return withTransaction(db, () => {
    const customers = db.all<{ id: string }>(UNSENT_CUSTOMERS, tenantId);
    for (const { id } of customers) enqueueCustomerProfile(db, tenantId, deviceId, id);
    const entries = db.all<{ id: string }>(UNSENT_ENTRIES, tenantId);
    for (const { id } of entries) enqueueLedgerEntry(db, tenantId, deviceId, id);
    db.run(SET_BACKFILL_DONE, new Date().toISOString());
    return { profiles: customers.length, entries: entries.length, alreadyDone: false };
  });
}
