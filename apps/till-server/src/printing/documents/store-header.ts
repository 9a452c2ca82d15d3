import {
  type CountryPack,
  countryPack,
  DEFAULT_COUNTRY,
  type IdentitySpec,
  type Language,
} from '@kavru/domain/country-packs';

/** What stands at the head and foot of every document of the shop. */
export interface StoreHeader {
  name: string;
  address: string | null;
  phone: string | null;
  /** The Moroccan registration numbers under their older names; only for Morocco. */
  ice?: string | null;
  taxId?: string | null;
  /** One entry for each registration number that the country prints on receipts. */
  ids?: SellerIds;
  /** The country pack's code; absent for Morocco. */
  country?: string;
  /** `null` prints the usual thank-you line. */
  footer: string | null;
}

export type SellerIds = Readonly<Record<string, string | null>>;

/** The part of the header that the shop writes in its printer settings. */
export interface HeaderSettings {
  address: string | null;
  phone: string | null;
  ids: SellerIds;
  footer: string | null;
}

/** The trade register number belongs on invoices, not on receipts. */
const NOT_ON_RECEIPTS = 'rc';

export function receiptSellerIds(pack: CountryPack): IdentitySpec[] {
  return pack.sellerIds.filter((spec) => spec.key !== NOT_ON_RECEIPTS);
}

export function buildStoreHeader(name: string, settings: HeaderSettings, pack: CountryPack): StoreHeader {
  const { address, phone, footer } = settings;
  const ids = Object.fromEntries(
    receiptSellerIds(pack).map((spec) => [spec.key, idValue(settings.ids, spec.key)]),
  );
  if (pack.code !== DEFAULT_COUNTRY) return { name, address, phone, ids, country: pack.code, footer };
  return { name, address, phone, ice: idValue(ids, 'ice'), taxId: idValue(ids, 'if'), ids, footer };
}

/** The seller ids of a header, also of one written before headers had a list of them. */
export function storeIds(store: StoreHeader): SellerIds {
  return store.ids ?? { ice: store.ice ?? null, if: store.taxId ?? null };
}

export function headerPack(store: StoreHeader): CountryPack {
  return countryPack(store.country ?? DEFAULT_COUNTRY);
}

/** "ICE 001234567000089" and so on, in the country's order, without the numbers that the shop left empty. */
export function sellerIdLines(ids: SellerIds, pack: CountryPack, lang: Language): string[] {
  return receiptSellerIds(pack).flatMap((spec) => {
    const value = idValue(ids, spec.key);
    return value ? [`${spec.label[lang] ?? spec.label.fr} ${value}`] : [];
  });
}

function idValue(ids: SellerIds, key: string): string | null {
  return (Object.hasOwn(ids, key) && ids[key]) || null;
}
