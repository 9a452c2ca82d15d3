import { expect, it } from 'vitest';
import { categoryKey } from './categories.ts';
import { normaliseBarcodes, normaliseBrand, normaliseUnitLabel } from './product-writes.ts';

it('brings names and codes into the form that is stored', () => {
  expect(normaliseBarcodes([' 123 ', '', '123', 456])).toEqual(['123', '456']);
  expect(normaliseBrand('  Acme   Foods ')).toBe('Acme Foods');
  expect(normaliseBrand('   ')).toBeNull();
  expect(normaliseBrand(7)).toBeNull();
  expect(() => normaliseBrand('a'.repeat(61))).toThrow('a brand is at most 60 characters');
  expect(() => normaliseUnitLabel('a'.repeat(21))).toThrow('a unit name is at most 20 characters');
  expect(categoryKey(' E\u0301picerie ')).toBe(categoryKey('épicerie'));
});
