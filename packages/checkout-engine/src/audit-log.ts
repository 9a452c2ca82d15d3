import {
  AUDIT_GENESIS_HASH,
  type AuditChainCheck,
  auditChainHash,
  verifyAuditChain as checkChain,
  type StoredAuditChainRow,
} from '@kavru/domain/audit-chain';
import { newJournalId } from '@kavru/domain/ids-and-hashes';
import type { AuditEntry } from './context-types.ts';
import { listLimit } from './input-rules.ts';
import { enqueueOutboxEvent } from './outbox.ts';
import type { Db } from './store/db.ts';
import { insertRecord } from './store/insert-record.ts';
import { withTransaction } from './store/transaction.ts';

const CHAIN_TAIL = `SELECT seq, hash FROM audit_event
  WHERE device_id = ? AND seq IS NOT NULL ORDER BY seq DESC LIMIT 1`;

/**
 * Adds a row to the device's audit chain and gives its id. Inside a caller's transaction the row commits or
 * vanishes with the change that it reports; otherwise it is a transaction of its own.
 */
export function insertAuditEvent(db: Db, entry: AuditEntry): string {
  const auditId = newJournalId();
  const append = () => appendToChain(db, auditId, entry);
  if (db.inTransaction) append();
  else withTransaction(db, append);
  return auditId;
}

function appendToChain(db: Db, auditId: string, entry: AuditEntry): void {
  const tail = db.get<{ seq: number; hash: string }>(CHAIN_TAIL, entry.deviceId);
  const prevHash = tail?.hash ?? AUDIT_GENESIS_HASH;
  const row = {
    seq: (tail?.seq ?? 0) + 1,
    auditId,
    tenantId: entry.tenantId,
    deviceId: entry.deviceId,
    staffId: entry.staffId,
    action: entry.action,
    subjectType: entry.subjectType,
    subjectId: entry.subjectId,
    detail: entry.detail === undefined ? null : JSON.stringify(entry.detail),
    occurredAt: entry.occurredAt ?? new Date().toISOString(),
  };
  insertRecord(db, 'audit_event', { ...row, prevHash, hash: auditChainHash(prevHash, row) });
}

// On the way to the cloud

const BATCH_ROWS = 200;

const CHAIN_COLUMNS = `seq, audit_id AS auditId, tenant_id AS tenantId, device_id AS deviceId, staff_id AS staffId,
  action, subject_type AS subjectType, subject_id AS subjectId, detail, occurred_at AS occurredAt,
  prev_hash AS prevHash, hash`;

const QUEUED_UP_TO = 'SELECT batched_seq FROM audit_sync_state WHERE device_id = ?';

const ROWS_TO_QUEUE = `SELECT ${CHAIN_COLUMNS} FROM audit_event
  WHERE device_id = ? AND tenant_id = ? AND seq > ? ORDER BY seq LIMIT ${BATCH_ROWS}`;

const SET_QUEUED_UP_TO = `INSERT INTO audit_sync_state (device_id, batched_seq) VALUES (?, ?)
  ON CONFLICT (device_id) DO UPDATE SET batched_seq = excluded.batched_seq`;

/**
 * Queues the rows that the cloud has not been told yet, batch by batch, and gives the number of batches.
 * Each batch is a transaction of its own, so this is never called inside one.
 */
export function enqueueAuditBatches(db: Db, tenantId: string, deviceId: string, maxBatches = 50): number {
  let queued = 0;
  while (queued < maxBatches && withTransaction(db, () => enqueueBatchInTx(db, tenantId, deviceId))) queued++;
  return queued;
}

function enqueueBatchInTx(db: Db, tenantId: string, deviceId: string): boolean {
  const cursor = db.get<{ batched_seq: number }>(QUEUED_UP_TO, deviceId)?.batched_seq ?? 0;
  const rows = db.all<StoredAuditChainRow>(ROWS_TO_QUEUE, deviceId, tenantId, cursor);
  const first = rows[0];
  const last = rows.at(-1);
  if (!first || !last) return false;
  enqueueOutboxEvent(db, {
    tenantId,
    deviceId,
    aggregateId: newJournalId(),
    eventType: 'audit.batch',
    payload: { auditBatch: { fromSeq: first.seq, toSeq: last.seq, entries: rows.map(toBatchEntry) } },
    occurredAt: new Date().toISOString(),
  });
  db.run(SET_QUEUED_UP_TO, deviceId, last.seq);
  return true;
}

/** Tenant and device stand once on the event's envelope. The detail stays the text that the hash covers. */
function toBatchEntry({ tenantId: _tenantId, deviceId: _deviceId, ...entry }: StoredAuditChainRow) {
  return entry;
}

// Reading

const DEVICE_CHAIN = `SELECT ${CHAIN_COLUMNS} FROM audit_event
  WHERE device_id = ? AND seq IS NOT NULL ORDER BY seq`;

export interface AuditChainReport extends AuditChainCheck {
  /** How many rows were checked. */
  count: number;
}

export function verifyAuditChain(db: Db, deviceId: string): AuditChainReport {
  const rows = db.all<StoredAuditChainRow>(DEVICE_CHAIN, deviceId);
  return { count: rows.length, ...checkChain(rows) };
}

export interface AuditRecord {
  auditId: string;
  staffId: string | null;
  action: string;
  subjectType: string;
  subjectId: string;
  detail: unknown;
  occurredAt: string;
}

const LATEST_EVENTS = `SELECT audit_id AS auditId, staff_id AS staffId, action, subject_type AS subjectType,
    subject_id AS subjectId, detail, occurred_at AS occurredAt
  FROM audit_event WHERE tenant_id = ? ORDER BY occurred_at DESC, rowid DESC LIMIT ?`;

/** The tenant's trail, newest first. */
export function listAuditEvents(db: Db, tenantId: string, options: { limit?: number } = {}): AuditRecord[] {
  return db
    .all<AuditRecord & { detail: string | null }>(
      LATEST_EVENTS,
      tenantId,
      listLimit(options.limit, 100, 1000),
    )
    .map((row) => ({ ...row, detail: row.detail === null ? null : JSON.parse(row.detail) }));
}
