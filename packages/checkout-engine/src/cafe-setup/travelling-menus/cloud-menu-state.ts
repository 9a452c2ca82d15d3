import type { CloudMenu } from '@kavru/domain/cloud-menu/document';
import type { EngineContext } from '../../context-types.ts';
import type { Db } from '../../store/db.ts';
import type { CloudMenuSummary } from './cloud-menu-plan.ts';

// A version from the back office is first staged, and applied when no screen is in the middle of an order.

/** Who writes the menu. */
export type MenuSource = 'cloud' | 'till';

/** One signed version. That of source "till" hands the menu back. */
export type CloudMenuVersion = { version: number } & (
  | { source: 'cloud'; menu: CloudMenu; contentHash: string }
  | { source: 'till'; menu: null; contentHash: null }
);

export type TokenFault =
  'malformed' | 'signature' | 'tenant' | 'shape' | 'hash' | 'rollback' | 'version_reused';

interface StateRow {
  source: MenuSource;
  appliedVersion: number;
  appliedHash: string | null;
  appliedAt: string | null;
  summary: string | null;
  stagedVersion: number | null;
  stagedAt: string | null;
  /** 1 when the staged version is the applied one once more. */
  reapply: number;
  lastCheckAt: string | null;
  lastError: string | null;
  refusedVersion: number | null;
  refusedReason: TokenFault | null;
}

const STATE = `SELECT source, applied_version AS appliedVersion, applied_hash AS appliedHash, applied_at AS appliedAt,
    applied_summary AS summary, staged_version AS stagedVersion, staged_at AS stagedAt, staged_reapply AS reapply,
    last_check_at AS lastCheckAt, last_error AS lastError, refused_version AS refusedVersion,
    refused_reason AS refusedReason
  FROM cafe_cloud_menu WHERE tenant_id = ?`;

/** Undefined for a shop that never had to do with a cloud menu. */
export function cloudMenuState(db: Db, tenantId: string): StateRow | undefined {
  return db.get<StateRow>(STATE, tenantId);
}

const ENSURE_STATE = 'INSERT INTO cafe_cloud_menu (tenant_id) VALUES (?) ON CONFLICT (tenant_id) DO NOTHING';

export function ensureCloudMenuState(db: Db, tenantId: string): void {
  db.run(ENSURE_STATE, tenantId);
}

/** The till that takes a cloud menu in. Nobody of the staff acts. */
export interface MenuTill {
  tenantId: string;
  deviceId: string;
}

export function auditCloudMenu(
  ctx: EngineContext,
  { tenantId, deviceId }: MenuTill,
  action: string,
  detail: object,
): void {
  ctx.audit({
    tenantId,
    deviceId,
    staffId: null,
    action,
    subjectType: 'cafe_menu',
    subjectId: tenantId,
    detail,
  });
}

export interface CloudMenuStatus
  extends Omit<StateRow, 'appliedHash' | 'summary' | 'reapply' | 'refusedVersion' | 'refusedReason'> {
  reapply: boolean;
  refused: { version: number; reason: TokenFault } | null;
  summary: CloudMenuSummary | null;
}

/** For the till's screens. */
export function cloudMenuStatus(db: Db, tenantId: string): CloudMenuStatus | null {
  const state = cloudMenuState(db, tenantId);
  if (!state) return null;
  const { appliedHash: _, refusedVersion: version, refusedReason: reason, reapply, summary, ...rest } = state;
  return {
    ...rest,
    reapply: reapply === 1,
    refused: version !== null && reason ? { version, reason } : null,
    summary: summary === null ? null : JSON.parse(summary),
  };
}

export interface CloudMenuReport {
  appliedVersion: number;
  stagedVersion: number | null;
  state: 'no_key' | 'refused' | 'pending' | 'ok' | 'till';
  reason: TokenFault | null;
}

/** For the cloud, to which a version that is only written again is no news. */
export function cloudMenuReport(db: Db, tenantId: string): CloudMenuReport {
  const row = cloudMenuState(db, tenantId);
  const stagedVersion = row?.reapply === 0 ? row.stagedVersion : null;
  const report = { appliedVersion: row?.appliedVersion ?? 0, stagedVersion, reason: null };
  if (row?.lastError === 'no_key') return { ...report, state: 'no_key' };
  if (row?.refusedReason) return { ...report, state: 'refused', reason: row.refusedReason };
  if (stagedVersion !== null) return { ...report, state: 'pending' };
  return { ...report, state: row?.source === 'cloud' ? 'ok' : 'till' };
}

const RECORD_CHECK = 'UPDATE cafe_cloud_menu SET last_check_at = ?, last_error = ? WHERE tenant_id = ?';

/** How the last question to the cloud went. Without `create`, nothing is kept for a shop that has no cloud menu. */
export function recordCloudMenuCheck(
  db: Db,
  tenantId: string,
  { at, error, create = false }: { at: string; error: string | null; create?: boolean },
): void {
  if (create) ensureCloudMenuState(db, tenantId);
  db.run(RECORD_CHECK, at, error, tenantId);
}

const STAGE_AGAIN = `UPDATE cafe_cloud_menu
  SET staged_version = applied_version, staged_payload = applied_payload, staged_at = ?, staged_reapply = 1
  WHERE tenant_id = ? AND source = 'cloud' AND applied_payload IS NOT NULL AND staged_version IS NULL`;

/** After the products changed: the menu may now hold what it had to leave out. False when there is nothing to stage. */
export function requestCloudMenuReapply(db: Db, tenantId: string): boolean {
  return db.run(STAGE_AGAIN, new Date().toISOString(), tenantId).changes > 0;
}
