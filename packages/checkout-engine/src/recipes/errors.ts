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
