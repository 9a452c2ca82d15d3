/** A text that is no serial number or IMEI, or serial numbers that do not come as a list of bounded length. */
export class SerialInvalidError extends Error {}

/** An IMEI of a product, by its 15 digits. */
export interface ProductImei {
  productId: string;
  serial: string;
}

/** IMEIs that this till does not know and whose check digit fails. */
export class ImeiCheckDigitError extends SerialInvalidError {
  readonly serials: readonly ProductImei[];

  constructor(serials: readonly ProductImei[]) {
    const imeis = serials.map((failing) => failing.serial).join(', ');
    super(
      `IMEI ${imeis} fails its check digit: a digit is mistyped (an IMEI override with a reason may accept it)`,
    );
    this.serials = serials;
  }
}

/** An IMEI whose check digit fails is only accepted with a written reason. */
export class ImeiOverrideReasonRequiredError extends Error {}
/** Not one serial number for each whole unit of the line. */
export class SerialRequiredError extends Error {}
export class SerialDuplicateError extends Error {}
/** The unit cannot come into stock: it is there already, was sold, or is on its way. */
export class SerialAlreadyKnownError extends Error {}
/** The unit cannot leave this outlet's stock: it is not in it. */
export class SerialNotInStockError extends Error {}
/** The sale line did not sell the unit, or the unit came back already. */
export class SerialNotOnSaleError extends Error {}
