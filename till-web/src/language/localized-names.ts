import { localizedName } from './translate.ts';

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
