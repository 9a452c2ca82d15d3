/*
 * Checks that a repeated read of the catalogue builds on the last one by its version, whether the
 * till answers with products or only with what changed. `readCatalogue` keeps its last answers in
 * module state that outlives a test. The second test's first read therefore asks since `b-2` after
 * the first test, but without a version when run alone, and both requests are scripted.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { scriptedTill } from '../testing/screen.ts';
import { readCatalogue } from './read-catalogue.ts';

afterEach(() => vi.unstubAllGlobals());

it('shows the stock after a sale without reading all products again, and new prices at once', async () => {
  const tea = { productId: 'tea', nameFr: 'Thé', unitPrice: '5.00', onHand: '3.000' };
  const egg = { productId: 'egg', nameFr: 'Œuf', unitPrice: '1.50', onHand: '9.000' };
  const asked = scriptedTill({
    'GET /api/catalogue': { version: 'a-1', products: [tea, egg] },
    'GET /api/catalogue?since=a-1': { version: 'a-2', stock: [{ productId: 'egg', onHand: '8.000' }] },
    'GET /api/catalogue?since=a-2': { version: 'b-2', products: [{ ...tea, unitPrice: '6.00' }] },
    'GET /api/catalogue?all=1': { version: 'b-2', products: [egg, tea] },
  });
  // The till sent tea first; in French order Œuf comes before Thé, although Œ has the higher
  // letter code.
  expect((await readCatalogue(false)).products).toEqual([egg, tea]);
  expect((await readCatalogue(false)).products).toEqual([{ ...egg, onHand: '8.000' }, tea]);
  expect((await readCatalogue(false)).products).toEqual([{ ...tea, unitPrice: '6.00' }]);
  // Reads with archived products remember their own version, so this first one asks without
  // `since`.
  expect((await readCatalogue(true)).products).toEqual([egg, tea]);
  expect(asked).toHaveLength(4);
});

it('puts edited products in their place, and takes an archived one off the shelf', async () => {
  const [tea, egg, salt] = ['Thé', 'Œuf', 'Sel'].map((nameFr) => ({
    productId: nameFr,
    nameFr,
    active: true,
  }));
  const edited = { products: [{ ...tea, active: false }, salt!], categories: [{ productCount: 2 }] };
  scriptedTill({
    'GET /api/catalogue?since=b-2': { version: 'c-1', products: [tea!, egg!] },
    'GET /api/catalogue': { version: 'c-1', products: [tea!, egg!] },
    'GET /api/catalogue?since=c-1': { version: 'c-2', stock: [], edited },
  });
  await readCatalogue(false);
  // Tea is gone because it is no longer active and archived products were not asked for. Salt is
  // replaced, not doubled.
  expect(await readCatalogue(false)).toMatchObject({ products: [egg, salt], categories: edited.categories });
});
