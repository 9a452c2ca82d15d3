import {
  CafeOptionSoldOutError,
  CountInvalidError,
  CountRequestConflictError,
  IngredientCountRequiredError,
  IngredientInUseError,
  IngredientNotSellableError,
  IngredientPackInvalidError,
  IngredientRequestConflictError,
  IngredientSellableInvalidError,
  PeriodInvalidError,
  PreparationInvalidError,
  PreparationVersionConflictError,
  ProductionInvalidError,
  ProductionRequestConflictError,
  RecipeInvalidError,
  RecipeRequestConflictError,
  RecipeVersionConflictError,
  WasteInvalidError,
  WasteRequestConflictError,
} from '@kavru/checkout-engine/recipes/errors';
import { type RefusalRow, row } from '../http/refusal-rows.ts';

export const recipeRefusals: readonly RefusalRow[] = [
  row(400, null, RecipeInvalidError, 'detail'),
  row(409, 'recipe_version_conflict', RecipeVersionConflictError, 'productId', 'currentVersion'),
  row(409, 'recipe_request_conflict', RecipeRequestConflictError, 'requestId'),
  row(409, 'cafe_option_sold_out', CafeOptionSoldOutError, 'optionId', 'lineIndex', 'reason'),

  row(409, 'ingredient_request_conflict', IngredientRequestConflictError, 'requestId'),
  row(409, 'ingredient_in_use', IngredientInUseError, 'productId', 'products', 'options'),
  row(400, 'ingredient_pack_invalid', IngredientPackInvalidError, 'packId'),
  row(400, 'ingredient_sellable_invalid', IngredientSellableInvalidError, 'productId'),
  row(409, 'ingredient_not_sellable', IngredientNotSellableError, 'productId'),
  row(409, 'ingredient_count_required', IngredientCountRequiredError, 'productId'),

  row(400, 'waste_invalid', WasteInvalidError, 'lineIndex'),
  row(409, 'waste_request_conflict', WasteRequestConflictError, 'requestId'),
  row(400, 'count_invalid', CountInvalidError, 'lineIndex'),
  row(409, 'count_request_conflict', CountRequestConflictError, 'requestId'),
  row(400, 'period_invalid', PeriodInvalidError),

  row(422, 'preparation_invalid', PreparationInvalidError, 'reason', 'detail'),
  row(409, 'preparation_version_conflict', PreparationVersionConflictError, 'productId', 'currentVersion'),
  row(422, 'production_invalid', ProductionInvalidError, 'reason'),
  row(409, 'production_request_conflict', ProductionRequestConflictError, 'requestId'),
];
