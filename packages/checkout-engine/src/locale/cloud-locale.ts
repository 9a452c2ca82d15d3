import { COUNTRY_PACKS } from '@kavru/domain/country-packs';
import { isValidTimeZone } from '@kavru/domain/time/local-time';
import type { EngineContext } from '../context-types.ts';
import { hasOpenShift, localOutletId } from '../lookups.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { applyCloudCountry } from './cloud-country.ts';
import {
  getLocaleSettings,
  heldTenantChange,
  type LocaleSettings,
  localeRow,
  type OutletZoneRow,
  outletZoneRow,
  type TenantZoneChange,
  zoneInForce,
} from './settings.ts';
import { holdZone, writeZoneInForce, type ZoneChange } from './zone-changes.ts';

/** What the cloud says about this till's outlet and tenant. */
export interface CloudLocaleReport {
  outletId: string;
  /** Null: the outlet follows the tenant's zone. */
  outletTimeZone: string | null;
  /** Grows with every change of the outlet's zone. */
  outletVersion: number;
  tenantTimeZone?: string | null | undefined;
  tenantChangedAt?: string | null | undefined;
  tenantCountry?: string | null | undefined;
}

export interface CloudLocaleResult {
  applied: boolean;
  /** A zone waits for the open shift to end. */
  deferred: boolean;
  /** The zone that counts now. */
  timeZone: string;
  countryApplied: boolean;
}

/** Takes the cloud's time zones and country. A zone that would change the business date waits for the shift's end. */
export function applyCloudLocale(
  ctx: EngineContext,
  tenantId: string,
  deviceId: string,
  report: CloudLocaleReport,
): CloudLocaleResult {
  assertReport(report);
  ctx.forgetMoneyScale(tenantId);
  return withTransaction(ctx.db, () => {
    const earlier = getLocaleSettings(ctx.db, tenantId);
    const countryApplied = applyCloudCountry(ctx, tenantId, deviceId, report.tenantCountry);
    const tenantChange =
      reportedTenantChange(ctx.db, tenantId, report) ??
      (countryApplied ? zoneOfNewCountry(ctx.db, tenantId, earlier, report) : null);
    return { ...applyZonesInTx(ctx, tenantId, deviceId, report, tenantChange), countryApplied };
  });
}

function assertReport({ outletTimeZone, outletVersion, tenantTimeZone }: CloudLocaleReport): void {
  if (outletTimeZone !== null && !isValidTimeZone(outletTimeZone)) {
    throw new RangeError(`invalid outlet time zone from the cloud: ${JSON.stringify(outletTimeZone)}`);
  }
  if (tenantTimeZone != null && !isValidTimeZone(tenantTimeZone)) {
    throw new RangeError(`invalid tenant time zone from the cloud: ${JSON.stringify(tenantTimeZone)}`);
  }
  if (!Number.isSafeInteger(outletVersion) || outletVersion < 0) {
    throw new RangeError('invalid outlet zone version');
  }
}

const INSERT_OUTLET_ZONE = 'INSERT INTO outlet_time_zone (tenant_id, outlet_id, version) VALUES (?, ?, 0)';

const UNSENT_LOCALE = `SELECT 1 FROM outbox
  WHERE status = 'pending' AND event_type = 'tenant.locale_set' AND tenant_id = ? LIMIT 1`;

/** The tenant's zone as the cloud has it, when that is a later decision than every one this till knows. */
function reportedTenantChange(
  db: Db,
  tenantId: string,
  { tenantTimeZone, tenantChangedAt }: CloudLocaleReport,
): TenantZoneChange | null {
  const changed = Date.parse(tenantChangedAt ?? '');
  if (!tenantTimeZone || Number.isNaN(changed)) return null;
  const locale = localeRow(db, tenantId);
  // A change that waits counts as known, so that taking it back is news.
  const held = heldTenantChange(outletZoneRow(db, tenantId), locale);
  if ((held?.timeZone ?? locale?.time_zone) === tenantTimeZone) return null;
  if (locale && changed <= Date.parse(locale.updated_at)) return null;
  if (held && changed <= Date.parse(held.changedAt)) return null;
  // This till's own change wins until the cloud has it.
  if (db.get(UNSENT_LOCALE, tenantId)) return null;
  return { timeZone: tenantTimeZone, changedAt: new Date(changed).toISOString() };
}

