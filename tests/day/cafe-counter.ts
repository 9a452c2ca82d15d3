import type { TillScreen } from './till-screen.ts';

/**
 * Makes a café of a new shop. Coffee (10) comes small unless asked large (4 more) and takes up to three extra shots
 * (2 each). Tea (8) must be told its sugar. The breakfast (25) is coffee or juice (18, 3 more) with a croissant (20).
 */
export async function openCafe({ ask }: Pick<TillScreen, 'ask'>): Promise<void> {
  await ask('/api/cafe', { enabled: true });
  const { taxCategories } = await ask<{ taxCategories: [{ name: string }] }>('/api/catalogue');

  async function product(nameFr: string, nameAr: string, unitPrice: string, settings: object = {}) {
    const fields = { sku: `CAFE-${unitPrice}`, unit: 'piece', taxCategoryName: taxCategories[0].name };
    const { productId } = await ask<{ productId: string }>('/api/products', {
      ...fields,
      nameFr,
      nameAr,
      unitPrice,
    });
    await ask(`/api/cafe/products/${productId}`, { station: 'cuisine', ...settings });
    return productId;
  }
  async function group(nameFr: string, minChoices: number, maxChoices: number, options: object[]) {
    const saved = { nameFr, minChoices, maxChoices, options };
    return (await ask<{ groupId: string }>('/api/cafe/modifier-groups', saved)).groupId;
  }

  const size = await group('Taille', 1, 1, [
    { nameFr: 'Petit', nameAr: 'صغير', priceDelta: '0', isDefault: true },
    { nameFr: 'Grand', nameAr: 'كبير', priceDelta: '4' },
  ]);
  const extras = await group('Extras', 0, 2, [
    { nameFr: 'Dose', priceDelta: '2', maxQuantity: 3 },
    { nameFr: 'Sans lait', priceDelta: '-1' },
  ]);
  const sugar = await group('Sucre', 1, 1, [
    { nameFr: 'Sucré', priceDelta: '0' },
    { nameFr: 'Nature', priceDelta: '0' },
  ]);
  const coffee = await product('Café crème', 'قهوة بالحليب', '10', {
    groupIds: [size, extras],
    allergensFr: 'lait',
  });
  await product('Atay menthe', 'أتاي بالنعناع', '8', { groupIds: [sugar] });
  const juice = await product('Avocat mixé', 'عصير الأفوكا', '18');
  const croissant = await product('Croissant amandes', 'هلالية باللوز', '20');
  await ask('/api/cafe/combos', {
    nameFr: 'Matin',
    nameAr: 'الصباح',
    price: '25',
    slots: [
      { nameFr: 'Boisson', choices: [{ productId: coffee }, { productId: juice, upcharge: '3' }] },
      { nameFr: 'Douceur', choices: [{ productId: croissant }] },
    ],
  });
}
