/*
 * Checks which products wasteChoices offers as a loss, and in which order.
 */
import { expect, it } from 'vitest';
import type { CafeMenuAnswer } from '../../api/records/cafe.ts';
import type { Product } from '../../api/records/catalogue.ts';
import { wasteChoices } from './stock-buttons.tsx';

// Flour is an ingredient, coffee and crepe are dishes, and croissant appears only among the menu's
// products. It is therefore left out, although it is active and sold by the piece.
it('offers what is cooked with and every dish as a loss, and nothing that has no recipe', () => {
  const products = ['flour', 'coffee', 'crepe', 'croissant'].map(
    (productId) => ({ productId, nameFr: productId, unit: 'piece', active: true }) as Product,
  );
  const menu = {
    ingredientIds: ['flour'],
    dishIds: ['coffee', 'crepe'],
    products: [{ productId: 'coffee' }, { productId: 'croissant' }],
  } as unknown as CafeMenuAnswer;
  const choices = wasteChoices(menu, new Map(products.map((product) => [product.productId, product])));
  expect(choices.map(({ productId }) => productId)).toEqual(['flour', 'coffee', 'crepe']);
});
