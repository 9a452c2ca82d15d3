/*
 * Writes the tenant's locale, either as a staff member's decision or as the one a shop receives on
 * joining, and keeps track of whether the cloud knows it. A staff change writes the locale row, an
 * audit event, an outbox event and the sync row in one transaction. A joined locale writes the
 * locale row and the sync row but queues nothing. The backfill relies on that sync row: it sends a
 * configured locale only while the row is absent.
 */
import { countryPack, DEFAULT_COUNTRY } from '@kavru/domain/country-packs';
import { isValidTimeZone } from '@kavru/domain/time/local-time';
import { instantOfChange } from '../change-instants.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import { hasPostedDocuments, postedDocumentCount } from '../lookups.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { CountryImmutableError, CurrencyImmutableError, InvalidTimeZoneError } from './errors.ts';
import { getLocaleSettings, localeRow, outletZoneRow } from './settings.ts';

/**
 * Checks the form alone: three capital letters pass whether or not such a currency exists.
 */
const CURRENCY_CODE = /^[A-Z]{3}$/;

export interface SetLocaleSettings extends StaffRequest {
  /**
   * A field left out keeps the tenant's present value.
   */
  timeZone?: string | undefined;
  currency?: string | undefined;
}

/**
 * The country is not named here, so an existing row keeps the one it has.
 */
const SET_ZONE_AND_CURRENCY = `INSERT INTO locale_setting (tenant_id, time_zone, currency, updated_at)
  VALUES (?, ?, ?, ?)
  ON CONFLICT (tenant_id) DO UPDATE SET time_zone = excluded.time_zone, currency = excluded.currency,
    updated_at = excluded.updated_at`;

/**
 * A staff member sets the tenant's time zone, at any time, or its currency, until something was sold in it.
 * What was posted keeps its business date.
 */
export function setLocaleSettings(
  ctx: EngineContext,
  params: SetLocaleSettings,
): { timeZone: string; currency: string } {
  const { tenantId, deviceId } = params;
  // Comes first, so that someone without the right learns nothing about whether the values would
  // pass.
  const author = permittedAuthor(ctx, params, 'settings.locale', 'change the time zone or currency');

  const current = getLocaleSettings(ctx.db, tenantId);
  // Falls back to the tenant's own zone, not to current.timeZone: that may be the outlet's, and a
  // mere change of currency would then write it over the tenant's.
  const timeZone = params.timeZone ?? current.tenantTimeZone;
  const givenCurrency = params.currency ?? current.currency;
  const currency = givenCurrency.toUpperCase();
  if (!isValidTimeZone(timeZone)) {
    throw new InvalidTimeZoneError(`unknown IANA time zone ${JSON.stringify(timeZone)}`);
  }
  if (!CURRENCY_CODE.test(currency)) {
    throw new RangeError(`currency must be an ISO 4217 code, got ${JSON.stringify(givenCurrency)}`);
  }
  // Compares the upper-case code, so "mad" on a MAD tenant passes even after sales, and a change
  // of zone alone is never stopped here.
  if (currency !== current.currency && hasPostedDocuments(ctx.db, tenantId)) {
    const count = postedDocumentCount(ctx.db, tenantId);
    throw new CurrencyImmutableError(
      `the currency is ${current.currency} and ${count} document(s) were already posted in it; it cannot be changed`,
    );
  }

  // Must come before the write, or amounts could be read at the old scale: from MAD to XOF it goes
  // from 2 to 0. If the transaction fails, the scale is simply read again from the unchanged row.
  ctx.forgetMoneyScale(tenantId);
  withTransaction(ctx.db, () => {
    // Takes account of both the stored change and a tenant zone that waits for the shift's end,
    // because heldTenantChange lets the waiting zone win as long as its instant is later than
    // updated_at.
    const changedAt = instantOfChange(
      localeRow(ctx.db, tenantId)?.updated_at,
      outletZoneRow(ctx.db, tenantId)?.pending_tenant_changed_at,
    );
    ctx.db.run(SET_ZONE_AND_CURRENCY, tenantId, timeZone, currency, changedAt);
    ctx.audit({
      ...author,
      action: 'settings.locale_changed',
      subjectType: 'settings',
      subjectId: tenantId,
      detail: {
        from: { timeZone: current.tenantTimeZone, currency: current.currency },
        to: { timeZone, currency },
      },
    });
    // Queued in the same transaction with the same instant as the row, so the cloud is never told
    // of a change that was rolled back.
    enqueueLocale(ctx, tenantId, deviceId, { timeZone, currency, staffId: author.staffId, changedAt });
  });
  return { timeZone, currency };
}

