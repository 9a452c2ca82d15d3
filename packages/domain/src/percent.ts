import { Fixed } from '@kavru/decimal/fixed';

export const HUNDRED = Fixed.fromUnits(100n, 0);

/** Decimals of a percentage that a report shows. */
export const PERCENT_SCALE = 1;

/** A part in percent of a whole, or null when the whole is zero. */
export function partInPercent(part: Fixed, whole: Fixed): string | null {
  return whole.isZero() ? null : part.mulExact(HUNDRED).div(whole, PERCENT_SCALE).toString();
}
