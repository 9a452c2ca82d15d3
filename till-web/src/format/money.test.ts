import { afterEach, describe, expect, it } from 'vitest';
import {
  decimalForField,
  decimalToSend,
  formatAmount,
  formatDecimal,
  formatPerUnit,
  formatQuantity,
  formatSignedMoney,
  fromMinorUnits,
  isDecimalInput,
  isZeroDecimal,
  positiveMinorUnits,
  setMoneyScale,
  toMinorUnits,
} from './money.ts';

const NB = '\u202f';
const MINUS = '\u2212';

afterEach(() => setMoneyScale(2));

describe('an amount on screen is the amount that was booked', () => {
  it.each([
    ['1234567.5', 2, `1${NB}234${NB}567,50`],
    ['1234567.5', 0, `1${NB}234${NB}567`],
    ['12.345', 2, '12,34'],
    ['-0.00', 2, `${MINUS}0,00`],
    ['', 2, '—'],
    [null, 2, '—'],
  ])('%s at %i decimals', (text, scale, shown) => {
    expect(formatDecimal(text, scale)).toBe(shown);
  });

  it('follows the decimals of the signed-in shop', () => {
    setMoneyScale(0);
    expect(formatDecimal('1500')).toBe(`1${NB}500`);
    expect(formatSignedMoney('250')).toBe('+250');
    expect(formatSignedMoney(' -250')).not.toContain('+');
    expect(formatPerUnit('11000.0000')).toBe(`11${NB}000`);
    expect(formatPerUnit('916.6667')).toBe('916,6667');
  });

  it.each([
    ['1234.5', 'MAD', 'en', '1,234.50 MAD'],
    ['1234.5', 'MAD', 'fr', `1${NB}234,50 DH`],
    ['-0.00', 'MAD', 'fr', '0,00 DH'],
    ['-007', 'XOF', 'ar', `${MINUS}7 F CFA`],
    [' ', 'MAD', 'fr', '—'],
  ] as const)('%s %s in %s', (amount, currency, language, shown) => {
    expect(formatAmount(amount, currency, language)).toBe(shown);
  });

  it.each([
    ['1.500', '1,5'],
    ['2.000', '2'],
    ['1200', '1200'],
    ['-0.250', `${MINUS}0,25`],
  ])('quantity %s', (text, shown) => {
    expect(formatQuantity(text)).toBe(shown);
  });
});

describe('what is typed becomes exact minor units', () => {
  it.each([
    ['12,5', 2, 1250n],
    ['-0.005', 2, 0n],
    ['.5', 2, 50n],
    ['5,', 0, 5n],
  ])('%s at scale %i', (text, scale, units) => {
    expect(toMinorUnits(text, scale)).toBe(units);
  });

  it.each(['.', '', '1 000', '1,2,3', 'abc'])('refuses "%s"', (text) => {
    expect(() => toMinorUnits(text)).toThrow(`not a decimal: ${text}`);
  });

  it('turns them back without loss', () => {
    expect(fromMinorUnits(-5n)).toBe('-0.05');
    expect(fromMinorUnits(20n, 0)).toBe('20');
    expect(fromMinorUnits(toMinorUnits('90071992547409931.07'))).toBe('90071992547409931.07');
  });

  it('accepts only amounts that the currency can hold', () => {
    expect(['12,50', '12.', '0'].every((text) => isDecimalInput(text))).toBe(true);
    expect(['-1', '1,234', '  ', '', '1 0'].some((text) => isDecimalInput(text))).toBe(false);
    expect(positiveMinorUnits('12,50', 2)).toBe(1250n);
    expect(positiveMinorUnits('5', 0)).toBe(5n);
    expect(['0', '1,234', '-5', ''].map((text) => positiveMinorUnits(text, 2))).toEqual([
      null,
      null,
      null,
      null,
    ]);
    expect(['0', '-0.00', ' 000 ', '0.', '0.01', null].map(isZeroDecimal)).toEqual([
      true,
      true,
      true,
      false,
      false,
      false,
    ]);
  });

  it('sends "12," as 12 and fills a field so that an untouched value is accepted again', () => {
    expect(decimalToSend(' 12, ')).toBe('12');
    expect(decimalToSend('12,5')).toBe('12.5');
    expect(decimalForField('500.00')).toBe('500');
    expect(decimalForField('12.50')).toBe('12,5');
    expect(decimalForField(null)).toBe('');
  });
});
