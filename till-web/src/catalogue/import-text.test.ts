import { expect, it } from 'vitest';
import { importTextOf } from './import-text.ts';

it.each([
  ['semicolons', ';'],
  ['the tabs of copied cells', '\t'],
])('reads a French price list with %s', (_, mark) => {
  const lines = [
    ['sku', 'nameFr', 'unitPrice', 'reorderThreshold', 'barcode'],
    ['LAIT', 'Lait 0,5 L', '3,50', '2,5', '0611'],
    ['HUILE', '"Huile ""5 L"""', '1 089,90', '', ''],
    ['RIZ', 'Riz', '1.089,90', '12', ''],
    ['SEL', 'Sel', '1.50', '1\u202f000,5', ''],
    ['THE', 'Thé', 'à voir', '1,2,3', ''],
  ];
  expect(importTextOf(lines.map((cells) => `${cells.join(mark)}\r\n`).join('')).split('\r\n')).toEqual([
    'sku,nameFr,unitPrice,reorderThreshold,barcode',
    'LAIT,"Lait 0,5 L",3.50,2.5,0611',
    'HUILE,"Huile ""5 L""",1089.90,,',
    'RIZ,Riz,1089.90,12,',
    'SEL,Sel,1.50,1000.5,',
    'THE,Thé,à voir,"1,2,3",',
    '',
  ]);
});

it('hands a file with commas on as it is', () => {
  const text = 'sku,unitPrice\nA;B,"1,50"\n';
  expect(importTextOf(text)).toBe(text);
});

it.each(['sku;barcode\nA;1\nB;6,11110E+12', 'sku,barcode\nA,1\nB,6.1111E+12'])(
  'refuses codes whose last digits are lost: %j',
  (text) => {
    expect(() => importTextOf(text)).toThrow(/^Ligne 3 : .* « 6[.,]1111/);
  },
);
