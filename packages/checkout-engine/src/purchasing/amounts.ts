import { Fixed } from '@kavru/decimal/fixed';
import { COST_SCALE, QUANTITY_SCALE } from '@kavru/domain/scales';
import { assertQuantityInBounds, boundedAmount, quantityOf, sumOf } from '../amounts.ts';

// What is received, paid or owed of an order or an invoice is never stored, only added up.

/** What is bought and transferred is valued with two decimals, also in a currency that has none. */
export const MONEY_SCALE = 2;

export const NO_MONEY = Fixed.zero(MONEY_SCALE);

export function moneyOf(text: string): Fixed {
  return Fixed.fromString(text, MONEY_SCALE);
}

/** A null counts as nothing. */
export function quantitySum(texts: readonly (string | null)[]): Fixed {
  return sumOf(
    texts.map((text) => quantityOf(text ?? '0')),
    QUANTITY_SCALE,
  );
}

/** A null counts as nothing. */
export function moneySum(values: readonly (Fixed | string | null)[]): Fixed {
  return sumOf(
    values.map((value) => (value instanceof Fixed ? value : moneyOf(value ?? '0'))),
    MONEY_SCALE,
  );
}

/** The exact product, rounded once. */
export function lineValue(quantity: Fixed, unitCost: string): Fixed {
  return quantity.mul(Fixed.fromString(unitCost, COST_SCALE), MONEY_SCALE);
}

export function valueIfCosted(quantity: Fixed, unitCost: string | null): Fixed | null {
  return unitCost === null ? null : lineValue(quantity, unitCost);
}

// What a request brings

export function positive(value: Fixed, what: string): Fixed {
  if (value.units <= 0n) throw new RangeError(`${what} must be positive, got ${value}`);
  return value;
}

export function positiveQuantity(text: string, what: string): Fixed {
  const quantity = positive(quantityOf(text), what);
  assertQuantityInBounds(quantity);
  return quantity;
}

/** Bounded like an amount that was typed, since the database adds documents up. */
export function documentTotal(lines: readonly { lineTotal: Fixed }[]): string {
  const total = moneySum(lines.map((line) => line.lineTotal));
  return boundedAmount(total.toString(), MONEY_SCALE, 'total').toString();
}

// Sums made by the database

/** The sum travels as text: a number would lose centimes. */
export function moneyOfHundredths(sum: string | null): Fixed {
  return Fixed.fromUnits(BigInt(sum ?? 0), MONEY_SCALE);
}
