import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '../money.ts';
import { partInPercent } from '../percent.ts';
import { COST_SCALE, QUANTITY_SCALE } from '../scales.ts';

// What a production takes, gives and costs. The till books by these rules, and its dialog shows the outcome by them.

const HALF_BATCH = 500n;
const BATCHES_MAX = 20_000n;

/** From half a batch to twenty, by halves. */
export function isBatchCount(thousandths: bigint): boolean {
  return thousandths > 0n && thousandths <= BATCHES_MAX && thousandths % HALF_BATCH === 0n;
}

/** Each line of a formula and its yield are rounded by themselves. */
export function forBatches(perBatch: Fixed, batches: Fixed): Fixed {
  return perBatch.mul(batches, QUANTITY_SCALE);
}

/** More than twice the formula's yield is a typing mistake. */
export function exceedsYield(produced: Fixed, expected: Fixed): boolean {
  return produced.cmp(expected.add(expected)) > 0;
}

/** Above zero when less came out than expected. */
export function yieldGap(produced: Fixed, expected: Fixed): { ecart: string; ecartPercent: string | null } {
  const ecart = expected.sub(produced);
  return {
    ecart: ecart.toString(),
    ecartPercent: partInPercent(ecart, expected),
  };
}

/** Exact, for the caller to round once. Null as soon as one cost is unknown. */
export function worthOf(rows: readonly { quantity: Fixed; unitCost: string | null }[]): Fixed | null {
  let sum = Fixed.zero(QUANTITY_SCALE + COST_SCALE);
  for (const { quantity, unitCost } of rows) {
    if (unitCost === null) return null;
    sum = sum.add(quantity.mulExact(storedAmount(unitCost, COST_SCALE)));
  }
  return sum;
}

export function costPerUnit(worth: Fixed | null, quantity: Fixed): string | null {
  return worth?.div(quantity, COST_SCALE).toString() ?? null;
}
