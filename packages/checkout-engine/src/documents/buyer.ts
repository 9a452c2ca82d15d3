import {
  type CountryPack,
  DEFAULT_COUNTRY,
  type IdentitySpec,
  isValidIdentity,
} from '@kavru/domain/country-packs';
import { BUYER_TEXT_MAX } from '@kavru/domain/input-limits';
import { membersOf } from '@kavru/domain/json-values';
import { documentText } from './document-text.ts';

/** Whom a document is made out to. What is empty is left out, but for the name. */
export interface Buyer {
  name: string;
  /** The Moroccan registration numbers have fields of their own. */
  ice?: string;
  taxId?: string;
  rc?: string;
  /** Those of every other country, by the keys of its pack. */
  ids?: Record<string, string>;
  address?: string;
  phone?: string;
}

/** As it was typed, not yet checked. */
export type BuyerRequest = { readonly [Name in keyof Buyer]?: unknown };

const MA_LEGACY_FIELDS = new Map<string, keyof Buyer>([
  ['ice', 'ice'],
  ['if', 'taxId'],
  ['rc', 'rc'],
]);

/** Numbers that people copy in groups of digits. */
const SPACELESS_KEYS = new Set(['ice', 'ninea']);

export function normalizeBuyer(
  sent: BuyerRequest | null | undefined,
  { nameRequired, pack }: { nameRequired: boolean; pack: CountryPack },
): Buyer {
  const typed = sent ?? {};
  const name = documentText(typed.name, 'buyer name', BUYER_TEXT_MAX.name);
  if (name === null && nameRequired) throw new RangeError("the document needs the buyer's name");

  const moroccan = pack.code === DEFAULT_COUNTRY;
  const typedIds = membersOf(typed.ids);
  const ids: Record<string, string> = {};
  for (const spec of pack.buyerIds) {
    const olderField = moroccan ? MA_LEGACY_FIELDS.get(spec.key) : undefined;
    const id = identityOf(typedIds[spec.key] ?? (olderField && typed[olderField]), spec);
    if (id) ids[spec.key] = id;
  }
  const identities = moroccan ? moroccanIds(ids, typed) : Object.keys(ids).length > 0 && { ids };
  const address = documentText(typed.address, 'buyer address', BUYER_TEXT_MAX.address);
  const phone = documentText(typed.phone, 'buyer phone', BUYER_TEXT_MAX.phone);
  return { name: name ?? '', ...identities, ...(address && { address }), ...(phone && { phone }) };
}

function identityOf(value: unknown, spec: IdentitySpec): string | null {
  const { key, label, maxLength } = spec;
  const text = documentText(value, `buyer ${label.fr}`, Math.max(20, maxLength));
  if (text === null) return null;
  const id = SPACELESS_KEYS.has(key) ? text.replace(/\s/g, '') : text;
  if (isValidIdentity(spec, id)) return id;
  throw new RangeError(key === 'ice' ? 'an ICE is 15 digits' : `a ${label.fr} is invalid`);
}

function moroccanIds(ids: Record<string, string>, typed: BuyerRequest): Pick<Buyer, 'ice' | 'taxId' | 'rc'> {
  const { ice } = ids;
  const taxId = ids.if ?? documentText(typed.taxId, 'buyer IF', BUYER_TEXT_MAX.taxId);
  const rc = ids.rc ?? documentText(typed.rc, 'buyer RC', BUYER_TEXT_MAX.rc);
  return { ...(ice && { ice }), ...(taxId && { taxId }), ...(rc && { rc }) };
}
