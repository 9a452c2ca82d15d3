import { newId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { cutText, permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';

// What the retention review found and leaves to a person.

type RetentionFlagKind =
  | 'inactive_customer'
  | 'inactive_customer_with_balance'
  /** A year whose sales need not be kept any longer. */
  | 'evidence_past_retention';

export interface RetentionFlag {
  flagId: string;
  kind: RetentionFlagKind;
  /** A customer id, or a year. */
  subjectId: string;
  /** By which the shop knows whom it is about; null for a year. */
  customerName: string | null;
  detail: unknown;
  flaggedAt: string;
  resolvedAt: string | null;
  resolution: string | null;
}

/** What a review sees now. */
export interface Finding {
  kind: RetentionFlagKind;
  subjectId: string;
  detail: Record<string, unknown>;
}

/**
 * What a person has decided stays decided until the customer has come again. A flag from the future was written by a
 * clock that was wrong.
 */
const RAISE_FLAG = `INSERT INTO retention_flag (flag_id, tenant_id, kind, subject_id, detail, flagged_at)
  VALUES (@flagId, @tenantId, @kind, @subjectId, @detail, @now)
  ON CONFLICT (tenant_id, kind, subject_id) DO UPDATE
  SET detail = excluded.detail, flagged_at = excluded.flagged_at, resolved_at = NULL, resolution = NULL
  WHERE resolved_at < excluded.detail ->> 'lastActivity'
    OR resolved_at IS NULL AND (detail <> excluded.detail OR flagged_at > excluded.flagged_at)`;
const TAKE_BACK_FLAG = 'DELETE FROM retention_flag WHERE flag_id = ?';

/**
 * Makes the open flags say what the review has found, and gives how many it raised. One that still says the same keeps
 * its date; one that is no longer true goes, as when the customer has come back.
 */
export function setFlagsInTx(db: Db, tenantId: string, findings: readonly Finding[], now: string): number {
  const found = new Set(findings.map(({ kind, subjectId }) => `${kind} ${subjectId}`));
  for (const { flagId, kind, subjectId } of listRetentionFlags(db, tenantId)) {
    if (!found.has(`${kind} ${subjectId}`)) db.run(TAKE_BACK_FLAG, flagId);
  }
  const raised = findings.filter(({ detail, ...subject }) => {
    const flag = { ...subject, flagId: newId(), tenantId, detail: JSON.stringify(detail), now };
    return db.run(RAISE_FLAG, flag).changes > 0;
  });
  return raised.length;
}

const FLAGGED_SINCE = `SELECT 1 FROM retention_flag WHERE tenant_id = ? AND kind = ? AND subject_id = ?
  AND detail = ? AND flagged_at <= ? AND resolved_at IS NULL`;

/** Whether an open flag has said the same ever since that instant. */
export function isFlaggedSince(db: Db, tenantId: string, finding: Finding, since: string): boolean {
  const { kind, subjectId, detail } = finding;
  return db.get(FLAGGED_SINCE, tenantId, kind, subjectId, JSON.stringify(detail), since) !== undefined;
}

const KEPT = `SELECT 1 FROM retention_flag WHERE tenant_id = ? AND kind = ? AND subject_id = ?
  AND resolved_at >= ? ->> 'lastActivity'`;

/** Whether a person has decided that the customer stays, and the customer has not come since. */
export function isKept(db: Db, tenantId: string, { kind, subjectId, detail }: Finding): boolean {
  return db.get(KEPT, tenantId, kind, subjectId, JSON.stringify(detail)) !== undefined;
}

const ALL_FLAGS = `SELECT flag_id AS flagId, kind, subject_id AS subjectId,
    (SELECT c.display_name FROM customer c WHERE c.customer_id = f.subject_id) AS customerName,
    detail, flagged_at AS flaggedAt, resolved_at AS resolvedAt, resolution
  FROM retention_flag f WHERE tenant_id = ?`;
const NEWEST_FIRST = 'ORDER BY flagged_at DESC, rowid DESC';

/** Those that nobody decided yet, or all. */
export function listRetentionFlags(
  db: Db,
  tenantId: string,
  { includeResolved = false }: { includeResolved?: boolean } = {},
): RetentionFlag[] {
  const flags = includeResolved ? ALL_FLAGS : `${ALL_FLAGS} AND resolved_at IS NULL`;
  return db
    .all<RetentionFlag & { detail: string | null }>(`${flags} ${NEWEST_FIRST}`, tenantId)
    .map((row) => ({ ...row, detail: row.detail === null ? null : JSON.parse(row.detail) }));
}

export interface ResolveRetentionFlag extends StaffRequest {
  flagId: string;
  /** What was decided. */
  resolution: string;
}

const MAX_RESOLUTION = 200;
const RESOLVE_FLAG = `UPDATE retention_flag SET resolved_at = ?, resolution = ?
  WHERE flag_id = ? AND tenant_id = ? AND resolved_at IS NULL`;

export function resolveRetentionFlag(ctx: EngineContext, params: ResolveRetentionFlag): void {
  const { tenantId, flagId } = params;
  const author = permittedAuthor(ctx, params, 'privacy.retention', 'resolve a retention flag');
  const resolution = cutText(params.resolution.trim(), MAX_RESOLUTION);
  if (resolution === '') throw new RangeError('a resolution note is required');

  withTransaction(ctx.db, () => {
    const at = new Date().toISOString();
    const { changes } = ctx.db.run(RESOLVE_FLAG, at, resolution, flagId, tenantId);
    if (changes === 0) throw new RangeError(`no open retention flag ${flagId}`);
    ctx.audit({
      ...author,
      action: 'privacy.retention_flag_resolved',
      subjectType: 'retention_flag',
      subjectId: flagId,
      occurredAt: at,
    });
  });
}
