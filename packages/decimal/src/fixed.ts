/**
 * Exact decimal numbers. Every amount, quantity, rate and cost is a `Fixed` from the moment it is read to
 * the moment it is written: binary floating point never touches money.
 *
 * Parsing never rounds, and two scales never mix silently. Whoever wants fewer decimals says so with
 * `rescale` and a rounding mode.
 */

/** All modes round the magnitude and put the sign back afterwards, so they are symmetric about zero. */
export type RoundingMode = 'DOWN' | 'UP' | 'HALF_UP' | 'HALF_EVEN';

const DECIMAL_LITERAL = /^(-?)([0-9]+)(?:\.([0-9]+))?$/;

/** Far more than any real number needs. Reading millions of digits would hold the till for seconds. */
const MAX_LITERAL_LENGTH = 100;

const powersOfTen: bigint[] = [1n];

/** 10 to the power `n`, from a table that grows up to the largest exponent asked so far. */
export function pow10(n: number): bigint {
  if (n < 0) throw new RangeError(`negative scale ${n}`);
  while (powersOfTen.length <= n) powersOfTen.push(powersOfTen[powersOfTen.length - 1]! * 10n);
  return powersOfTen[n]!;
}

/** Integer division with one rounding. The denominator must be positive. */
export function divRound(numerator: bigint, denominator: bigint, mode: RoundingMode): bigint {
  if (denominator <= 0n) throw new RangeError('denominator must be positive');
  const magnitude = numerator < 0n ? -numerator : numerator;
  const kept = magnitude / denominator;
  const rest = magnitude - kept * denominator;
  const rounded = roundsAway(kept, rest, denominator, mode) ? kept + 1n : kept;
  return numerator < 0n ? -rounded : rounded;
}

function roundsAway(kept: bigint, rest: bigint, denominator: bigint, mode: RoundingMode): boolean {
  if (rest === 0n) return false;
  switch (mode) {
    case 'DOWN':
      return false;
    case 'UP':
      return true;
    case 'HALF_UP':
      return 2n * rest >= denominator;
    case 'HALF_EVEN':
      return 2n * rest > denominator || (2n * rest === denominator && kept % 2n === 1n);
  }
}

/** An immutable decimal: `units` × 10^(−`scale`). 1.5 at scale 1 and 1.50 at scale 2 do not combine. */
export class Fixed {
  readonly units: bigint;
  readonly scale: number;

  private constructor(units: bigint, scale: number) {
    this.units = units;
    this.scale = scale;
  }

  static zero(scale: number): Fixed {
    return new Fixed(0n, scale);
  }

  /** A count of the last decimal: 150 units at scale 2 are 1.50. */
  static fromUnits(units: bigint, scale: number): Fixed {
    return new Fixed(units, scale);
  }

  /** A whole number, at scale 0. */
  static whole(count: number | bigint): Fixed {
    return new Fixed(BigInt(count), 0);
  }

  /** Reads a decimal literal. More fraction digits than `scale`, zeros included, are refused. */
  static fromString(text: string, scale: number): Fixed {
    if (text.length > MAX_LITERAL_LENGTH) {
      throw new RangeError(`a number has at most ${MAX_LITERAL_LENGTH} characters, got ${text.length}`);
    }
    const literal = DECIMAL_LITERAL.exec(text.trim());
    if (!literal) throw new SyntaxError(`not an exact decimal literal: ${text}`);
    const [, sign = '', integer = '', fraction = ''] = literal;
    if (fraction.length > scale) {
      throw new RangeError(
        `value ${text} has more precision than scale ${scale} allows; round explicitly first`,
      );
    }
    const magnitude = BigInt(integer + fraction.padEnd(scale, '0'));
    return new Fixed(sign === '-' ? -magnitude : magnitude, scale);
  }

  rescale(targetScale: number, mode: RoundingMode = 'HALF_UP'): Fixed {
    if (targetScale === this.scale) return this;
    if (targetScale > this.scale) {
      return new Fixed(this.units * pow10(targetScale - this.scale), targetScale);
    }
    return new Fixed(divRound(this.units, pow10(this.scale - targetScale), mode), targetScale);
  }

  add(other: Fixed): Fixed {
    this.assertSameScale(other);
    return new Fixed(this.units + other.units, this.scale);
  }

  sub(other: Fixed): Fixed {
    this.assertSameScale(other);
    return new Fixed(this.units - other.units, this.scale);
  }

  neg(): Fixed {
    return new Fixed(-this.units, this.scale);
  }

  /** The sum of so many of it. */
  times(count: number): Fixed {
    return new Fixed(this.units * BigInt(count), this.scale);
  }

  /** The exact product, at the sum of both scales. */
  mulExact(other: Fixed): Fixed {
    return new Fixed(this.units * other.units, this.scale + other.scale);
  }

  mul(other: Fixed, targetScale: number, mode: RoundingMode = 'HALF_UP'): Fixed {
    return this.mulExact(other).rescale(targetScale, mode);
  }

  /** The quotient, rounded once on its magnitude. */
  div(other: Fixed, targetScale: number, mode: RoundingMode = 'HALF_UP'): Fixed {
    if (other.units === 0n) throw new RangeError('division by zero');
    const divisor = other.units < 0n ? -other.units : other.units;
    const shift = targetScale + other.scale - this.scale;
    const quotient =
      shift >= 0
        ? divRound(this.units * pow10(shift), divisor, mode)
        : divRound(this.units, divisor * pow10(-shift), mode);
    return new Fixed(other.units < 0n ? -quotient : quotient, targetScale);
  }

  cmp(other: Fixed): -1 | 0 | 1 {
    this.assertSameScale(other);
    if (this.units === other.units) return 0;
    return this.units < other.units ? -1 : 1;
  }

  eq(other: Fixed): boolean {
    return this.cmp(other) === 0;
  }

  isZero(): boolean {
    return this.units === 0n;
  }

  isNegative(): boolean {
    return this.units < 0n;
  }

  /** The text that the database stores and every interface exchanges: always exactly `scale` decimals. */
  toString(): string {
    const magnitude = this.units < 0n ? -this.units : this.units;
    const digits = magnitude.toString().padStart(this.scale + 1, '0');
    const point = digits.length - this.scale;
    const fraction = this.scale > 0 ? `.${digits.slice(point)}` : '';
    return `${this.units < 0n ? '-' : ''}${digits.slice(0, point)}${fraction}`;
  }

  toJSON(): string {
    return this.toString();
  }

  private assertSameScale(other: Fixed): void {
    if (this.scale !== other.scale) {
      throw new RangeError(
        `scale mismatch: ${this.scale} vs ${other.scale}; rescale explicitly before combining`,
      );
    }
  }
}
