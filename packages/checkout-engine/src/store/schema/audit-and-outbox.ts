import { AUDIT_GENESIS_HASH, auditChainHash } from '@kavru/domain/audit-chain';
import type { Connection } from '../db.ts';
import { table } from './table.ts';

const CHAINED_AT_ONCE = 1000;

interface UnchainedRow {
  audit_id: string;
  tenant_id: string;
  staff_id: string | null;
  action: string;
  subject_type: string;
  subject_id: string;
  detail: string | null;
  occurred_at: string;
}

const DEVICES_TO_CHAIN = 'SELECT DISTINCT device_id FROM audit_event WHERE seq IS NULL ORDER BY device_id';
const END_OF_CHAIN = `
  SELECT seq, hash FROM audit_event WHERE device_id = ? AND seq IS NOT NULL ORDER BY seq DESC LIMIT 1`;
const NEXT_TO_CHAIN = `
  SELECT audit_id, tenant_id, staff_id, action, subject_type, subject_id, detail, occurred_at
  FROM audit_event WHERE device_id = ? AND seq IS NULL ORDER BY rowid LIMIT ${CHAINED_AT_ONCE}`;
const CHAIN_ROW = 'UPDATE audit_event SET seq = ?, prev_hash = ?, hash = ? WHERE audit_id = ?';

/** Links the rows written before there were chains, in the order in which they were written. */
function chainEarlierRows(db: Connection): void {
  for (const { device_id: deviceId } of db.all<{ device_id: string }>(DEVICES_TO_CHAIN)) {
    let end = db.get<{ seq: number; hash: string }>(END_OF_CHAIN, deviceId) ?? {
      seq: 0,
      hash: AUDIT_GENESIS_HASH,
    };
    for (;;) {
      const rows = db.all<UnchainedRow>(NEXT_TO_CHAIN, deviceId);
      for (const row of rows) {
        const seq = end.seq + 1;
        const hash = auditChainHash(end.hash, {
          seq,
          auditId: row.audit_id,
          tenantId: row.tenant_id,
          deviceId,
          staffId: row.staff_id,
          action: row.action,
          subjectType: row.subject_type,
          subjectId: row.subject_id,
          detail: row.detail,
          occurredAt: row.occurred_at,
        });
        db.run(CHAIN_ROW, seq, end.hash, hash, row.audit_id);
        end = { seq, hash };
      }
      if (rows.length < CHAINED_AT_ONCE) break;
    }
  }
}

export const tables = [
  // Who did what, in rows that are only ever added. The rows of a device are linked by their hashes in the
  // order of `seq`; those that report the cloud's own changes have no `seq` and stand outside the chain.
  table(
    'audit_event',
    {
      17: [
        'audit_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'staff_id TEXT',
        'action TEXT NOT NULL',
        'subject_type TEXT NOT NULL',
        'subject_id TEXT NOT NULL',
        'detail TEXT',
        'occurred_at TEXT NOT NULL',
      ],
      36: ['seq INTEGER', 'prev_hash TEXT', 'hash TEXT'],
    },
    {
      indexes: {
        32: ['idx_audit_event_time ON audit_event (tenant_id, occurred_at)'],
        36: ['UNIQUE idx_audit_event_chain ON audit_event (device_id, seq)'],
        48: [
          "idx_audit_sold_out_time ON audit_event (tenant_id, occurred_at) WHERE action = 'cafe.product_sold_out'",
        ],
      },
      dataSteps: { 36: chainEarlierRows },
    },
  ),
  // How far a device's chain has been queued for the cloud.
  table('audit_sync_state', {
    36: ['device_id TEXT PRIMARY KEY', 'batched_seq INTEGER NOT NULL'],
  }),
  // Events for the cloud. They stay after delivery, with the cloud's answer.
  table(
    'outbox',
    {
      17: [
        'event_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'aggregate_id TEXT NOT NULL',
        'aggregate_version INTEGER NOT NULL',
        'event_type TEXT NOT NULL',
        'local_sequence INTEGER NOT NULL',
        'payload_json TEXT NOT NULL',
        'payload_hash TEXT NOT NULL',
        'created_at TEXT NOT NULL',
        "status TEXT NOT NULL CHECK (status IN ('pending', 'accepted', 'already_accepted', 'quarantined')) DEFAULT 'pending'",
        'acknowledged_at TEXT',
        'last_error TEXT',
      ],
    },
    {
      indexes: {
        17: ['idx_outbox_status ON outbox (status)'],
        32: ['idx_outbox_pending_seq ON outbox (status, local_sequence)'],
      },
    },
  ),
];
