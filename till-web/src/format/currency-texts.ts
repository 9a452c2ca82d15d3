import type { Language } from '@kavru/domain/country-packs';

export interface CurrencyTexts {
  /** Written after every amount on screen. */
  unit: string;
  sign: string;
  one: string;
  many: string;
}

const DIRHAM: Record<Language, CurrencyTexts> = {
  fr: { unit: 'MAD', sign: 'DH', one: 'dirham', many: 'dirhams' },
  ar: { unit: 'درهم', sign: 'درهم', one: 'درهم', many: 'درهم' },
  en: { unit: 'MAD', sign: 'DH', one: 'dirham', many: 'dirhams' },
};

const francCfa = (code: string): Record<Language, CurrencyTexts> => ({
  fr: { unit: 'F CFA', sign: 'F CFA', one: 'franc CFA', many: 'francs CFA' },
  ar: { unit: 'F CFA', sign: 'F CFA', one: 'فرنك CFA', many: 'فرنك CFA' },
  en: { unit: code, sign: 'F CFA', one: 'CFA franc', many: 'CFA francs' },
});

const CURRENCY_TEXTS: ReadonlyMap<string, Record<Language, CurrencyTexts>> = new Map([
  ['MAD', DIRHAM],
  ['XOF', francCfa('XOF')],
  ['XAF', francCfa('XAF')],
]);

export function currencyTexts(currency: string, language: Language): CurrencyTexts {
  return (
    CURRENCY_TEXTS.get(currency)?.[language] ?? {
      unit: currency,
      sign: currency,
      one: currency,
      many: currency,
    }
  );
}
