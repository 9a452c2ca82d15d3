import {
  CafeOptionSoldOutError,
  IngredientCountRequiredError,
  IngredientNotSellableError,
} from '@kavru/checkout-engine/recipes/errors';
import { type RefusalRow, row } from '../http/refusal-rows.ts';

export const recipeRefusals: readonly RefusalRow[] = [
  row(409, 'ingredient_count_required', IngredientCountRequiredError, 'productId'),
  row(409, 'ingredient_not_sellable', IngredientNotSellableError, 'productId'),
  row(409, 'cafe_option_sold_out', CafeOptionSoldOutError, 'optionId', 'lineIndex'),
];
