// What option groups, options, formules and their slots have in common: two names and a place in a list.

export interface MenuEntryInput {
  nameFr: string;
  nameAr?: string | null | undefined;
  /** Absent: where the entry stands now, or where it stands in the list that is saved. */
  sortOrder?: number | undefined;
}

export function hasFrenchName(entry: { nameFr?: unknown } | null | undefined): boolean {
  return typeof entry?.nameFr === 'string' && entry.nameFr.trim() !== '';
}

/** The names as they are stored. */
export function namesOf({ nameFr, nameAr }: MenuEntryInput): { nameFr: string; nameAr: string | null } {
  if (nameAr != null && typeof nameAr !== 'string') throw new RangeError('nameAr must be text');
  return { nameFr: nameFr.trim(), nameAr: nameAr?.trim() || null };
}

export function sortOrderOf(entry: Pick<MenuEntryInput, 'sortOrder'>, otherwise: number): number {
  const sortOrder = entry.sortOrder ?? otherwise;
  if (!Number.isSafeInteger(sortOrder)) throw new RangeError('sortOrder must be a whole number');
  return sortOrder;
}
