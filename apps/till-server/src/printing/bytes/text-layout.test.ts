import { isZeroAmount } from '@kavru/domain/money';
import { expect, test } from 'vitest';
import { encodeCp858 } from './code-page-858.ts';
import {
  cutTo,
  fitLines,
  fitScale,
  frAmount,
  frDate,
  frQty,
  optionAmount,
  twoCols,
  wrap,
} from './text-layout.ts';

test.each<[string, number, string[]]>([
  ['', 10, ['']],
  ['   ', 10, ['']],
  ['  a  b ', 10, ['a b']],
  ['abcdefg h', 5, ['abcde', 'fg h']],
  ['un deux trois', 8, ['un deux', 'trois']],
  ['sac x 1 112 000', 12, ['sac x', '1 112 000']],
  ['lots 101 102 103 104', 12, ['lots 101 102', '103 104']],
])('wraps "%s" at %i columns', (text, width, lines) => {
  expect(wrap(text, width)).toEqual(lines);
});

test('keeps the inner spaces of a text that fits', () => {
  expect(fitLines('a   b', 5)).toEqual(['a   b']);
  expect(fitLines('a   b', 4)).toEqual(['a b']);
});

test('prints an order number as large as the paper allows', () => {
  expect([fitScale('COMMANDE N° 7 ', 48, 3), fitScale('COMMANDE N° 7 ', 32, 2)]).toEqual([3, 2]);
  expect([fitScale('x'.repeat(17), 48, 3), fitScale('x'.repeat(40), 48, 3)]).toEqual([2, 1]);
});

test('cuts the label, never the amount', () => {
  expect(twoCols('Pourboire carte (hors TVA)', '1 234 567,50', 32)).toBe('Pourboire carte (h. 1 234 567,50');
  expect(twoCols('', '12,00', 8)).toBe('   12,00');
  expect(twoCols('abc', '12345678', 8)).toBe('. 12345678');
});

test.each([
  ['ligatures', 'Œufs au cœur'],
  ['an ellipsis', 'Thé maison…'],
  ['accents of their own', 'The\u0301 a\u0300 la menthe'],
  ['an emoji', '🍕 Pizza'],
])('measures %s as they are printed', (_name, text) => {
  const printed = encodeCp858(text).length;
  expect(encodeCp858(twoCols(text, '84,00', 24))).toHaveLength(24);
  expect([fitScale(text, printed * 2, 3), fitScale(text, printed * 2 - 1, 3)]).toEqual([2, 1]);
  expect([fitLines(text, printed), fitLines(text, printed - 1)].map((lines) => lines.length)).toEqual([1, 2]);
  expect(encodeCp858(cutTo(text, 7))).toHaveLength(7);
});

test.each([
  ['1234.5', 2, '1 234,50'],
  ['-12.345', 2, '-12,34'],
  ['12.349', 2, '12,34'],
  ['12345', 0, '12 345'],
  ['1500.00', 0, '1 500'],
  ['0', 2, '0,00'],
])('prints the amount %s at %i decimals', (value, scale, printed) => {
  expect(frAmount(value, scale)).toBe(printed);
});

test('prints quantities, rates and dates the French way', () => {
  expect(['2.000', '0.750', '10.500', '0.005', '20'].map(frQty)).toEqual([
    '2',
    '0,75',
    '10,5',
    '0,005',
    '20',
  ]);
  expect(frDate('2026-03-05')).toBe('05/03/2026');
});

test.each([
  ['0.50', 3, 2, '1.50'],
  ['-1.25', 2, 2, '-2.50'],
  ['-0.00', 4, 2, '0.00'],
  ['250', 2, 0, '500'],
])('prices an option of %s chosen %i times', (delta, count, scale, total) => {
  expect(optionAmount(delta, count, scale)).toBe(total);
});

test('knows a written zero', () => {
  expect(['0', '0.00', '-0.00', '000'].every(isZeroAmount)).toBe(true);
  expect(['0.', '', '0.01', '10'].some(isZeroAmount)).toBe(false);
});
