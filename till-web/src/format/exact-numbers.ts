import { divRound, Fixed, pow10 } from '@kavru/decimal/fixed';

/**
 * Amounts and quantities as whole counts of their smallest unit: thousandths of a kilogram at scale 3, centimes
 * at scale 2. Screens add, compare and split these counts and never a floating-point number.
 */

const PLAIN_DECIMAL = /^(-?)([0-9]*)(?:\.([0-9]*))?$/;

/** Reads a decimal text of the engine; digits beyond the scale are cut. Typed text has readers of its own. */
export function parseScaled(text: string, scale: number): bigint {
  const parts = PLAIN_DECIMAL.exec(text.trim());
  if (!parts) throw new Error(`not a decimal: ${text}`);
  const [, sign, whole = '', fraction = ''] = parts;
  const units =
    BigInt(whole || '0') * pow10(scale) + BigInt(fraction.padEnd(scale, '0').slice(0, scale) || '0');
  return sign === '-' ? -units : units;
}

export function formatScaled(units: bigint, scale: number): string {
  return Fixed.fromUnits(units, scale).toString();
}

/** The quotient as a whole number, halves away from zero. The divisor is above 0. */
export function divideHalfUp(numerator: bigint, divisor: bigint): bigint {
  return divRound(numerator, divisor, 'HALF_UP');
}

/** "1.500" as "1.5", "2.000" as "2"; a text without decimals stays as it is. */
export function trimDecimal(text: string): string {
  return text.includes('.') ? text.replace(/0+$/, '').replace(/\.$/, '') : text;
}

/** A cost with any number of decimals, rounded to two: "1.005" is "1.01". */
export function roundToCents(cost: string): string {
  const cents = divideHalfUp(parseScaled(cost, 4), 100n);
  return formatScaled(cents, 2);
}
