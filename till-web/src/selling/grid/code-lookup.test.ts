/*
 * Runs the answers to Enter in the search field against one small catalogue, together with the
 * category, name and variant helpers that the grid uses. The catalogue and its index are built
 * once when the module loads and shared, so a case must only read them. Each typed code goes
 * through find to findTypedCode, with no filter set.
 */
import { expect, it } from 'vitest';
import type { Catalogue, Category, StockedProduct } from '../../api/records/catalogue.ts';
import { partName } from './article-name.tsx';
import {
  filterProducts,
  inCategory,
  indexCatalogue,
  NO_FILTERS,
  subCategories,
} from './catalogue-filters.ts';
import { findTypedCode } from './code-lookup.ts';
import { gridEntries } from './product-grid.tsx';
import { lowestVariantPrice } from './product-tiles.tsx';

/**
 * The SKU is the id in capitals, and change is spread last so that it overrides any default. The
 * cast hides fields that are not set here, such as onHand, which are undefined at run time.
 */
const product = (productId: string, nameFr: string, change: Partial<StockedProduct> = {}) =>
  ({
    productId,
    nameFr,
    nameAr: null,
    sku: productId.toUpperCase(),
    barcode: null,
    extraBarcodes: [],
    listed: true,
    categoryName: null,
    quickKeyOrder: null,
    familyId: null,
    unitPrice: '1.00',
    ...change,
  }) as unknown as StockedProduct;
const category = (nameFr: string, parentId: string | null = null) =>
  ({ categoryId: nameFr, nameFr, parentId, active: true }) as Category;

/**
 * The names are chosen to collide: "lait" fits p1 and p2, and "the" fits both « Thé vert » and
 * "Menthe". « Vide » holds no product, and a later test relies on p5 standing at position 4.
 */
const catalogue: Catalogue = {
  taxCategories: [],
  categories: [category('Pain'), category('Viennoiserie', 'Pain'), category('Vide')],
  products: [
    product('p1', 'Lait entier', { barcode: '6111000000017' }),
    product('p2', 'Lait écrémé', { extraBarcodes: ['6111000000024'] }),
    product('p3', 'Farine', { barcode: '6111000000031', listed: false }),
    product('p4', 'Levure', { barcode: '6111000000048' }),
    product('p5', 'Croissant', { categoryName: 'Viennoiserie' }),
    product('p6', 'Thé vert'),
    product('p7', 'Menthe'),
  ],
};
/**
 * Naming p4 here is what makes its barcode answer "ingredient" although the product is listed.
 */
const index = indexCatalogue(catalogue, ['p4']);
const find = (code: string) => findTypedCode(code, catalogue.products, index, NO_FILTERS);

// Seven digits are too few for either pattern and give "none", while eight give "ask". The accent
// of « thé » narrows two matches down to p6.
it.each([
  ['6111000000024', { kind: 'product', product: { productId: 'p2' } }],
  ['P1', { kind: 'product', product: { productId: 'p1' } }],
  ['crois', { kind: 'product', product: { productId: 'p5' } }],
  ['lait', { kind: 'none' }],
  ['thé', { kind: 'product', product: { productId: 'p6' } }],
  ['the', { kind: 'none' }],
  ['6111000000031', { kind: 'unlisted', product: { productId: 'p3' } }],
  ['6111000000048', { kind: 'ingredient' }],
  ['abc', { kind: 'none' }],
  ['1234567', { kind: 'none' }],
  ['12345678', { kind: 'ask', serialLike: false }],
  ['AB-12', { kind: 'ask', serialLike: true }],
])('a scan of %s sells the right article or none', (code, finding) => {
  expect(find(code)).toMatchObject(finding);
});

it('finds a category by what its children hold', () => {
  expect(index.topCategories.map(({ nameFr }) => nameFr)).toEqual(['Pain']);
  expect(subCategories(index, catalogue.categories, 'Pain').map(({ nameFr }) => nameFr)).toEqual([
    'Viennoiserie',
  ]);
  expect(inCategory(index, 'Pain')).toContain(catalogue.products[4]);
  // Croissant is filed under Viennoiserie and still found through its parent, with the spaces and
  // capitals of the search ignored.
  expect(filterProducts(index, { category: 'Pain', brand: null }, ' CROIS ')).toHaveLength(1);
});

// "tournesol bidon 5L" would be 18 characters, over the 14 asked for, so only "bidon 5L" becomes
// the end. A last word of 21 characters still moves over whole, and a single word is not split.
it.each([
  ['Huile de table raffinée de tournesol bidon 5L', 'Huile de table raffinée de tournesol', 'bidon 5L'],
  ['Crème anticonstitutionnelle', 'Crème', 'anticonstitutionnelle'],
  ['Anticonstitutionnellement', 'Anticonstitutionnellement', ''],
])('keeps the end of "%s" in sight', (name, beginning, end) => {
  expect(partName(name, 14)).toEqual([beginning, end]);
});

it('puts the variants of an article onto one tile', () => {
  const family = { familyId: 'f', nameFr: 'T-shirt', nameAr: null, attributeNames: ['Taille'], variants: [] };
  const small = product('s', 'T-shirt S', { familyId: 'f', unitPrice: '10.00' });
  const large = product('l', 'T-shirt L', { familyId: 'f', unitPrice: '12.50' });
  const products = [small, product('x', 'Savon'), large];
  // Savon stands between the two variants, so this also proves that the later one joins the first
  // one's tile.
  expect(gridEntries(products, products, [family])).toMatchObject([
    { family, variants: [small, large] },
    { family: null, product: { productId: 'x' } },
  ]);
  expect(lowestVariantPrice([large, small])).toEqual({ from: true, price: '10.00' });
  expect(lowestVariantPrice([small, small]).from).toBe(false);
});
