/*
 * Checks how a product becomes form text, how that text is judged and what is sent from it. The
 * tests call the functions directly, with no screen and no till. `filled` gives a valid new draft,
 * and a test overrides the fields that it is about.
 */
import { expect, it } from 'vitest';
import type { Product, TaxCategory } from '../../api/records/catalogue.ts';
import { type ProductDraft, productDraft, productEdit, productProblem } from './product-draft.ts';

const TAXES = [
  { taxCategoryId: 't0', name: 'Exonéré', ratePercent: '0' },
  { taxCategoryId: 't1', name: 'Normal', ratePercent: '20.00' },
] as TaxCategory[];
/**
 * The price `12,` is half typed on purpose: it must pass the check and be sent as `12`.
 */
const filled = (changes: Partial<ProductDraft>) => ({
  ...productDraft(undefined, TAXES, '20'),
  sku: 'A',
  nameFr: 'Thé',
  unitPrice: '12,',
  ...changes,
});

// The first row breaks both name and price, to fix that the name is reported first. The warranty
// row also sets a tracking, since months of an untracked product are not checked.
it.each<[Partial<ProductDraft>, string]>([
  [{ nameFr: ' ', unitPrice: '' }, 'SKU et le nom'],
  [{ unitPrice: '1,005' }, 'Prix invalide'],
  [{ taxCategoryName: '' }, 'taux de TVA'],
  [{ costBasis: '1,005' }, "Coût d'achat"],
  [{ cartonSize: '1e3' }, 'carton'],
  [{ reorderThreshold: '-1' }, 'Seuil'],
  [{ scaleCode: '1234567890123' }, 'code balance'],
  [{ serialTracking: 'imei', warrantyMonths: '121' }, 'garantie'],
])('refuses %o', (changes, words) => {
  expect(productProblem(filled(changes), 2)).toContain(words);
});

it('a new product has the usual rate of the country, not the first by name', () => {
  expect(filled({}).taxCategoryName).toBe('Normal');
  // No category has 14 %, so the first of the list is taken.
  expect(productDraft(undefined, TAXES, '14').taxCategoryName).toBe('Exonéré');
});

it('an untouched product can be saved in a currency without decimals, and keeps its photo', () => {
  // The two prices differ so that the test can tell which one is sent: 500, not 450.
  const stored = {
    sku: 'A',
    nameFr: 'Thé',
    unit: 'piece',
    unitPrice: '450.00',
    basePrice: '500.00',
    costBasis: '3.5000',
    extraBarcodes: [] as readonly string[],
  };
  const draft = productDraft(stored as Product, TAXES, '20');
  expect(productProblem(draft, 0)).toBeUndefined();
  expect(productEdit(draft)).toMatchObject({
    unitPrice: '500',
    costBasis: '3.5',
    barcode: null,
    extraBarcodes: [],
  });
  expect(productEdit(draft)).not.toHaveProperty('image');
});

it('a stored cost of four decimals does not stand in the way of a save, until it is retyped', () => {
  const draft = filled({ costBasis: '3,3333', storedCost: '3,3333' });
  expect(productProblem(draft, 2)).toBeUndefined();
  expect(productProblem({ ...draft, costBasis: '3,3334' }, 2)).toContain("Coût d'achat");
});

it('what belongs to pieces is not sent for goods by weight, nor a code twice', () => {
  // Zero months would be refused for a tracked piece. The spaces around `5` must go before the
  // other codes are compared with it.
  const draft = filled({
    unit: 'kg',
    unitLabel: 'sac',
    serialTracking: 'serial',
    warrantyMonths: '0',
    barcode: ' 5 ',
    extraBarcodes: '1, 2;\n3 5 4',
    photo: null,
  });
  expect(productProblem(draft, 2)).toBeUndefined();
  expect(productEdit(draft)).toMatchObject({
    unitPrice: '12',
    unitLabel: null,
    serialTracking: null,
    warrantyMonths: null,
    extraBarcodes: ['1', '2', '3', '4'],
    image: null,
  });
});
