import { describe, expect, it } from 'vitest';
import {
  assertMoneyAtScale,
  assertNotPreparedLineIds,
  assertYmd,
  canonicalNewLines,
  canonicalReturnLines,
  canonicalSerials,
  categoryKey,
  daysBetween,
  milliToQuantity,
  normaliseBarcodes,
  normaliseBrand,
  normaliseUnitLabel,
  PIN_FORMAT,
} from './input-rules.ts';

it('takes PINs of 4 to 8 digits and nothing else', () => {
  expect(['1234', '12345678'].every((pin) => PIN_FORMAT.test(pin))).toBe(true);
  const refused = ['123', '123456789', '12a4', ' 1234', '12 34', '1234 ', '1234\n', '١٢٣٤'];
  expect(refused.filter((pin) => PIN_FORMAT.test(pin))).toEqual([]);
});

it('takes only dates that exist', () => {
  expect(() => assertYmd('2024-02-29', 'asOf')).not.toThrow();
  for (const date of ['2023-02-29', '2026-02-30', '2026-13-01', '2026-2-01', '01/02/2026', '']) {
    expect(() => assertYmd(date, 'from')).toThrow(`from must be a calendar date YYYY-MM-DD, got ${date}`);
  }
  expect(() => assertYmd({ toString: 1 }, 'to')).toThrow(RangeError);
  expect(daysBetween('2026-03-01', '2026-03-31')).toBe(30);
  expect(daysBetween('2026-03-31', '2026-03-01')).toBe(-30);
});

describe('lines that an approval is bound to', () => {
  it('leave out what does not apply, so an approval holds with and without the café pack', () => {
    const plain = { productId: 'p', quantity: '2' };
    const expected = {
      productId: 'p',
      quantity: '2.000',
      unitPriceOverride: null,
      overrideReason: null,
      cartonBreakdown: null,
      discount: null,
    };
    expect(canonicalNewLines([plain])).toEqual([expected]);
    expect(canonicalNewLines([{ ...plain, modifiers: [], combo: null, serials: [] }])).toEqual([expected]);
    expect(Object.keys(canonicalNewLines([plain])[0]!)).not.toContain('serials');
  });

  it('write amounts, options and serials in one form', () => {
    const [line] = canonicalNewLines([
      {
        productId: 'p',
        quantity: '1.5',
        unitPriceOverride: '12.5',
        modifiers: [
          { optionId: 'sugar', quantity: 2 },
          { optionId: 'milk', quantity: 1 },
        ],
        combo: { comboId: 'c', instanceId: 'i', slotId: 's' },
        serials: [' ab 12 ', 'AA11'],
      },
    ]);
    expect(line).toMatchObject({
      quantity: '1.500',
      unitPriceOverride: '12.50',
      modifiers: ['milk', 'sugar*2'],
      combo: { comboId: 'c', instanceId: 'i', slotId: 's' },
      serials: ['AA11', 'AB12'],
    });
    expect(canonicalReturnLines([{ originalLineId: 'l', quantity: '1' }])).toEqual([
      { originalLineId: 'l', quantity: '1.000' },
    ]);
    expect(() => canonicalReturnLines([{ originalLineId: 'l', quantity: '1.0005' }])).toThrow(RangeError);
    expect(canonicalSerials([' ab 12 ', 'AA11'])).toEqual(['AA11', 'AB12']);
  });

  it('refuse a list of unprepared lines that is none', () => {
    expect(() => assertNotPreparedLineIds(undefined)).not.toThrow();
    expect(() => assertNotPreparedLineIds(['l'])).not.toThrow();
    for (const value of [null, 'l', [1]]) expect(() => assertNotPreparedLineIds(value)).toThrow(RangeError);
  });
});

it('names the currency when an amount has too many decimals for it', () => {
  const francs = { currency: 'XOF', scale: 0 };
  expect(() => assertMoneyAtScale('1500.5', 'price override', francs)).toThrow(
    'price override: amount 1500.5 is not a XOF amount at scale 0',
  );
  for (const value of ['1500', ' -7 ', 'abc', '1.', null, 1.5]) {
    expect(() => assertMoneyAtScale(value, 'price override', francs)).not.toThrow();
  }
});

it('brings names and codes into the form that is stored', () => {
  expect(normaliseBarcodes([' 123 ', '', '123', 456])).toEqual(['123', '456']);
  expect(normaliseBrand('  Acme   Foods ')).toBe('Acme Foods');
  expect(normaliseBrand('   ')).toBeNull();
  expect(normaliseBrand(7)).toBeNull();
  expect(() => normaliseBrand('a'.repeat(61))).toThrow('a brand is at most 60 characters');
  expect(() => normaliseUnitLabel('a'.repeat(21))).toThrow('a unit name is at most 20 characters');
  expect(categoryKey(' E\u0301picerie ')).toBe(categoryKey('épicerie'));
});

it.each([
  [1500, '1.500'],
  [-250, '-0.250'],
  [7, '0.007'],
  [0, '0.000'],
])('writes %i thousandths in stock as %s', (milli, text) => {
  expect(milliToQuantity(milli)).toBe(text);
});
