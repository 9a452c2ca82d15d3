import { COST_SCALE, QUANTITY_SCALE } from '@kavru/domain/scales';
import { decimalToSend, isDecimalInput, positiveMinorUnits } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { InputProblem } from '../ui/sending/input-problem.ts';

// Each of these gives what is sent for a typed text, or throws an `InputProblem`.

export function productToSend(productId: string): string {
  if (productId === '') throw new InputProblem(translate('Choisissez un produit sur chaque ligne.'));
  return productId;
}

export function quantityToSend(typed: string): string {
  if (positiveMinorUnits(typed, QUANTITY_SCALE) !== null) return decimalToSend(typed);
  throw new InputProblem(translate("Quantité invalide (jusqu'à 3 décimales, plus que zéro)."));
}

/** A blank cost is none. */
export function costToSend(typed: string): string | null {
  if (typed.trim() === '') return null;
  if (!isDecimalInput(typed, COST_SCALE)) throw invalidCost();
  return decimalToSend(typed);
}

export function invalidCost(): InputProblem {
  return new InputProblem(translate("Coût unitaire invalide (jusqu'à 4 décimales)."));
}
