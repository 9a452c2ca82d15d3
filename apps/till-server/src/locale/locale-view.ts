import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import {
  type CountryPack,
  DEFAULT_COUNTRY,
  demoNoticeText,
  type IdentitySpec,
  packMobileMoneyProviders,
} from '@kavru/domain/country-packs';
import { formatUtcOffset, utcOffsetMinutes } from '@kavru/domain/time/local-time';

/** Where the shop is, as its screens need to know it. */
export interface LocaleView {
  /** The zone that counts: the outlet's own, else the tenant's. */
  timeZone: string;
  currency: string;
  /** Of that zone, now. */
  utcOffsetMinutes: number;
  /** The same as text: "+01:00". */
  utcOffset: string;
  tenantTimeZone: string;
  outletTimeZone: string | null;
  /** Announced, and in force once no shift is open any more. */
  pendingTimeZone: string | null;
}

export interface LocaleWithPack extends LocaleView {
  country: string;
  moneyScale: number;
  pack: PackView;
}

/** The part of a country's rules that the screens follow. */
type PackView = Pick<
  CountryPack,
  | 'tier'
  | 'currency'
  | 'vatRates'
  | 'defaultVatRate'
  | 'languages'
  | 'defaultLanguage'
  | 'tenderMethods'
  | 'mobileMoneyProviders'
> & {
  /** There for every tier: the screens look at `tier` to decide whether to show it. */
  demoNotice: string;
  sellerIds: IdentityView[];
  buyerIds: IdentityView[];
};

type IdentityView = Pick<IdentitySpec, 'key' | 'label'>;

function localeInfo(engine: CheckoutEngine, tenantId: string): LocaleView {
  const { timeZone, currency, tenantTimeZone, outletTimeZone, pendingTimeZone } =
    engine.getLocaleSettings(tenantId);
  const offset = utcOffsetMinutes(timeZone);
  return {
    timeZone,
    currency,
    utcOffsetMinutes: offset,
    utcOffset: formatUtcOffset(offset),
    tenantTimeZone,
    outletTimeZone,
    pendingTimeZone,
  };
}

export function localeWithPack(engine: CheckoutEngine, tenantId: string): LocaleWithPack {
  const { country, moneyScale } = engine.getLocaleSettings(tenantId);
  return {
    ...localeInfo(engine, tenantId),
    country,
    moneyScale,
    pack: packView(engine.getCountryPack(tenantId)),
  };
}

/** The screens know the default country by heart. */
export function meLocale(engine: CheckoutEngine, tenantId: string): LocaleView | LocaleWithPack {
  const { country } = engine.getLocaleSettings(tenantId);
  return country === DEFAULT_COUNTRY ? localeInfo(engine, tenantId) : localeWithPack(engine, tenantId);
}

function packView(pack: CountryPack): PackView {
  return {
    tier: pack.tier,
    demoNotice: demoNoticeText(pack.languages),
    currency: pack.currency,
    vatRates: pack.vatRates,
    defaultVatRate: pack.defaultVatRate,
    sellerIds: pack.sellerIds.map(idView),
    buyerIds: pack.buyerIds.map(idView),
    languages: pack.languages,
    defaultLanguage: pack.defaultLanguage,
    tenderMethods: pack.tenderMethods,
    mobileMoneyProviders: packMobileMoneyProviders(pack),
  };
}

function idView({ key, label }: IdentitySpec): IdentityView {
  return { key, label };
}
