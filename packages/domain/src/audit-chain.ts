import { canonicalJson } from './canonical-json.ts';
import { sha256Hex } from './ids-and-hashes.ts';

/** What each device's first audit row is chained to. Stored chains depend on it: it never changes. */
export const AUDIT_GENESIS_HASH = '0'.repeat(64);

/** The fields of an audit row that its hash protects, as they are stored. */
export interface AuditChainRow {
  /** 1 for the device's first row, then one more for each, without gaps. */
  seq: number;
  auditId: string;
  tenantId: string;
  deviceId: string;
  staffId: string | null;
  action: string;
  subjectType: string;
  subjectId: string;
  /** The stored text, never the parsed detail. */
  detail: string | null;
  occurredAt: string;
}

export interface StoredAuditChainRow extends AuditChainRow {
  prevHash: string;
  hash: string;
}

type AuditChainBreak =
  | { seq: number; kind: 'gap'; missingFrom: number; missingTo: number }
  | { seq: number; kind: 'link_mismatch' | 'hash_mismatch' };

export interface AuditChainCheck {
  /** The last row up to which the chain is sound from its start; 0 when not even the first row is. */
  verifiedThrough: number;
  breaks: AuditChainBreak[];
}

export function auditChainHash(prevHash: string, row: AuditChainRow): string {
  const fields = [
    row.seq,
    row.auditId,
    row.tenantId,
    row.deviceId,
    row.staffId,
    row.action,
    row.subjectType,
    row.subjectId,
    row.detail,
    row.occurredAt,
  ];
  return sha256Hex(`${prevHash}\n${canonicalJson(fields)}`);
}

/**
 * Walks one device's rows in ascending order of `seq`. After a break the walk goes on from the row as it is
 * stored, so that one damaged row is reported once and the rows after it are judged on their own.
 */
export function verifyAuditChain(rows: Iterable<StoredAuditChainRow>): AuditChainCheck {
  const breaks: AuditChainBreak[] = [];
  let verifiedThrough = 0;
  let expectedSeq = 1;
  let previousHash = AUDIT_GENESIS_HASH;
  for (const row of rows) {
    if (row.seq !== expectedSeq) {
      breaks.push({ seq: row.seq, kind: 'gap', missingFrom: expectedSeq, missingTo: row.seq - 1 });
    } else if (row.prevHash !== previousHash) {
      breaks.push({ seq: row.seq, kind: 'link_mismatch' });
    }
    if (auditChainHash(row.prevHash, row) !== row.hash) {
      breaks.push({ seq: row.seq, kind: 'hash_mismatch' });
    }
    if (breaks.length === 0) verifiedThrough = row.seq;
    previousHash = row.hash;
    expectedSeq = row.seq + 1;
  }
  return { verifiedThrough, breaks };
}
