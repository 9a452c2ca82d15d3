import { divideHalfUp, formatScaled, parseScaled } from '../format/exact-numbers.ts';
import { thousandths } from './quantities.ts';

/** Quantities times their unit costs, unrounded: seven decimals. `null` as soon as one cost is unknown. */
export function totalCost(
  parts: readonly { quantity: string; cost: string | null | undefined }[],
): bigint | null {
  let total = 0n;
  for (const { quantity, cost } of parts) {
    if (!cost) return null;
    total += thousandths(quantity) * parseScaled(cost, 4);
  }
  return total;
}

/** A total spread over so many units, with the four decimals of a cost. */
export function costPer(total: bigint, quantity = '1'): string {
  return formatScaled(divideHalfUp(total, thousandths(quantity)), 4);
}
