import type { NewlyOrdered } from '../basket/requests.ts';

// Positions in a request (`line`, `effect`, `lineIndex`) count from 0.

type Detail = Readonly<Record<string, unknown>>;

function withDetail(text: string, detail: Detail): string {
  return Object.keys(detail).length === 0 ? text : `${text} ${JSON.stringify(detail)}`;
}

/** A request id came again with something else than what it stood for. */
abstract class RequestConflictError extends Error {
  readonly requestId: string;

  constructor(requestId: string, kind: string, subject: string) {
    super(`${kind} request ${requestId} was already used for a different ${subject}`);
    this.requestId = requestId;
  }
}

/** A sheet of lines is refused as a whole, or for one of them. */
abstract class SheetInvalidError extends Error {
  readonly lineIndex: number | null;

  constructor(message: string, lineIndex: number | null = null) {
    super(lineIndex === null ? message : `line ${lineIndex + 1}: ${message}`);
    this.lineIndex = lineIndex;
  }
}

// Recipes

export type RecipeFault =
  | 'recipe_ingredient_invalid'
  | 'recipe_quantity_invalid'
  | 'recipe_product_invalid'
  | 'recipe_effect_invalid';

export class RecipeInvalidError extends Error {
  readonly code: RecipeFault;
  readonly detail: Detail;

  constructor(code: RecipeFault, detail: Detail = {}) {
    super(withDetail(code, detail));
    this.code = code;
    this.detail = detail;
  }
}

export class RecipeVersionConflictError extends Error {
  readonly productId: string;
  readonly currentVersion: number;
  readonly baseVersion: number;

  constructor(productId: string, currentVersion: number, baseVersion: number) {
    super(`the recipe of ${productId} is at version ${currentVersion}, not ${baseVersion} — reload it`);
    this.productId = productId;
    this.currentVersion = currentVersion;
    this.baseVersion = baseVersion;
  }
}

/** Of a recipe, or of the formula of a preparation. */
export class RecipeRequestConflictError extends RequestConflictError {
  constructor(requestId: string) {
    super(requestId, 'recipe', 'change');
  }
}

export class CafeOptionSoldOutError extends Error {
  readonly optionId: string;
  readonly lineIndex: number | null;
  readonly reason: NewlyOrdered;

  constructor(optionId: string, lineIndex: number | null = null, reason: NewlyOrdered = 'new_line') {
    super(`option ${optionId} is sold out today`);
    this.optionId = optionId;
    this.lineIndex = lineIndex;
    this.reason = reason;
  }
}

// Ingredients

export class IngredientRequestConflictError extends RequestConflictError {
  constructor(requestId: string) {
    super(requestId, 'ingredient', 'ingredient');
  }
}

export class IngredientInUseError extends Error {
  readonly productId: string;
  readonly products: readonly string[];
  readonly options: readonly string[];

  constructor(productId: string, products: readonly string[], options: readonly string[]) {
    super(
      `ingredient ${productId} is used by ${products.length} recipe(s) and ${options.length} option default(s)`,
    );
    this.productId = productId;
    this.products = products;
    this.options = options;
  }
}

export class IngredientPackInvalidError extends Error {
  readonly packId: string | null;

  constructor(message: string, packId: string | null = null) {
    super(message);
    this.packId = packId;
  }
}

export class IngredientSellableInvalidError extends Error {
  readonly productId: string;

  constructor(productId: string) {
    super(`ingredient ${productId} has no sale price: set one before selling it at the till`);
    this.productId = productId;
  }
}

export class IngredientNotSellableError extends Error {
  readonly productId: string;

  constructor(productId: string) {
    super(`product ${productId} is a café ingredient that is not sold at the till`);
    this.productId = productId;
  }
}

/** Ingredients are counted together, on a sheet of their own. */
export class IngredientCountRequiredError extends Error {
  readonly productId: string;

  constructor(productId: string) {
    super(`product ${productId} is a café ingredient: count it with the ingredient count sheet`);
    this.productId = productId;
  }
}

// Waste and counts

export class WasteInvalidError extends SheetInvalidError {}

export class WasteRequestConflictError extends RequestConflictError {
  constructor(requestId: string) {
    super(requestId, 'waste', 'declaration');
  }
}

export class CountInvalidError extends SheetInvalidError {}

export class CountRequestConflictError extends RequestConflictError {
  constructor(requestId: string) {
    super(requestId, 'count', 'count');
  }
}

export class PeriodInvalidError extends Error {}

// Preparations

export type PreparationFault =
  | 'request_id'
  | 'not_ingredient'
  | 'archived'
  | 'lot_tracked'
  | 'yield'
  | 'shelf_life'
  | 'line_count'
  | 'self'
  | 'duplicate'
  | 'component'
  | 'quantity'
  | 'cycle'
  | 'depth'
  | 'no_formula'
  | 'stale';

export class PreparationInvalidError extends Error {
  readonly reason: PreparationFault;
  readonly detail: Detail;

  constructor(reason: PreparationFault, detail: Detail = {}) {
    super(withDetail(`invalid préparation (${reason})`, detail));
    this.reason = reason;
    this.detail = detail;
  }
}

export class PreparationVersionConflictError extends Error {
  readonly productId: string;
  readonly currentVersion: number;

  constructor(productId: string, currentVersion: number) {
    super(`the formula of ${productId} is at version ${currentVersion} — reload it`);
    this.productId = productId;
    this.currentVersion = currentVersion;
  }
}

export type ProductionFault = 'request_id' | 'batches' | 'produced' | 'too_large';

export class ProductionInvalidError extends Error {
  readonly reason: ProductionFault;

  constructor(reason: ProductionFault, detail: string) {
    super(`invalid production (${reason}): ${detail}`);
    this.reason = reason;
  }
}

export class ProductionRequestConflictError extends RequestConflictError {
  constructor(requestId: string) {
    super(requestId, 'production', 'batch');
  }
}
