import { countryPack, DEFAULT_COUNTRY, DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import type { LocalePack, SessionSummary } from '../api/records/session.ts';
import { useSession } from '../api/session.ts';
import { currentLanguage } from '../language/translate.ts';
import { currencyTexts } from './currency-texts.ts';
import { currencySymbolIn, defaultMoneyScale, formatAmount, formatDecimal, setMoneyScale } from './money.ts';

/** The shop's money and country, with the currency's names in the current language. */
export interface ShopLocale {
  currency: string;
  scale: number;
  country: string;
  /** Absent for a shop in Morocco. */
  pack: LocalePack | undefined;
  unit: string;
  sign: string;
  name: string;
  names: string;
  symbol: string;
  /** `unit` and `sign` in French whatever the language, for texts that leave the shop. */
  unitMark: string;
  signMark: string;
  fmt: (amount: string) => string;
}

function localeOf(me: Pick<SessionSummary, 'locale'> | undefined): ShopLocale {
  const locale = me?.locale;
  const currency = locale?.currency ?? DEFAULT_CURRENCY;
  const language = currentLanguage();
  const texts = currencyTexts(currency, language);
  const french = currencyTexts(currency, 'fr');
  return {
    currency,
    scale: typeof locale?.moneyScale === 'number' ? locale.moneyScale : defaultMoneyScale(currency),
    country: locale?.country ?? DEFAULT_COUNTRY,
    pack: locale?.pack,
    unit: texts.unit,
    sign: texts.sign,
    name: texts.one,
    names: texts.many,
    symbol: currencySymbolIn(currency, language),
    unitMark: french.unit,
    signMark: french.sign,
    fmt: (amount) => formatAmount(amount, currency, language),
  };
}

let shown: Pick<SessionSummary, 'locale'> | undefined;

/** Called on every draw while somebody is signed in: from then on amounts follow that shop's currency. */
export function setSessionLocale(me: Pick<SessionSummary, 'locale'>): void {
  shown = me;
  setMoneyScale(localeOf(me).scale);
}

export function currentLocale(): ShopLocale {
  return localeOf(shown);
}

export function useLocale(): ShopLocale {
  return localeOf(useSession().me);
}

export const currencyUnit = (): string => currentLocale().unit;
export const currencyUnitMark = (): string => currentLocale().unitMark;
export const currencySign = (): string => currentLocale().sign;
export const currencySignMark = (): string => currentLocale().signMark;
export const currencyCode = (): string => currentLocale().currency;
export const currencyName = (plural = false): string =>
  plural ? currentLocale().names : currentLocale().name;

/** "1 250,00 MAD", for a sentence. */
export const amountWithUnit = (amount: string): string => `${formatDecimal(amount)} ${currencyUnit()}`;

/** Sessions of the default country carry no pack: its rates are known here. */
export function vatRatesOf(pack: LocalePack | undefined): { rates: readonly string[]; defaultRate: string } {
  const { vatRates, defaultVatRate } = pack ?? countryPack(DEFAULT_COUNTRY);
  return { rates: vatRates, defaultRate: defaultVatRate };
}
