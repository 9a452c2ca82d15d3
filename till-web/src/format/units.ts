import { markTranslatable, translate, translatedTable } from '../language/translate.ts';
import { formatScaled, parseScaled, trimDecimal } from './exact-numbers.ts';

export type IngredientUnit = 'kg' | 'litre' | 'piece';

/** The units products are sold in, in the current language at each reading. */
export const UNIT_LABELS = translatedTable(markTranslatable({ piece: 'pce', kg: 'kg', litre: 'L' }));

/** What follows a quantity or price. A shop may give its own name to a piece: "boîte", "paire". */
export function unitAbbreviation(product: { unit?: string | null; unitLabel?: string | null }): string {
  if (product.unit === 'piece' && product.unitLabel) return product.unitLabel;
  return product.unit === 'kg' || product.unit === 'litre' ? UNIT_LABELS[product.unit] : UNIT_LABELS.piece;
}

/** Ingredients are typed and shown in the small unit: a recipe takes 250 g, not 0.250 kg. */
export const BASE_UNITS = markTranslatable({ kg: 'g', litre: 'ml', piece: 'pce' });

export function baseUnitLabel(unit: IngredientUnit): string {
  return translate(BASE_UNITS[unit]);
}

const STOCK_QUANTITY = /^-?[0-9]+(?:[.,][0-9]{0,3}0*)?$/;

/** A quantity of stock as a number of the small unit: 1.250 kg as "1250", 2.500 pieces as "2.5". */
export function displayQuantity(quantity: string, unit: IngredientUnit): string {
  const text = quantity.trim();
  if (!STOCK_QUANTITY.test(text)) throw new Error(`not a quantity of stock: ${quantity}`);
  const decimal = text.replace(',', '.');
  return unit === 'piece' ? trimDecimal(decimal) : formatScaled(parseScaled(decimal, 3), 0);
}

/** The unit words are the same in every language. */
export function formatBytes(size: number | null): string {
  if (size === null) return '—';
  if (size >= 1024 ** 3) return `${oneDecimal(size / 1024 ** 3)} Go`;
  if (size >= 1024 ** 2) return `${oneDecimal(size / 1024 ** 2)} Mo`;
  return `${Math.max(1, Math.round(size / 1024))} Ko`;
}

function oneDecimal(value: number): string {
  return (Math.round(value * 10) / 10).toFixed(1);
}
