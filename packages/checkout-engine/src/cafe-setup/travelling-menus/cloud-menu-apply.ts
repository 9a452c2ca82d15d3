import type { EngineContext } from '../../context-types.ts';
import { withTransaction } from '../../store/transaction.ts';
import { type CloudMenuSummary, planCloudMenu } from './cloud-menu-plan.ts';
import { auditCloudMenu, type CloudMenuVersion, type MenuSource, type MenuTill } from './cloud-menu-state.ts';
import { writeMenuInTx } from './menu-rows.ts';

export type AppliedCloudMenu =
  | { applied: false; reason: 'nothing' | 'busy' }
  | {
      applied: true;
      version: number;
      source: MenuSource;
      reapplied: boolean;
      summary: CloudMenuSummary | null;
    };

const STAGED = `SELECT staged_payload AS payload, staged_reapply AS reapply FROM cafe_cloud_menu
  WHERE tenant_id = ? AND staged_version IS NOT NULL AND staged_payload IS NOT NULL`;

const MARK_APPLIED = `UPDATE cafe_cloud_menu SET source = @source, applied_version = @version,
    applied_hash = @contentHash, applied_at = @now, applied_summary = @summary,
    applied_payload = CASE @source WHEN 'cloud' THEN staged_payload ELSE applied_payload END,
    staged_version = NULL, staged_payload = NULL, staged_at = NULL, staged_reapply = 0,
    refused_version = NULL, refused_reason = NULL
  WHERE tenant_id = @tenantId`;

/**
 * Makes the staged version the till's menu, unless a screen is `busy` with an order. A version that hands the menu
 * back need not wait: it changes nothing but who may edit.
 */
export function applyStagedCloudMenu(
  ctx: EngineContext,
  params: MenuTill & { busy: boolean },
): AppliedCloudMenu {
  const { db } = ctx;
  const { tenantId } = params;
  const staged = db.get<{ payload: string; reapply: number }>(STAGED, tenantId);
  if (!staged) return { applied: false, reason: 'nothing' };
  const { version, source, menu, contentHash }: CloudMenuVersion = JSON.parse(staged.payload);
  if (params.busy && source === 'cloud') return { applied: false, reason: 'busy' };

  return withTransaction(db, (): AppliedCloudMenu => {
    const now = new Date().toISOString();
    const applied = { tenantId, source, version, contentHash, now };
    if (source === 'till') {
      db.run(MARK_APPLIED, { ...applied, summary: null });
      auditCloudMenu(ctx, params, 'cafe.cloud_menu_left', { version });
      return { applied: true, version, source, reapplied: false, summary: null };
    }
    const reapplied = staged.reapply === 1;
    const { plan, summary } = planCloudMenu(db, tenantId, menu);
    writeMenuInTx(db, tenantId, plan, now);
    db.run(MARK_APPLIED, { ...applied, summary: JSON.stringify(summary) });
    auditCloudMenu(ctx, params, 'cafe.cloud_menu_applied', { version, contentHash, reapplied, summary });
    return { applied: true, version, source, reapplied, summary };
  });
}
