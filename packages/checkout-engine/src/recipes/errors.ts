/** Ingredients are counted together, on a sheet of their own. */
export class IngredientCountRequiredError extends Error {
  readonly productId: string;

  constructor(productId: string) {
    super(`product ${productId} is a café ingredient: count it with the ingredient count sheet`);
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

export class CafeOptionSoldOutError extends Error {
  readonly optionId: string;
  readonly lineIndex: number | null;

  constructor(optionId: string, lineIndex: number | null = null) {
    super(`option ${optionId} is sold out today`);
    this.optionId = optionId;
    this.lineIndex = lineIndex;
  }
}