/**
 * A tenant that simply had its old country's zone moves to the new country's. This build may have no pack any more for
 * a country that is stored.
 */
function zoneOfNewCountry(
  db: Db,
  tenantId: string,
  earlier: LocaleSettings,
  report: CloudLocaleReport,
): TenantZoneChange | null {
  if (COUNTRY_PACKS.get(earlier.country)?.timeZone !== earlier.tenantTimeZone) return null;
  const newCountry = COUNTRY_PACKS.get(getLocaleSettings(db, tenantId).country);
  const timeZone = report.tenantTimeZone ?? newCountry?.timeZone ?? earlier.tenantTimeZone;
  return timeZone === earlier.tenantTimeZone ? null : { timeZone, changedAt: new Date().toISOString() };
}

function applyZonesInTx(
  ctx: EngineContext,
  tenantId: string,
  deviceId: string,
  report: CloudLocaleReport,
  tenantChange: TenantZoneChange | null,
): Omit<CloudLocaleResult, 'countryApplied'> {
  const { db } = ctx;
  const current = getLocaleSettings(db, tenantId);
  const row = outletZoneRow(db, tenantId);
  const outletChanged =
    report.outletId === localOutletId(db, tenantId) &&
    report.outletVersion > knownVersion(row, report.outletId);
  if (!outletChanged && !tenantChange) {
    return { applied: false, deferred: current.pendingTimeZone !== null, timeZone: current.timeZone };
  }

  if (!row) db.run(INSERT_OUTLET_ZONE, tenantId, report.outletId);
  const next: ZoneChange = {
    tenantId,
    deviceId,
    ...nextOutletZone(row, report, outletChanged),
    tenantChange: tenantChange ?? heldTenantChange(row, localeRow(db, tenantId)),
    now: new Date().toISOString(),
  };
  const nextTimeZone = zoneInForce(next.outletZone, next.tenantChange?.timeZone ?? current.tenantTimeZone);
  if (nextTimeZone !== current.timeZone && hasOpenShift(db, tenantId)) {
    holdZone(ctx, next, { from: current.timeZone, to: nextTimeZone });
    return { applied: false, deferred: true, timeZone: current.timeZone };
  }

  writeZoneInForce(ctx, next);
  const after = getLocaleSettings(db, tenantId);
  const applied =
    after.timeZone !== current.timeZone ||
    after.outletTimeZone !== current.outletTimeZone ||
    after.tenantTimeZone !== current.tenantTimeZone;
  return { applied, deferred: false, timeZone: after.timeZone };
}

/** The newest version of the outlet's zone that this till has heard of; any version is newer than none. */
function knownVersion(row: OutletZoneRow | undefined, outletId: string): number {
  if (row?.outlet_id !== outletId) return -1;
  return Math.max(row.version, row.pending ? (row.pending_version ?? -1) : -1);
}

/** The reported zone when it is news, else the one that waits, else the one in force. */
function nextOutletZone(
  row: OutletZoneRow | undefined,
  report: CloudLocaleReport,
  outletChanged: boolean,
): Pick<ZoneChange, 'outletId' | 'outletZone' | 'version'> {
  if (outletChanged) {
    return { outletId: report.outletId, outletZone: report.outletTimeZone, version: report.outletVersion };
  }
  if (!row) return { outletId: report.outletId, outletZone: null, version: 0 };
  const { outlet_id: outletId, version } = row;
  return row.pending
    ? { outletId, outletZone: row.pending_time_zone, version: row.pending_version ?? version }
    : { outletId, outletZone: row.time_zone, version };
}