const SET_SENT_AT = `INSERT INTO locale_sync_state (tenant_id, enqueued_at) VALUES (?, ?)
  ON CONFLICT (tenant_id) DO UPDATE SET enqueued_at = excluded.enqueued_at`;

/** Tells the cloud the tenant's locale, inside the caller's transaction. */
function enqueueLocale(
  ctx: EngineContext,
  tenantId: string,
  deviceId: string,
  locale: { timeZone: string; currency: string; staffId: string | null; changedAt: string },
): void {
  const { changedAt } = locale;
  ctx.enqueue({
    tenantId,
    deviceId,
    aggregateId: tenantId,
    eventType: 'tenant.locale_set',
    payload: { locale },
    occurredAt: changedAt,
  });
  // Kept with the event in one transaction, so that backfillLocaleSync does not send this locale a
  // second time.
  ctx.db.run(SET_SENT_AT, tenantId, changedAt);
}

/**
 * The presence of the row is what counts, not its instant.
 */
const WAS_SENT = 'SELECT 1 FROM locale_sync_state WHERE tenant_id = ?';

/**
 * Where several changes share one instant, rowid picks the one inserted last.
 */
const LAST_LOCALE_CHANGE = `SELECT staff_id FROM audit_event
  WHERE tenant_id = ? AND action = 'settings.locale_changed' ORDER BY occurred_at DESC, rowid DESC LIMIT 1`;

/** Sends a locale that was set before tills told the cloud about it. Gives true when it queued the event. */
export function backfillLocaleSync(ctx: EngineContext, tenantId: string, deviceId: string): boolean {
  if (ctx.db.get(WAS_SENT, tenantId)) return false;
  const { configured, tenantTimeZone, currency } = getLocaleSettings(ctx.db, tenantId);
  // Without a locale row there are just the defaults, which nobody chose. No sync row is written,
  // so a later call looks again.
  if (!configured) return false;
  return withTransaction(ctx.db, () => {
    // Null when the audit trail holds no change of locale for this tenant.
    const staffId = ctx.db.get<{ staff_id: string | null }>(LAST_LOCALE_CHANGE, tenantId)?.staff_id ?? null;
    const changedAt = new Date().toISOString();
    enqueueLocale(ctx, tenantId, deviceId, { timeZone: tenantTimeZone, currency, staffId, changedAt });
    return true;
  });
}

const SET_LOCALE = `INSERT INTO locale_setting (tenant_id, time_zone, currency, country, updated_at)
  VALUES (?, ?, ?, ?, ?)
  ON CONFLICT (tenant_id) DO UPDATE SET time_zone = excluded.time_zone, currency = excluded.currency,
    country = excluded.country, updated_at = excluded.updated_at`;

/**
 * An existing row stays as it is, with its earlier instant.
 */
const KNOWN_TO_CLOUD = `INSERT INTO locale_sync_state (tenant_id, enqueued_at) VALUES (?, ?)
  ON CONFLICT (tenant_id) DO NOTHING`;

/** A locale that came from the cloud is not sent back. */
export function markLocaleKnownToCloud(db: Db, tenantId: string, now: string): void {
  db.run(KNOWN_TO_CLOUD, tenantId, now);
}

/** Takes the tenant's locale when a shop is activated or joined, before anything is sold. */
export function applyJoinLocale(
  ctx: EngineContext,
  tenantId: string,
  timeZone: string,
  currency: string,
  country: string = DEFAULT_COUNTRY,
): void {
  // Nothing is converted to upper case here, so "xof" is refused.
  if (!isValidTimeZone(timeZone) || !CURRENCY_CODE.test(currency)) {
    throw new RangeError('invalid locale from the cloud');
  }
  // Throws on an unknown country before anything has been written.
  const { code } = countryPack(country);
  // Any posted document refuses the whole call, even when the locale is the same; the country
  // merely decides which error is thrown.
  if (hasPostedDocuments(ctx.db, tenantId)) {
    if (code !== getLocaleSettings(ctx.db, tenantId).country) {
      throw new CountryImmutableError('this till already posted documents in another country');
    }
    throw new CurrencyImmutableError('this till already posted documents');
  }

  ctx.forgetMoneyScale(tenantId);
  withTransaction(ctx.db, () => {
    const now = new Date().toISOString();
    ctx.db.run(SET_LOCALE, tenantId, timeZone, currency, code, now);
    // The tenant counts as configured from here on, so without this mark the next backfill would
    // send the cloud its own locale.
    markLocaleKnownToCloud(ctx.db, tenantId, now);
  });
}
