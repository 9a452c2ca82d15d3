import { baseUnitLabel, type IngredientUnit } from '../format/units.ts';
import { localizedName, markTranslatable, translate } from '../language/translate.ts';
import { navigate } from '../shell/hash-route.ts';
import { localStore } from '../shell/storage.ts';

/** Why something was lost; the codes are the engine's. */
export const WASTE_REASONS = [
  { code: 'casse', label: markTranslatable('Casse') },
  { code: 'perime', label: markTranslatable('Périmé') },
  { code: 'offert', label: markTranslatable('Offert') },
] as const;

export interface NetContent {
  qty: string;
  unit: 'kg' | 'L';
}

export type WasteTarget =
  { kind: 'ingredient'; unit: IngredientUnit; content: NetContent | null } | { kind: 'product' };

/** One thing that can be declared lost. */
export interface WasteChoice {
  productId: string;
  label: string;
  target: WasteTarget;
}

export function wasteChoiceOf(ingredient: {
  productId: string;
  label: string;
  unit: IngredientUnit;
}): WasteChoice {
  const { productId, label, unit } = ingredient;
  return { productId, label, target: { kind: 'ingredient', unit, content: null } };
}

export function wasteUnitLabel(target: WasteTarget | null | undefined): string {
  return target?.kind === 'ingredient' ? baseUnitLabel(target.unit) : translate('unités');
}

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

/** The first record of each id, in the order of the list. */
export function uniqueById<T extends { id: string }>(records: readonly T[]): T[] {
  const seen = new Map<string, T>();
  for (const record of records) if (!seen.has(record.id)) seen.set(record.id, record);
  return [...seen.values()];
}

export function readDepletionDismissals(): string | null {
  return localStore.read('kavru.cafe.depletion.dismissed');
}

export const RECIPES_TAB_KEY = 'kavru.recettes.tab';

/** Goes to the recipes page, with one of its tabs open. */
export function openRecipesTab(tab: string): void {
  localStore.write(RECIPES_TAB_KEY, tab);
  navigate('/recettes');
}
