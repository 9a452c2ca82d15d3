/**
 * The engine's refusals. The class names are part of the till's contract: answer codes are made from them.
 * Callers test for a class, never for a message. Each area keeps the classes that only it raises beside its code.
 */

// Tenant and device

/** A record, session or device belongs to another tenant or device, or the device epoch is not the enrolled one. */
export class TenantIsolationError extends Error {
  override readonly name = 'TenantIsolationError';
}
/** The request names another outlet or register than the device is enrolled in. */
export class DeviceScopeMismatchError extends Error {}
export class UnknownDeviceError extends Error {}
export class DeviceRevokedError extends Error {}

// Staff, sign-in and second factor

export class UnknownStaffError extends Error {}
export class StaffInactiveError extends Error {}

/** Too many wrong credentials. */
export class AccountLockedError extends Error {
  readonly lockedUntil: string;

  constructor(lockedUntil: string) {
    super(`account locked until ${lockedUntil}`);
    this.lockedUntil = lockedUntil;
  }
}

export class WrongPinError extends Error {
  readonly attemptsRemaining: number;

  constructor(attemptsRemaining: number) {
    super(`incorrect PIN (${attemptsRemaining} attempt(s) remaining before lockout)`);
    this.attemptsRemaining = attemptsRemaining;
  }
}

/** The session is unknown, revoked or expired. */
export class SessionInvalidError extends Error {}
/** A new PIN is not 4 to 8 digits. */
export class InvalidPinFormatError extends RangeError {}
/** Resetting a privileged account's PIN needs the actor's own PIN and authenticator code. */
export class StepUpRequiredError extends Error {}
/** The account has a second factor and no code was given. */
export class MfaRequiredError extends Error {}

/** The code is neither a fresh authenticator code nor an unused backup code. */
export class InvalidMfaCodeError extends Error {
  readonly attemptsRemaining: number;

  constructor(message: string, attemptsRemaining: number) {
    super(message);
    this.attemptsRemaining = attemptsRemaining;
  }
}

/** The session's privileged account must enrol its second factor before anything else. */
export class MfaEnrollmentRequiredError extends Error {}
/** A privileged account cannot switch its second factor off. */
export class MfaMandatoryError extends Error {}
/** There is no second factor to reset. */
export class NoMfaEnrolledError extends Error {}

// Permissions and approvals

/** The acting account lacks a permission. */
export class PermissionDeniedError extends Error {}
/** Only who opened the shift, or a holder of the right to close any shift, may close it. */
export class ShiftCloseNotAllowedError extends PermissionDeniedError {}
/** The action needs a manager's approval. */
export class ApprovalRequiredError extends PermissionDeniedError {}

export type ApprovalRefusal =
  'unknown' | 'not_yours' | 'request_changed' | 'used' | 'expired' | 'approver_inactive';

/** The approval presented cannot be used. */
export class ApprovalInvalidError extends Error {
  readonly why: ApprovalRefusal;

  constructor(why: ApprovalRefusal) {
    super(`return approval refused: ${why}`);
    this.why = why;
  }
}

// Catalogue and scanning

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

// Pricing and tenders

/** The tenders do not settle the amount due. */
export class TenderMismatchError extends Error {}
export class OverrideReasonRequiredError extends Error {}
export class DiscountReasonRequiredError extends Error {}
export class BasketDiscountReasonRequiredError extends Error {}
/** The product's carton size does not allow the breakdown, or it does not add up to the line's quantity. */
export class CartonConversionError extends Error {}

// Sales, returns, exchanges and parked baskets

export class SaleNotFoundError extends Error {}
/** A returned line is not a line of the original sale. */
export class ReturnLineNotFoundError extends Error {}
/** More returned than remains returnable on the line. */
export class ReturnAllowanceExceededError extends Error {}
/** Unknown reason code, or the reason "other" without a note. */
export class ReturnReasonInvalidError extends Error {}
/** The exchange's return id or its new sale's checkout id was already used outside this exchange. */
export class ExchangeIdConflictError extends Error {}
/** No such parked basket on this till. */
export class DraftNotFoundError extends Error {}
/** The parked basket was already converted or discarded. */
export class DraftClosedError extends Error {}

// Shifts

export class ShiftAlreadyOpenError extends Error {}
export class NoOpenShiftError extends Error {}

// Customers, suppliers, credit and promotions

export class UnknownCustomerError extends Error {}
export class UnknownSupplierError extends Error {}
export class CustomerInactiveError extends Error {}
export class CustomerRequiredForCreditError extends Error {}
export class NoCreditCeilingError extends Error {}
/** The credit sale would take the customer's balance above the ceiling. */
export class CreditCeilingExceededError extends Error {}
export class AdjustmentReasonRequiredError extends Error {}

export class PromotionCentralReadOnlyError extends Error {
  readonly promotionId: string;

  constructor(promotionId: string) {
    super(`promotion ${promotionId} is managed centrally (owner dashboard) and is read-only on this till`);
    this.promotionId = promotionId;
  }
}

// Locale

/** The currency is fixed once documents were posted. */
export class CurrencyImmutableError extends Error {}
/** A till that already posted documents cannot take another country. */
export class CountryImmutableError extends Error {}
/** Not a known IANA time zone. */
export class InvalidTimeZoneError extends Error {}
