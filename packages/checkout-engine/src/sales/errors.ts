export class OverrideReasonRequiredError extends Error {}
export class DiscountReasonRequiredError extends Error {}
export class BasketDiscountReasonRequiredError extends Error {}
/** The tenders do not settle the amount due. */
export class TenderMismatchError extends Error {}
export class CustomerRequiredForCreditError extends Error {}
export class NoCreditCeilingError extends Error {}
/** The credit sale would take the customer's balance above the ceiling. */
export class CreditCeilingExceededError extends Error {}
export class SaleNotFoundError extends Error {}
/** No such parked basket on this till. */
export class DraftNotFoundError extends Error {}
/** The parked basket was already converted or discarded. */
export class DraftClosedError extends Error {}
