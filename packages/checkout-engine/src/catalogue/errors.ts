export class ProductNotFoundError extends Error {}
/** The product is archived and cannot be sold. */
export class ProductInactiveError extends Error {}

export class ProductNotListedError extends Error {
  readonly sku: string;
  readonly nameFr: string;

  constructor(sku: string, nameFr: string) {
    super(`product ${sku} (${nameFr}) is not listed at this outlet and cannot be sold here`);
    this.sku = sku;
    this.nameFr = nameFr;
  }
}

export class UnknownTaxCategoryError extends Error {}
/** A code already belongs to another product. */
export class BarcodeInUseError extends Error {}
/** A weight or price label names no product, or a weight label a product that is not sold by the kilogram. */
export class VariableMeasureLabelError extends Error {}
export class UnknownImportBatchError extends Error {}
export class ImportBatchAlreadyPostedError extends Error {}
