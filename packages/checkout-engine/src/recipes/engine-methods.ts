import { reads } from '../contexts.ts';
import { assertNotIngredientCount } from './ingredient-counts.ts';

export const recipeMethods = {
  assertNotIngredientCount: reads(assertNotIngredientCount),
};
