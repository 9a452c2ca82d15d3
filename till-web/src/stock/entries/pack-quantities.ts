import { divideHalfUp, formatScaled, parseScaled } from '../../format/exact-numbers.ts';
import { markTranslatable } from '../../language/translate.ts';
import { makeProblem, type Problem } from '../../ui/forms/problems.ts';

// An ingredient is bought in packs. A pack's factor is the number of stock units in it, with three decimals.

const PROBLEMS = markTranslatable({
  invalid: 'Quantité invalide.',
  decimals: '3 décimales au plus.',
  zero: 'La quantité doit être supérieure à 0.',
  inexact: 'Quantité inexacte : saisir en unité de base.',
  price: 'Prix du format invalide (2 décimales au plus).',
});

/** A typed number without a sign, as a count of its smallest unit. Zeros at the end of the fraction do not count. */
export function readTypedDecimal(text: string, scale: number): bigint | 'too-many-decimals' | null {
  const parts = /^([0-9]+)(?:[.,]([0-9]*))?$/.exec(text.trim());
  if (!parts) return null;
  const fraction = (parts[2] ?? '').replace(/0+$/, '');
  return fraction.length > scale ? 'too-many-decimals' : BigInt(parts[1] + fraction.padEnd(scale, '0'));
}

/** A typed number of packs in stock units. Nothing is rounded: what does not come out even is refused. */
export function packsToQuantity(
  text: string,
  factor: string,
  { allowZero = false } = {},
): { qty: string } | { problem: Problem } {
  const packs = readTypedDecimal(text, 3);
  if (packs === null) return { problem: makeProblem(PROBLEMS.invalid) };
  if (packs === 'too-many-decimals') return { problem: makeProblem(PROBLEMS.decimals) };
  if (packs === 0n && !allowZero) return { problem: makeProblem(PROBLEMS.zero) };
  const millionths = packs * parseScaled(factor, 3);
  if (millionths % 1000n !== 0n) return { problem: makeProblem(PROBLEMS.inexact) };
  return { qty: formatScaled(millionths / 1000n, 3) };
}

/** The cost of one stock unit with four decimals, and what that rounding leaves of the pack's price. */
export function packUnitCost(
  price: string,
  factor: string,
): { unitCost: string; residue: string | null } | null {
  const cents = readTypedDecimal(price, 2);
  const thousandths = parseScaled(factor, 3);
  if (typeof cents !== 'bigint' || thousandths <= 0n) return null;
  const tenMillionths = cents * 100_000n;
  const unit = divideHalfUp(tenMillionths, thousandths);
  const rest = tenMillionths - unit * thousandths;
  return {
    unitCost: formatScaled(unit, 4),
    residue: rest === 0n ? null : formatScaled(rest, 7).replace(/0{1,3}$/, ''),
  };
}

export interface PackPurchase {
  quantity: string;
  unitCost: string | null;
  residue: string | null;
}

/** So many packs at this price each, as the engine books them. The price may be left blank. */
export function packPurchaseToUnits(
  { count, price }: { count: string; price: string },
  factor: string,
): PackPurchase | { problem: Problem } {
  const counted = packsToQuantity(count, factor);
  if ('problem' in counted) return counted;
  if (price.trim() === '') return { quantity: counted.qty, unitCost: null, residue: null };
  const cost = packUnitCost(price, factor);
  return cost ? { quantity: counted.qty, ...cost } : { problem: makeProblem(PROBLEMS.price) };
}
