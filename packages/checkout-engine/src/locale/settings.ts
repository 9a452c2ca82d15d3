import {
  type CountryPack,
  countryPack,
  DEFAULT_COUNTRY,
  DEFAULT_CURRENCY,
} from '@kavru/domain/country-packs';
import { moneyScale } from '@kavru/domain/money';
import { businessDateIn, DEFAULT_TIME_ZONE, isValidTimeZone } from '@kavru/domain/time/local-time';
import { localOutletId } from '../lookups.ts';
import type { Db } from '../store/db.ts';

export interface LocaleSettings {
  /** The zone that counts: the outlet's own, else the tenant's. */
  timeZone: string;
  currency: string;
  /** False while the tenant still has the defaults. */
  configured: boolean;
  tenantTimeZone: string;
  outletTimeZone: string | null;
  /** The zone that will count once no shift is open any more, when it is another one. */
  pendingTimeZone: string | null;
  country: string;
  /** Decimal places of the currency. */
  moneyScale: number;
}

export interface LocaleRow {
  time_zone: string;
  currency: string;
  country: string;
  updated_at: string;
}

const SELECT_LOCALE = 'SELECT * FROM locale_setting WHERE tenant_id = ?';

export function localeRow(db: Db, tenantId: string): LocaleRow | undefined {
  return db.get<LocaleRow>(SELECT_LOCALE, tenantId);
}

/** The zone the cloud gave this till's outlet, and a change that waits for the open shift to end. */
export interface OutletZoneRow {
  outlet_id: string;
  time_zone: string | null;
  version: number;
  pending: number;
  pending_time_zone: string | null;
  pending_version: number | null;
  pending_tenant_time_zone: string | null;
  pending_tenant_changed_at: string | null;
}

const SELECT_OUTLET_ZONE = 'SELECT * FROM outlet_time_zone WHERE tenant_id = ?';

export function outletZoneRow(db: Db, tenantId: string): OutletZoneRow | undefined {
  return db.get<OutletZoneRow>(SELECT_OUTLET_ZONE, tenantId);
}

/** A change of the tenant's zone that another till or the cloud made. */
export interface TenantZoneChange {
  timeZone: string;
  changedAt: string;
}

/**
 * The tenant's part of a waiting change. While it waited, somebody may have set the zone on this till:
 * the later decision holds.
 */
export function heldTenantChange(
  zone: OutletZoneRow | undefined,
  locale: LocaleRow | undefined,
): TenantZoneChange | null {
  const timeZone = zone?.pending ? zone.pending_tenant_time_zone : null;
  const changedAt = zone?.pending_tenant_changed_at;
  if (!timeZone || !changedAt || (locale && changedAt <= locale.updated_at)) return null;
  return { timeZone, changedAt };
}

export function getLocaleSettings(db: Db, tenantId: string): LocaleSettings {
  const locale = localeRow(db, tenantId);
  const zone = outletZoneRow(db, tenantId);
  const tenantTimeZone = locale?.time_zone ?? DEFAULT_TIME_ZONE;
  const outletTimeZone =
    zone && isValidTimeZone(zone.time_zone) && zone.outlet_id === localOutletId(db, tenantId)
      ? zone.time_zone
      : null;
  const timeZone = outletTimeZone ?? tenantTimeZone;
  const nextTimeZone = zone?.pending
    ? zoneInForce(zone.pending_time_zone, heldTenantChange(zone, locale)?.timeZone ?? tenantTimeZone)
    : timeZone;
  const currency = locale?.currency ?? DEFAULT_CURRENCY;
  return {
    timeZone,
    currency,
    configured: locale !== undefined,
    tenantTimeZone,
    outletTimeZone,
    pendingTimeZone: nextTimeZone === timeZone ? null : nextTimeZone,
    country: locale?.country ?? DEFAULT_COUNTRY,
    moneyScale: moneyScale(currency),
  };
}

/** An outlet without a zone of its own, or with one that this build does not know, follows the tenant. */
export function zoneInForce(outletZone: string | null, tenantZone: string): string {
  return isValidTimeZone(outletZone) ? outletZone : tenantZone;
}

/** The rules of the tenant's country. */
export function getCountryPack(db: Db, tenantId: string): CountryPack {
  return countryPack(getLocaleSettings(db, tenantId).country);
}

/** The date under which what happens now, or at `now` in milliseconds, is filed. */
export function businessDateNow(db: Db, tenantId: string, now: number = Date.now()): string {
  return businessDateIn(getLocaleSettings(db, tenantId).timeZone, now);
}
