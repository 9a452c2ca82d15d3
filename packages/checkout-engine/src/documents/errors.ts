/** A document, or a sale that it is to cover. */
export class SalesDocumentNotFoundError extends Error {}
export class SaleAlreadyInvoicedError extends Error {}
export class SalesDocumentStateError extends Error {}
