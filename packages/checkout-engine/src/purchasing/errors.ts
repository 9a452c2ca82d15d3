/** An order, order line, receipt or invoice is missing, another tenant's, or not where the request puts it. */
export class PurchasingNotFoundError extends Error {}
export class PurchaseOrderStateError extends Error {}
/** More arrives on an order line than is still expected, and nobody says why. */
export class OverReceiptReasonRequiredError extends Error {}
export class ReceiptAlreadyInvoicedError extends Error {}
/** The supplier's own invoice number is recorded already. */
export class SupplierReferenceTakenError extends Error {}
export class SupplierReturnExceedsReceiptError extends Error {}
/** An id that the caller or the cloud chose belongs to another tenant. */
export class PurchasingIdConflictError extends Error {}
export class CashPaymentNeedsOpenShiftError extends Error {}
export class PaymentReferenceRequiredError extends Error {}
/** Neither the request nor any document says what the goods cost. */
export class UnitCostMissingError extends RangeError {
  readonly reason = 'unit_cost_missing';
}
