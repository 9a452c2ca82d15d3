import type { MobileMoneyProvider, TenderMethod } from './payment-methods.ts';

export type Language = 'fr' | 'ar' | 'en';

/** A registration number of the shop or of a buyer, and the form its whole value must have. */
export interface IdentitySpec {
  key: string;
  label: { fr: string; en: string; ar?: string };
  pattern: RegExp;
  maxLength: number;
}

/** Everything that changes from one country to the next. Ask the pack; never test a country code. */
export interface CountryPack {
  code: string;
  version: number;
  tier: 'production' | 'pilot' | 'demo';
  fiscal: { adapter: string };
  currency: { code: string; scale: number; symbol: string; symbolPosition: 'after' };
  timeZone: string;
  /** Percentages as decimal texts, in display order. */
  vatRates: readonly string[];
  defaultVatRate: string;
  /** In the order in which receipts print them. */
  sellerIds: readonly IdentitySpec[];
  buyerIds: readonly IdentitySpec[];
  languages: readonly Language[];
  defaultLanguage: Language;
  tenderMethods: readonly TenderMethod[];
  mobileMoneyProviders: readonly MobileMoneyProvider[];
}

/** A country code for which this build holds no pack. */
export class UnknownCountryError extends Error {
  readonly code: unknown;

  constructor(code: unknown) {
    super(`unknown country pack: ${JSON.stringify(code)}`);
    this.code = code;
  }
}

/** The country and the currency of a tenant that has none yet. */
export const DEFAULT_COUNTRY = 'MA';
export const DEFAULT_CURRENCY = 'MAD';

export const ICE: IdentitySpec = {
  key: 'ice',
  label: { fr: 'ICE', en: 'ICE', ar: 'ICE' },
  pattern: /^[0-9]{15}$/,
  maxLength: 15,
};
const IF = identity('if', 'IF', /^[0-9]{1,10}$/, 10);
const RC = identity('rc', 'RC', /^[A-Za-z0-9/ -]{1,20}$/, 20);
const NINEA = identity('ninea', 'NINEA', /^[A-Za-z0-9]{7,12}$/, 12);
const NCC = identity('ncc', 'NCC', /^[0-9]{7}[A-Za-z]$/, 8);
const NIF = identity('nif', 'NIF', /^[A-Za-z0-9]{1,20}$/, 20);
const IFU = identity('ifu', 'IFU', /^[0-9]{8}[A-Za-z]$/, 9);
const RCCM = identity('rccm', 'RCCM', /^.{1,40}$/, 40);

const MOROCCO: CountryPack = {
  code: 'MA',
  version: 1,
  tier: 'production',
  fiscal: { adapter: 'none' },
  currency: { code: 'MAD', scale: 2, symbol: 'DH', symbolPosition: 'after' },
  timeZone: 'Africa/Casablanca',
  vatRates: ['0', '7', '10', '14', '20'],
  defaultVatRate: '20',
  sellerIds: [ICE, IF, RC],
  buyerIds: [ICE],
  languages: ['fr', 'ar', 'en'],
  defaultLanguage: 'fr',
  tenderMethods: ['cash', 'external_terminal', 'credit', 'cheque', 'bank_transfer', 'loyalty'],
  mobileMoneyProviders: [],
};

/** What the countries of the CFA franc have in common. */
const CFA_FRANC_ZONE = {
  version: 1,
  tier: 'demo',
  fiscal: { adapter: 'none' },
  currency: { code: 'XOF', scale: 0, symbol: 'F CFA', symbolPosition: 'after' },
  defaultVatRate: '18',
  languages: ['fr', 'en'],
  defaultLanguage: 'fr',
  tenderMethods: [
    'cash',
    'external_terminal',
    'cheque',
    'bank_transfer',
    'credit',
    'loyalty',
    'mobile_money',
  ],
} as const;

