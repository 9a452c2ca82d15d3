import { Fixed } from '@kavru/decimal/fixed';

/** Decimals of a rate of points for one unit of the currency. */
export const POINTS_RATE_SCALE = 4;

/** The points that pay `amount`. A started point counts whole: a payment costs no fewer points than it is worth. */
export function pointsForAmount(amount: Fixed, rate: string): number {
  return Number(amount.mulExact(Fixed.fromString(rate, POINTS_RATE_SCALE)).rescale(0, 'UP').units);
}
