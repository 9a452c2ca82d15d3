import { countryPack } from '@kavru/domain/country-packs';
import type { EngineContext } from '../context-types.ts';
import { hasPostedDocuments } from '../lookups.ts';
import type { Db } from '../store/db.ts';
import { markLocaleKnownToCloud } from './locale-changes.ts';
import { getLocaleSettings } from './settings.ts';

/** An inserted row counts as very old, so that any zone from the cloud is newer. */
const SET_COUNTRY = `INSERT INTO locale_setting (tenant_id, time_zone, currency, country, updated_at)
  VALUES (?, ?, ?, ?, '1970-01-01T00:00:00.000Z')
  ON CONFLICT (tenant_id) DO UPDATE SET currency = excluded.currency, country = excluded.country`;

/**
 * Takes the tenant's country, and with it its currency, from the cloud; true when it did. A till that has sold
 * something keeps its own country and goes on selling. Runs inside the caller's transaction.
 */
export function applyCloudCountry(
  ctx: EngineContext,
  tenantId: string,
  deviceId: string,
  cloudCountry: string | null | undefined,
): boolean {
  const { country, tenantTimeZone } = getLocaleSettings(ctx.db, tenantId);
  if (!cloudCountry || cloudCountry === country) return false;
  const entry = { tenantId, deviceId, staffId: null, subjectType: 'settings', subjectId: tenantId };
  if (hasPostedDocuments(ctx.db, tenantId)) {
    // The cloud repeats its offer at every pull; the trail tells each refused country once.
    if (lastRefusedCountry(ctx.db, tenantId) !== cloudCountry) {
      const detail = { from: country, to: cloudCountry };
      ctx.audit({ ...entry, action: 'settings.country_refused', detail });
    }
    return false;
  }

  const pack = countryPack(cloudCountry);
  const currency = pack.currency.code;
  ctx.db.run(SET_COUNTRY, tenantId, tenantTimeZone, currency, pack.code);
  markLocaleKnownToCloud(ctx.db, tenantId, new Date().toISOString());
  const detail = { from: country, to: pack.code, currency };
  ctx.audit({ ...entry, action: 'settings.country_applied', detail });
  return true;
}

/** Asked at every pull; the refusals have an index of their own. */
const LAST_REFUSAL = `SELECT detail FROM audit_event
  WHERE tenant_id = ? AND action = 'settings.country_refused' ORDER BY rowid DESC LIMIT 1`;

function lastRefusedCountry(db: Db, tenantId: string): unknown {
  const detail = db.get<{ detail: string | null }>(LAST_REFUSAL, tenantId)?.detail;
  return detail ? (JSON.parse(detail) as { to?: unknown }).to : undefined;
}