const SENEGAL: CountryPack = {
  ...CFA_FRANC_ZONE,
  code: 'SN',
  tier: 'pilot',
  timeZone: 'Africa/Dakar',
  vatRates: ['0', '18'],
  sellerIds: [NINEA, RCCM],
  buyerIds: [NINEA],
  mobileMoneyProviders: ['wave', 'orange_money', 'free_money'],
};

const IVORY_COAST: CountryPack = {
  ...CFA_FRANC_ZONE,
  code: 'CI',
  timeZone: 'Africa/Abidjan',
  vatRates: ['0', '9', '18'],
  sellerIds: [NCC, RCCM],
  buyerIds: [NCC],
  mobileMoneyProviders: ['wave', 'orange_money', 'mtn_momo', 'moov_money'],
};

const TOGO: CountryPack = {
  ...CFA_FRANC_ZONE,
  code: 'TG',
  timeZone: 'Africa/Lome',
  vatRates: ['0', '18'],
  sellerIds: [NIF, RCCM],
  buyerIds: [NIF],
  mobileMoneyProviders: ['mixx', 'moov_money'],
};

const MALI: CountryPack = {
  ...CFA_FRANC_ZONE,
  code: 'ML',
  timeZone: 'Africa/Bamako',
  vatRates: ['0', '18'],
  sellerIds: [NIF, RCCM],
  buyerIds: [NIF],
  mobileMoneyProviders: ['orange_money', 'moov_money', 'wave', 'sama_money'],
};

const BURKINA_FASO: CountryPack = {
  ...CFA_FRANC_ZONE,
  code: 'BF',
  timeZone: 'Africa/Ouagadougou',
  vatRates: ['0', '10', '18'],
  sellerIds: [IFU, RCCM],
  buyerIds: [IFU],
  mobileMoneyProviders: ['orange_money', 'moov_money', 'wave', 'coris_money'],
};

export const COUNTRY_PACKS: ReadonlyMap<string, CountryPack> = new Map(
  [MOROCCO, SENEGAL, IVORY_COAST, TOGO, MALI, BURKINA_FASO].map((pack) => [pack.code, pack]),
);

export function countryPack(code: string): CountryPack {
  const pack = COUNTRY_PACKS.get(code);
  if (pack === undefined) throw new UnknownCountryError(code);
  return pack;
}

/** Whether a value given for an identity number has the form that the country demands. */
export function isValidIdentity(spec: IdentitySpec, value: string): boolean {
  return value.length <= spec.maxLength && spec.pattern.test(value);
}

export function packMobileMoneyProviders(pack: CountryPack): readonly MobileMoneyProvider[] {
  return pack.mobileMoneyProviders;
}

/** A demo pack sells and prints, but marks every document as not compliant. */
export function packIssuesCompliantDocuments(pack: CountryPack): boolean {
  return pack.tier !== 'demo';
}

/** The notice on documents of a demo pack. There is none in Arabic. */
const DEMO_NOTICE: ReadonlyMap<string, string> = new Map([
  ['fr', 'Document de démonstration — non conforme'],
  ['en', 'Demonstration document — not compliant'],
]);

export function demoNoticeText(languages: readonly string[]): string {
  return languages.flatMap((language) => DEMO_NOTICE.get(language) ?? []).join(' / ');
}

export function packDemoNotice(pack: CountryPack): string | null {
  return packIssuesCompliantDocuments(pack) ? null : demoNoticeText(pack.languages);
}

/** The note printed under amounts. */
const CURRENCY_NOTE: ReadonlyMap<string, string> = new Map([
  ['MAD', 'Montants en MAD (dirhams)'],
  ['XOF', 'Montants en francs CFA (XOF)'],
]);

export function currencyNote(code: string): string {
  return CURRENCY_NOTE.get(code) ?? `Montants en ${code}`;
}

function identity(key: string, name: string, pattern: RegExp, maxLength: number): IdentitySpec {
  return { key, label: { fr: name, en: name }, pattern, maxLength };
}
