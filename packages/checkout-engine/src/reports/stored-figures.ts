import type { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';

/** Sales count forwards and returns backwards. */
export type Sign = 1 | -1;

/** A stored amount or quantity as it counts in a report. A column that was left empty counts as nothing. */
export function figureOf(text: string | null, scale: number, sign: Sign = 1): Fixed {
  const figure = storedAmount(text || '0', scale);
  return sign === 1 ? figure : figure.neg();
}

/** The entry of a map of running sums, made on first use. */
export function tallyIn<Key, Tally>(tallies: Map<Key, Tally>, key: Key, start: () => Tally): Tally {
  const tally = tallies.get(key) ?? start();
  tallies.set(key, tally);
  return tally;
}
