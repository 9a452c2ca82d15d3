/** No such lot, or not a lot of this product. */
export class LotNotFoundError extends Error {}
export class LotRecalledError extends Error {
  /** Which article of a ticket is meant. */
  readonly productName: string | undefined;

  constructor(message: string, productName?: string) {
    super(message);
    this.productName = productName;
  }
}
/** The lot chosen for a sale expired before the sale's business date. */
export class LotExpiredError extends Error {}
/** A lot-tracked product was received without a lot number, or an expiry date came without one. */
export class LotRequiredError extends Error {}
/** The lot is known with another expiry date. */
export class LotExpiryMismatchError extends Error {}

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
