import type { EngineContext, TillRequest } from '../../context-types.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { KdsDisabledError } from '../errors.ts';
import { requireCafeForScreens, screenManager } from '../routing/screen-settings.ts';
import { isLegacy, type TillAct, unrevokedScreens } from './screen-record.ts';

export interface KdsSecurity {
  /** A token alone lets no device in. */
  requireSecure: boolean;
  /** Those that have only their token. */
  legacyDevices: number;
}

const SELECT_SWITCH = 'SELECT require_secure AS state FROM kds_setting WHERE tenant_id = ?';
const SET_SWITCH = 'UPDATE kds_setting SET require_secure = ? WHERE tenant_id = ?';
const SWITCH_EVENT = { action: 'kds.require_secure_set', subjectType: 'kds_setting' };

/** Null where kitchen screens were never set up. */
function storedSwitch(db: Db, tenantId: string): boolean | null {
  const row = db.get<{ state: number }>(SELECT_SWITCH, tenantId);
  return row ? row.state === 1 : null;
}

export function getKdsSecurity(db: Db, tenantId: string): KdsSecurity {
  return {
    requireSecure: storedSwitch(db, tenantId) ?? false,
    legacyDevices: unrevokedScreens(db, tenantId).filter(isLegacy).length,
  };
}

/** It may be switched on while old devices are left: they then have to pair again. */
export function setKdsRequireSecure(
  ctx: EngineContext,
  params: TillRequest & { requireSecure: boolean },
): KdsSecurity {
  const { db } = ctx;
  const author = screenManager(ctx, params, 'require encrypted kitchen screens');
  const { tenantId, requireSecure: to } = params;
  if (typeof to !== 'boolean') throw new RangeError('requireSecure must be a boolean');
  return withTransaction(db, () => {
    requireCafeForScreens(db, tenantId);
    const from = storedSwitch(db, tenantId);
    if (from === null) throw new KdsDisabledError();
    if (from !== to) {
      db.run(SET_SWITCH, Number(to), tenantId);
      ctx.audit({ ...author, ...SWITCH_EVENT, subjectId: tenantId, detail: { from, to } });
    }
    return getKdsSecurity(db, tenantId);
  });
}

/** Inside the caller's transaction: the door for bare tokens closes behind the last device that needed it. */
export function autoRequireSecure(
  ctx: EngineContext,
  { tenantId, deviceId }: TillAct,
  occurredAt: string,
): void {
  if (storedSwitch(ctx.db, tenantId) !== false || unrevokedScreens(ctx.db, tenantId).some(isLegacy)) return;
  ctx.db.run(SET_SWITCH, 1, tenantId);
  const detail = { from: false, to: true, auto: true };
  ctx.audit({ tenantId, deviceId, staffId: null, ...SWITCH_EVENT, subjectId: tenantId, detail, occurredAt });
}
