import { Fixed } from '@kavru/decimal/fixed';
import { RATE_SCALE } from './scales.ts';

export const HUNDRED = Fixed.whole(100);

/** What is left of an amount once the tax in it is taken out. */
export function withoutTax(amount: Fixed, ratePercent: string): Fixed {
  const withTax = HUNDRED.rescale(RATE_SCALE).add(Fixed.fromString(ratePercent, RATE_SCALE));
  return amount.mulExact(HUNDRED).div(withTax, amount.scale);
}

/** Decimals of a percentage that a report shows. */
export const PERCENT_SCALE = 1;

/** A part in percent of a whole, or null when the whole is zero. */
export function partInPercent(part: Fixed, whole: Fixed): string | null {
  return whole.isZero() ? null : part.mulExact(HUNDRED).div(whole, PERCENT_SCALE).toString();
}
