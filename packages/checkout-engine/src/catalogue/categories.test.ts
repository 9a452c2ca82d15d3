import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import type { SetCategory } from './categories.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const set = (more: Partial<SetCategory>) =>
  shop.engine.setCategory({ ...shop.owner, nameFr: 'Boissons', ...more });
const names = () => shop.engine.listCategories(shop.tenantId).map((category) => category.nameFr);

describe('a category', () => {
  it('exists once for each name, also with accents', () => {
    set({ nameFr: ' Boissons ' });
    set({ nameFr: 'épicerie' });
    expect(() => set({ nameFr: 'BOISSONS' })).toThrow('a category named "BOISSONS" already exists');
    expect(() => set({ nameFr: 'Épicerie' })).toThrow('a category named "Épicerie" already exists');
    expect(() => set({ nameFr: '  ' })).toThrow('category name required');
    set({ nameFr: 'Epicerie' });
    expect(names()).toEqual(['Boissons', 'épicerie', 'Epicerie']);
  });

  it('is found or made by the products that name it', () => {
    const first = shop.engine.ensureCategory(shop.tenantId, ' Épices ');
    expect(shop.engine.ensureCategory(shop.tenantId, 'épices')).toBe(first);
    set({ nameFr: 'Thés', sortOrder: 7 });
    shop.engine.ensureCategory(shop.tenantId, 'Cafés');
    expect(
      shop.engine.listCategories(shop.tenantId).map(({ nameFr, sortOrder }) => [nameFr, sortOrder]),
    ).toEqual([
      ['Épices', 1],
      ['Thés', 7],
      ['Cafés', 8],
    ]);
  });

  it('takes its new name to the cloud with its products', () => {
    const { categoryId } = set({ nameAr: ' مشروبات ' });
    shop.db.run(
      `INSERT INTO product (product_id, tenant_id, sku, name_fr, unit, unit_price, tax_category_id, category_id)
        VALUES ('p', ?, 'A', 'A', 'piece', '1.00', 't', ?)`,
      shop.tenantId,
      categoryId,
    );
    const revision = () => shop.db.get<{ rev: number }>('SELECT catalogue_rev AS rev FROM product')?.rev;
    expect(set({ categoryId, sortOrder: 3 })).toMatchObject({ nameAr: 'مشروبات', productCount: 1 });
    expect(revision()).toBe(1);
    expect(set({ categoryId, nameFr: 'BOISSONS', nameAr: '', active: false })).toMatchObject({
      nameFr: 'BOISSONS',
      nameAr: null,
      sortOrder: 3,
      active: false,
    });
    expect(revision()).toBe(2);
  });

  it('has subcategories, and these have none', () => {
    const top = set({}).categoryId;
    const sub = set({ nameFr: 'Jus', parentId: top }).categoryId;
    const other = set({ nameFr: 'Fruits' }).categoryId;
    const refusals: [Partial<SetCategory>, string][] = [
      [{ nameFr: 'Orange', parentId: sub }, 'a subcategory cannot have subcategories (one level only)'],
      [{ categoryId: top, parentId: top }, 'a category cannot be its own parent'],
      [
        { categoryId: top, parentId: other },
        'this category has subcategories: it cannot become a subcategory itself',
      ],
      [{ parentId: 'nowhere', nameFr: 'Orange' }, 'unknown parent category nowhere'],
      [{ categoryId: 'nowhere', nameFr: 'Orange' }, 'unknown category nowhere'],
    ];
    for (const [params, message] of refusals) expect(() => set(params)).toThrow(new RangeError(message));
    expect(set({ categoryId: sub, nameFr: 'Jus' }).parentId).toBe(top);
    expect(set({ categoryId: sub, nameFr: 'Jus', parentId: '' }).parentId).toBeNull();
    expect(names()).toEqual(['Boissons', 'Jus', 'Fruits']);
  });
});
