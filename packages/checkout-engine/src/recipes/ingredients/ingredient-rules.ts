import type { Db } from '../../store/db.ts';
import { RecipeInvalidError } from '../errors.ts';
import { type StockItem, stockItem } from '../stock-items.ts';

// An ingredient is an ordinary product with a flag: it keeps its price, its unit and its journal of movements.

export function ingredientRefusal(reason: string, productId?: string): RecipeInvalidError {
  return new RecipeInvalidError('recipe_ingredient_invalid', {
    ...(productId !== undefined && { productId }),
    reason,
  });
}

export function knownProduct(db: Db, tenantId: string, productId: string): StockItem {
  const item = stockItem(db, tenantId, productId);
  if (!item) throw ingredientRefusal('unknown_product', productId);
  return item;
}

/** An ingredient, or a product that was one. */
export function flaggedProduct(db: Db, tenantId: string, productId: string): StockItem {
  const item = knownProduct(db, tenantId, productId);
  if (item.flag === 'none') throw ingredientRefusal('not_ingredient', productId);
  return item;
}

export function requireIngredient(db: Db, tenantId: string, productId: string): StockItem {
  const item = knownProduct(db, tenantId, productId);
  if (item.flag !== 'ingredient') throw ingredientRefusal('not_ingredient', productId);
  return item;
}
