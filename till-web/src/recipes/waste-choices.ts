/*
 * Describes what can be declared lost and for which reasons, for the form, the request check and
 * the waste tab alike. The `kind` of a target decides which unit is shown and how its quantity is
 * read.
 */
import { baseUnitLabel, type IngredientUnit } from '../format/units.ts';
import { markTranslatable, translate } from '../language/translate.ts';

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

/**
 * `unit` can be read only once `kind` is known to be an ingredient; a made product has none.
 */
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
  // Picks out three fields, so a caller may pass a whole ingredient record without its other
  // fields ending up in the choice.
  const { productId, label, unit } = ingredient;
  return { productId, label, target: { kind: 'ingredient', unit, content: null } };
}

export function wasteUnitLabel(target: WasteTarget | null | undefined): string {
  // A missing target falls back to units, as a made product does.
  return target?.kind === 'ingredient' ? baseUnitLabel(target.unit) : translate('unités');
}
