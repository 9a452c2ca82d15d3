import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';

/** Money as text, or as a decimal that already has the tenant's money scale. */
export type Amount = string | Fixed;

export const QUANTITY_SCALE = 3;
/** Percentages and tax rates. */
export const RATE_SCALE = 4;

export const HUNDRED = Fixed.fromUnits(100n, 0);

export function amountOf(value: Amount, scale: number): Fixed {
  return typeof value === 'string' ? Fixed.fromString(value, scale) : value;
}

/** Rounded once, to the scale of the amount. */
export function percentOf(amount: Fixed, percent: string): Fixed {
  return amount.mulExact(Fixed.fromString(percent, RATE_SCALE)).div(HUNDRED, amount.scale);
}

export function sumOf(amounts: readonly Fixed[], scale: number): Fixed {
  return amounts.reduce((sum, amount) => sum.add(amount), Fixed.zero(scale));
}

/** The sum of a column of posted amounts, as the store has them; null counts as nothing. */
export function sumOfStored<Column extends string>(
  rows: readonly Record<Column, string | null>[],
  column: Column,
  scale: number,
): Fixed {
  return rows.reduce((sum, row) => sum.add(storedAmount(row[column] ?? '0', scale)), Fixed.zero(scale));
}

export function atLeastZero(amount: Fixed): Fixed {
  return amount.isNegative() ? Fixed.zero(amount.scale) : amount;
}

export function smallerOf(a: Fixed, b: Fixed): Fixed {
  return a.cmp(b) <= 0 ? a : b;
}
