import { localizedName, translate } from './translate.ts';

/** The record's name, or what stands in its place when the record is gone. */
export function localizedNameOr(
  record: { nameFr?: string | null; nameAr?: string | null } | null | undefined,
  fallback = '—',
): string {
  return record ? localizedName(record) : fallback;
}

/** The name of a purchase pack. */
export function localizedLabel(pack: { labelFr: string; labelAr?: string | null }): string {
  return localizedName({ nameFr: pack.labelFr, nameAr: pack.labelAr ?? null });
}

/** A formule under its name. A shop that calls it "Formule du midi" need not read the word twice. */
export function localizedComboTitle(combo: { nameFr: string; nameAr?: string | null }): string {
  const name = localizedName(combo);
  const word = translate('Formule {name}', { name: '' }).trim().toLowerCase();
  return name.toLowerCase().startsWith(word) ? name : translate('Formule {name}', { name });
}
