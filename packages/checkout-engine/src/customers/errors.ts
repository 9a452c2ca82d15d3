export class UnknownCustomerError extends Error {}
export class UnknownSupplierError extends Error {}
export class CustomerInactiveError extends Error {}
export class AdjustmentReasonRequiredError extends Error {}

/** A phone number is kept only while the customer's consent to be called is on record. */
export class ContactConsentRequiredError extends Error {}

/** The customer's identity was removed for good: nothing gives it back. */
export class CustomerAnonymizedError extends Error {}

/** Who removes the identity of a customer with a balance has to say why the balance stays. */
export class AnonymizationReasonRequiredError extends Error {}
