import { expect, it } from 'vitest';
import { importFaultText as pastFaultText } from '../imports/import-faults.ts';
import { importFaultText } from './import-faults.ts';

const plain = (text: string) => text.replace(/[\u2068\u2069]/g, '');

it.each([
  ['unit must be piece|kg|litre, got "sac (25 kg)"', 'unité « sac (25 kg) » inconnue (piece, kg ou litre)'],
  ['unitPrice is not a valid exact decimal: "1,50"', 'prix « 1,50 » invalide (nombre avec 2 décimales max.)'],
  ['code "61" already belongs to product (same product)', 'code « 61 » deux fois sur cette ligne'],
  ['code "61" already belongs to product THÉ "5"', 'code « 61 » déjà pris par le produit THÉ "5"'],
  ['a sentence of a later version', 'a sentence of a later version'],
])('tells a French reader what "%s" means', (fault, text) => {
  expect(plain(importFaultText(fault))).toBe(text);
});

it('finds the French sentences of the earlier books again, whatever a cell holds', () => {
  for (const fault of [
    'solde « 5 « € » » invalide (nombre avec 2 décimales max.)',
    'taux de TVA « 8 » invalide (0, 7, 10, 14 ou 20)',
    'quantité « 1\n2 » invalide (3 décimales max.)',
  ]) {
    expect(pastFaultText(fault)).not.toBe(fault);
    expect(plain(pastFaultText(fault))).toBe(fault);
  }
});
