import type { EngineContext } from '../context-types.ts';
import { hasOpenShift } from '../lookups.ts';
import { markLocaleKnownToCloud } from './locale-changes.ts';
import {
  getLocaleSettings,
  heldTenantChange,
  localeRow,
  outletZoneRow,
  type TenantZoneChange,
} from './settings.ts';

/**
 * Puts a time zone into force that arrived during a shift, once no shift of the tenant is open any more.
 * Closing a shift calls it after the shift is marked closed, opening one before the new shift is written:
 * so a shift, its cash count and its business date never lie in two zones.
 */
export function applyPendingZone(ctx: EngineContext, tenantId: string, deviceId: string): void {
  const row = outletZoneRow(ctx.db, tenantId);
  if (!row?.pending || hasOpenShift(ctx.db, tenantId)) return;
  writeZoneInForce(ctx, {
    tenantId,
    deviceId,
    outletId: row.outlet_id,
    outletZone: row.pending_time_zone,
    version: row.pending_version ?? row.version,
    tenantChange: heldTenantChange(row, localeRow(ctx.db, tenantId)),
    now: new Date().toISOString(),
  });
}

export interface ZoneChange {
  tenantId: string;
  deviceId: string;
  outletId: string;
  /** Null when the outlet follows the tenant. */
  outletZone: string | null;
  version: number;
  tenantChange: TenantZoneChange | null;
  now: string;
}

const HOLD_ZONE = `UPDATE outlet_time_zone SET outlet_id = @outletId, pending = 1,
    pending_time_zone = @outletZone, pending_version = @version,
    pending_tenant_time_zone = @tenantZone, pending_tenant_changed_at = @tenantChangedAt, received_at = @now
  WHERE tenant_id = @tenantId`;

/** Keeps a change that would move the business date of an open shift. Runs inside the caller's transaction. */
export function holdZone(
  ctx: EngineContext,
  { tenantId, deviceId, tenantChange, ...outlet }: ZoneChange,
  { from, to }: { from: string; to: string },
): void {
  ctx.db.run(HOLD_ZONE, {
    tenantId,
    ...outlet,
    tenantZone: tenantChange?.timeZone ?? null,
    tenantChangedAt: tenantChange?.changedAt ?? null,
  });
  ctx.audit({
    tenantId,
    deviceId,
    staffId: null,
    action: 'settings.time_zone_received',
    subjectType: 'settings',
    subjectId: tenantId,
    detail: { outletId: outlet.outletId, from, to, deferredUntil: 'shift_close' },
  });
}

const SET_OUTLET_ZONE = `UPDATE outlet_time_zone SET outlet_id = @outletId, time_zone = @outletZone,
    version = @version, pending = 0, pending_time_zone = NULL, pending_version = NULL,
    pending_tenant_time_zone = NULL, pending_tenant_changed_at = NULL,
    received_at = COALESCE(received_at, @now), applied_at = @now
  WHERE tenant_id = @tenantId`;

const SET_TENANT_ZONE = `INSERT INTO locale_setting (tenant_id, time_zone, currency, updated_at)
  VALUES (?, ?, ?, ?)
  ON CONFLICT (tenant_id) DO UPDATE SET time_zone = excluded.time_zone, updated_at = excluded.updated_at`;

/** Runs inside the caller's transaction, as the last step of every zone that comes from the cloud. */
export function writeZoneInForce(ctx: EngineContext, zone: ZoneChange): void {
  const { tenantId, outletId, outletZone, version, tenantChange, now } = zone;
  const before = getLocaleSettings(ctx.db, tenantId);
  ctx.db.run(SET_OUTLET_ZONE, { tenantId, outletId, outletZone, version, now });
  if (tenantChange) {
    ctx.db.run(SET_TENANT_ZONE, tenantId, tenantChange.timeZone, before.currency, tenantChange.changedAt);
    markLocaleKnownToCloud(ctx.db, tenantId, now);
  }

  const after = getLocaleSettings(ctx.db, tenantId);
  const unchanged = after.outletTimeZone === before.outletTimeZone && after.timeZone === before.timeZone;
  if (!tenantChange && unchanged) return;
  ctx.audit({
    tenantId,
    deviceId: zone.deviceId,
    staffId: null,
    action: 'settings.time_zone_applied',
    subjectType: 'settings',
    subjectId: tenantId,
    detail: {
      outletId,
      outletTimeZone: after.outletTimeZone,
      tenantTimeZone: after.tenantTimeZone,
      from: before.timeZone,
      to: after.timeZone,
      version,
    },
  });
}
