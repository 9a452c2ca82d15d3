import { printedLines } from '@kavru/tests/support/printed-text';
import { expect, test } from 'vitest';
import { type LabelPrintOptions, labelsToEscPos, type ProductLabel } from './label-layout.ts';

const tea: ProductLabel = {
  sku: 'THE-1',
  nameFr: 'Thé vert',
  unit: 'piece',
  unitPrice: '45.00',
  referencePrice: '90.00',
  referenceUnit: 'kg',
  barcode: '4006381333931',
  variant: 'Menthe / 500 g',
};
const olives: ProductLabel = {
  ...tea,
  sku: 'OLI-1',
  nameFr: 'Olives',
  unit: 'kg',
  unitPrice: '24.90',
  referencePrice: '24.90',
  barcode: null,
  variant: null,
};

function printed(label: ProductLabel, options: Partial<LabelPrintOptions> = {}): string[] {
  return printedLines(labelsToEscPos([label], { kind: 'shelf', paperWidth: 80, ...options }));
}

test('a shelf label lets customers compare prices', () => {
  expect(printed(tea)).toEqual([
    'Thé vert',
    'Menthe / 500 g',
    '45,00 DH',
    'soit 90,00 DH / kg',
    '[barcode 4006381333931]',
    '',
  ]);
  expect(printed(olives)).toEqual(['Olives', '24,90 DH /kg', 'OLI-1']);
  expect(printed({ ...olives, beforeTax: true })).toEqual(['Olives', '24,90 DH /kg', 'Prix HT', 'OLI-1']);
});

test('a label shows the price in the money of the shop', () => {
  const franc = { ...tea, unitPrice: '1500', referencePrice: '3000' };
  expect(printed(franc, { currency: 'XOF' }).slice(2, 4)).toEqual(['1 500 F CFA', 'soit 3 000 F CFA / kg']);
});

test('a barcode label has no price, and a mistyped code stays readable', () => {
  expect(printed({ ...tea, barcode: '4006381333932' }, { kind: 'barcode' })).toEqual([
    'Thé vert',
    'Menthe / 500 g',
    '4006381333932',
  ]);
});

test.each([
  [2, 2],
  [0, 1],
  [-3, 1],
  [80, 50],
  [2.5, 3],
  [undefined, 1],
])('%s copies asked for print %i labels of each product, one after the other', (copies, count) => {
  const bytes = labelsToEscPos([tea, olives], { kind: 'shelf', paperWidth: 80, copies: copies as number });
  const names = printedLines(bytes).filter((line) => line === 'Thé vert' || line === 'Olives');
  expect(names).toEqual([...Array(count).fill('Thé vert'), ...Array(count).fill('Olives')]);
  expect(Buffer.from(bytes).toString('hex')).toMatch(/1b64021d564103$/);
});
