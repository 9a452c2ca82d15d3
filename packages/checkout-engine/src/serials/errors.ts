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

/** A delivery or a ticket can name many units: the refusal tells which one is meant. */
class UnitRefusedError extends Error {
  readonly serial: string;

  constructor(serial: string, why: string) {
    super(`serial number ${serial} ${why}`);
    this.serial = serial;
  }
}

/** The unit cannot come into stock: it is there already, was sold, or is on its way. */
export class SerialAlreadyKnownError extends UnitRefusedError {}
/** The unit cannot leave this outlet's stock: it is not in it. */
export class SerialNotInStockError extends UnitRefusedError {}
/** The sale line did not sell the unit, or the unit came back already. */
export class SerialNotOnSaleError extends Error {}
