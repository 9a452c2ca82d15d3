import type { CountryPack } from '@kavru/domain/country-packs';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { postedDocumentCount } from '../lookups.ts';
import { applyCloudLocale, type CloudLocaleReport, type CloudLocaleResult } from './cloud-locale.ts';
import type { LocaleContext } from './context.ts';
import {
  applyJoinLocale,
  backfillLocaleSync,
  type SetLocaleSettings,
  setLocaleSettings,
} from './locale-changes.ts';
import { applyOutletKind, getOutletKind, type OutletKind } from './outlet-kind.ts';
import { businessDateNow, getCountryPack, getLocaleSettings, type LocaleSettings } from './settings.ts';
import { applyPendingZone } from './zone-changes.ts';

export const localeMethods = {
  localeCtx(this: CheckoutEngine): LocaleContext {
    return { ...engineContext(this), forgetMoneyScale: (tenantId) => this.moneyScales.delete(tenantId) };
  },

  getLocaleSettings(this: CheckoutEngine, tenantId: string): LocaleSettings {
    return getLocaleSettings(this.db, tenantId);
  },
  /** The rules of the tenant's country. */
  getCountryPack(this: CheckoutEngine, tenantId: string): CountryPack {
    return getCountryPack(this.db, tenantId);
  },
  /** The date under which what happens now, or at `now` in milliseconds, is filed. */
  businessDateNow(this: CheckoutEngine, tenantId: string, now?: number): string {
    return businessDateNow(this.db, tenantId, now);
  },
  postedDocumentCount(this: CheckoutEngine, tenantId: string): number {
    return postedDocumentCount(this.db, tenantId);
  },

  setLocaleSettings(this: CheckoutEngine, params: SetLocaleSettings): { timeZone: string; currency: string } {
    return setLocaleSettings(this.localeCtx(), params);
  },
  backfillLocaleSync(this: CheckoutEngine, tenantId: string, deviceId: string): boolean {
    return backfillLocaleSync(this.localeCtx(), tenantId, deviceId);
  },
  applyJoinLocale(
    this: CheckoutEngine,
    tenantId: string,
    timeZone: string,
    currency: string,
    country?: string,
  ): void {
    applyJoinLocale(this.localeCtx(), tenantId, timeZone, currency, country);
  },
  applyCloudLocale(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    report: CloudLocaleReport,
  ): CloudLocaleResult {
    return applyCloudLocale(this.localeCtx(), tenantId, deviceId, report);
  },
  /** Only inside the transaction that opens or closes a shift. */
  applyPendingZone(this: CheckoutEngine, tenantId: string, deviceId: string): void {
    applyPendingZone(this.localeCtx(), tenantId, deviceId);
  },

  getOutletKind(this: CheckoutEngine, tenantId: string): OutletKind {
    return getOutletKind(this.db, tenantId);
  },
  applyOutletKind(
    this: CheckoutEngine,
    tenantId: string,
    outletId: string,
    kind: string,
  ): { applied: boolean } {
    return applyOutletKind(this.db, tenantId, outletId, kind);
  },
};
