/*
 * Pins how `Fixed` reads, rounds, combines and writes decimals, along with its helpers `divRound`
 * and `pow10`. Results of reading and rounding are compared as text, because `toString` shows the
 * scale as well as the value: 1.5 and 1.50 are different answers.
 */
import { describe, expect, it } from 'vitest';
import { divRound, Fixed, pow10, type RoundingMode } from './fixed.ts';

/**
 * `fromString` does not use `this`, so it works detached from its class.
 */
const fixed = Fixed.fromString;

describe('reading an amount never loses a centime', () => {
  // Trimming takes the no-break space and the byte order mark too. Minus zero loses its sign
  // because a bigint has no negative zero, and the long figure has more digits than a double can
  // hold.
  it.each([
    ['1.5', 2, '1.50'],
    ['  12 ', 2, '12.00'],
    ['\u00a07\ufeff', 0, '7'],
    ['007.5', 2, '7.50'],
    ['-0.005', 3, '-0.005'],
    ['-0.00', 2, '0.00'],
    ['-0', 0, '0'],
    ['123456789012345678901234567890.12', 2, '123456789012345678901234567890.12'],
  ])('%j at scale %i is %s', (text, scale, written) => {
    expect(fixed(text, scale).toString()).toBe(written);
  });

  it.each(['+1', '1e3', '.5', '5.', '1,5', '1 000', '', ' - 1 ', '١'])(
    'refuses %j and repeats it',
    (text) => {
      expect(() => fixed(text, 2)).toThrow(new SyntaxError(`not an exact decimal literal: ${text}`));
    },
  );

  // The second case is refused although its last digit is zero: digits are counted, not valued.
  it.each([
    ['1.5', 0],
    [' 1.50 ', 1],
  ])('refuses %j at scale %i rather than round it', (text, scale) => {
    expect(() => fixed(text, scale)).toThrow(
      new RangeError(`value ${text} has more precision than scale ${scale} allows; round explicitly first`),
    );
  });

  it('takes a number for a whole one only when it is', () => {
    expect(Fixed.whole(150).toString()).toBe('150');
    for (const count of [1.5, Number.NaN, Number.POSITIVE_INFINITY]) {
      expect(() => Fixed.whole(count)).toThrow(RangeError);
    }
  });
});

describe('rounding is symmetric about zero', () => {
  // For -2.5 with HALF_EVEN, 25 / 10 keeps 2 with a rest of 5, a tie; 2 is even, so the result is
  // -2. For 0.135, 13 is kept, which is odd, so it goes to 14.
  it.each<[string, number, RoundingMode, string]>([
    ['2.5', 0, 'DOWN', '2'],
    ['2.5', 0, 'UP', '3'],
    ['2.5', 0, 'HALF_UP', '3'],
    ['2.5', 0, 'HALF_EVEN', '2'],
    ['-2.5', 0, 'DOWN', '-2'],
    ['-2.5', 0, 'UP', '-3'],
    ['-2.5', 0, 'HALF_UP', '-3'],
    ['-2.5', 0, 'HALF_EVEN', '-2'],
    ['3.5', 0, 'HALF_EVEN', '4'],
    ['0.125', 2, 'HALF_EVEN', '0.12'],
    ['0.135', 2, 'HALF_EVEN', '0.14'],
    ['-0.4', 0, 'HALF_UP', '0'],
  ])('%s to %i decimals %s is %s', (text, scale, mode, rounded) => {
    expect(fixed(text, text.split('.')[1]!.length).rescale(scale, mode).toString()).toBe(rounded);
  });

  it.each<[string, string, RoundingMode, string]>([
    ['1', '3', 'HALF_UP', '0.33'],
    ['1', '3', 'UP', '0.34'],
    ['2', '3', 'HALF_UP', '0.67'],
    ['-2', '3', 'HALF_UP', '-0.67'],
    ['-2', '3', 'DOWN', '-0.66'],
    ['2', '-3', 'UP', '-0.67'],
    ['10', '-4', 'HALF_UP', '-2.50'],
  ])('%s / %s %s is %s', (dividend, divisor, mode, quotient) => {
    // For 1 / 3 the shift is 2, and 100 / 3 keeps 33. In the second form it is 2 + 1 - 7 = -4, so
    // the divisor grows instead: 10000000 / 300000 keeps 33 again.
    expect(fixed(dividend, 0).div(fixed(divisor, 0), 2, mode).toString()).toBe(quotient);
    // The same numbers written with more decimals than the result has.
    expect(fixed(dividend, 7).div(fixed(divisor, 1), 2, mode).toString()).toBe(quotient);
  });

  it('rounds a product once', () => {
    expect(fixed('1.005', 3).mul(fixed('1', 0), 2).toString()).toBe('1.01');
    expect(fixed('1.005', 3).mul(fixed('1', 0), 2, 'DOWN').toString()).toBe('1.00');
    expect(fixed('1.25', 2).mulExact(fixed('0.3', 1)).toString()).toBe('0.375');
  });
});

it('refuses to mix scales, which would add centimes to millimes', () => {
  const message = 'scale mismatch: 2 vs 3; rescale explicitly before combining';
  for (const combine of ['add', 'sub', 'cmp', 'eq'] as const) {
    expect(() => fixed('1', 2)[combine](fixed('1', 3))).toThrow(new RangeError(message));
  }
});

it('adds, compares and travels as text', () => {
  const price = fixed('0.10', 2);
  expect(price.add(fixed('0.20', 2)).eq(fixed('0.30', 2))).toBe(true);
  expect(price.sub(fixed('0.20', 2)).cmp(Fixed.zero(2))).toBe(-1);
  expect(Fixed.zero(2).neg().toString()).toBe('0.00');
  // `JSON.stringify` calls `toJSON`, so the amount travels as a string and keeps its last zero.
  expect(JSON.stringify({ price })).toBe('{"price":"0.10"}');
});

it('refuses a division that has no answer', () => {
  // `div` tests for zero before it reaches `divRound`, hence the different messages.
  expect(() => fixed('1', 2).div(Fixed.zero(0), 2)).toThrow(new RangeError('division by zero'));
  expect(() => divRound(1n, 0n, 'DOWN')).toThrow(new RangeError('denominator must be positive'));
  expect(() => pow10(-1)).toThrow(new RangeError('negative scale -1'));
});
