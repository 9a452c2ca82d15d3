import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { HUNDRED } from '@kavru/domain/percent';
import { COST_SCALE, QUANTITY_SCALE, RATE_SCALE } from '@kavru/domain/scales';

/** Money as text, or as a decimal that already has the tenant's money scale. */
export type Amount = string | Fixed;

export function amountOf(value: Amount, scale: number): Fixed {
  return typeof value === 'string' ? Fixed.fromString(value, scale) : value;
}

/** A million million: only a code that was scanned into the field reads like it, and balances would lose centimes. */
const TOO_MUCH = Fixed.whole(10n ** 12n);

export function isTooMuch(amount: Fixed): boolean {
  return reaches(amount, TOO_MUCH);
}

/** Money as a request brings it, read strictly. `what` names it in the refusal; its sign is the caller's to judge. */
export function boundedAmount(text: string, scale: number, what: string): Fixed {
  const amount = Fixed.fromString(text, scale);
  if (isTooMuch(amount)) throw new RangeError(`${what} amount is too large: ${text}`);
  return amount;
}

/** Gives the cost as it is stored. Zero is a gift; less would falsify the value of the stock and every margin. */
export function checkedUnitCost(text: string): string {
  const cost = boundedAmount(text, COST_SCALE, 'unit cost');
  if (cost.isNegative()) throw new RangeError('unit cost cannot be negative');
  return cost.toString();
}

/** The store adds quantities up as 64-bit thousandths, which a scanned code would overflow. */
const TOO_MANY = Fixed.whole(10n ** 9n);

export function assertQuantityInBounds(quantity: Fixed): void {
  if (reaches(quantity, TOO_MANY)) {
    throw new RangeError(`a quantity must be under ${TOO_MANY} units, got ${quantity}`);
  }
}

function reaches(value: Fixed, bound: Fixed): boolean {
  return (value.isNegative() ? value.neg() : value).cmp(bound.rescale(value.scale)) >= 0;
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

export const NO_QUANTITY = Fixed.zero(QUANTITY_SCALE);

export function quantityOf(text: string): Fixed {
  return Fixed.fromString(text, QUANTITY_SCALE);
}

/** Sums made by the database are whole thousandths. */
export function quantityOfMilli(milli: number): Fixed {
  return Fixed.fromUnits(BigInt(milli), QUANTITY_SCALE);
}

export function milliToQuantity(milli: number): string {
  return quantityOfMilli(milli).toString();
}

/** A count, or a limit in whole units, as a quantity. */
export function wholeQuantity(units: number): Fixed {
  return Fixed.whole(units).rescale(QUANTITY_SCALE);
}
