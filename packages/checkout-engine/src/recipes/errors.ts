/** A product cannot be both tracked by lot and used by recipes. */
export class IngredientLotTrackedError extends Error {
  readonly productId: string;

  constructor(productId: string) {
    super(
      `product ${productId}: lot tracking and café ingredients / recipes do not mix (recipe deductions never pick lots)`,
    );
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
