import { COUNTRY_PACKS, countryPack, DEFAULT_COUNTRY, type Language } from '@kavru/domain/country-packs';
import type { IdentityLabel, LocalePack } from '../api/records/session.ts';
import { translate } from '../language/translate.ts';

const ID_MAX_LENGTHS: ReadonlyMap<string, number> = new Map(
  [...COUNTRY_PACKS.values()].flatMap((pack) => pack.sellerIds).map(({ key, maxLength }) => [key, maxLength]),
);

/** Sessions of the default country carry no pack to name the numbers. */
const DEFAULT_PACK = countryPack(DEFAULT_COUNTRY);

type Pack = Pick<LocalePack, 'sellerIds' | 'buyerIds'> | undefined;
type Ids = Readonly<Record<string, string | null | undefined>>;

/** A shop or buyer with its numbers, by key or in the fields of older records. */
export interface IdentityHolder {
  ids?: Ids | null;
  ice?: string | null;
  taxId?: string | null;
  rc?: string | null;
}

export function sellerIdDefs(pack: Pack): readonly IdentityLabel[] {
  return pack?.sellerIds ?? DEFAULT_PACK.sellerIds;
}

export function buyerIdDefs(pack: Pack): readonly IdentityLabel[] {
  return pack?.buyerIds ?? DEFAULT_PACK.buyerIds;
}

/** The trade register stands on invoices, not on receipts. */
export function sellerIdDefsWithoutRc(pack: Pack): readonly IdentityLabel[] {
  return sellerIdDefs(pack).filter(({ key }) => key !== 'rc');
}

export function hasTradeRegisterId(pack: Pack): boolean {
  return sellerIdDefs(pack).some(({ key }) => key === 'rc');
}

export function idDefLabel(definition: IdentityLabel, language: Language): string {
  return definition.label[language] ?? definition.label.fr ?? definition.key;
}

export function storeIdValues(store: IdentityHolder): Ids {
  return store.ids ?? { ice: store.ice ?? null, if: store.taxId ?? null, rc: store.rc ?? null };
}

function idLines(definitions: readonly IdentityLabel[], ids: Ids, language: Language): string[] {
  return definitions.flatMap((definition) => {
    const value = ids[definition.key];
    return value ? [`${idDefLabel(definition, language)} ${value}`] : [];
  });
}

/** "ICE 001234567000089": what a receipt prints of the shop's numbers. */
export function storeIdLines(store: IdentityHolder, pack: Pack, language: Language): string[] {
  return idLines(sellerIdDefsWithoutRc(pack), storeIdValues(store), language);
}

/** `storeIdLines` for invoices, quotes and delivery notes, trade register included. */
export function storeIdLinesAll(store: IdentityHolder, pack: Pack, language: Language): string[] {
  return idLines(sellerIdDefs(pack), storeIdValues(store), language);
}

export function buyerIdLines(buyer: IdentityHolder, pack: Pack, language: Language): string[] {
  const older = [
    ['ICE', buyer.ice],
    ['IF', buyer.taxId],
    ['RC', buyer.rc],
  ].flatMap(([label, value]) => (value ? [`${label} ${value}`] : []));
  return [...older, ...(buyer.ids ? idLines(buyerIdDefs(pack), buyer.ids, language) : [])];
}

export interface IdentityField {
  key: string;
  label: string;
  maxLength?: number;
}

/** The fields in which a shop types its numbers for the receipt. */
export function sellerIdFields(pack: Pack, language: Language): IdentityField[] {
  return sellerIdDefsWithoutRc(pack).map((definition) => {
    const { key } = definition;
    const label = key === 'if' ? translate('Identifiant fiscal (IF)') : idDefLabel(definition, language);
    const maxLength = pack && ID_MAX_LENGTHS.get(key);
    return maxLength ? { key, label, maxLength } : { key, label };
  });
}
