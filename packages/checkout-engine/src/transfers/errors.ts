export class TransferNotFoundError extends Error {}
/** The transfer's direction or status does not allow it. */
export class TransferStateError extends Error {}
/** The id that the caller chose for a transfer or a receipt is used elsewhere. */
export class TransferIdConflictError extends Error {}
export class TransferDestinationError extends Error {}
/** Only the cloud can say which till of an outlet receives what was sent to all of them. */
export class TransferRequiresCloudError extends Error {}
export class TransferDiscrepancyReasonRequiredError extends Error {}
/** The cloud took the receipt away from this till. */
export class TransferClaimReleasedError extends Error {}

export class TransferRequestNotFoundError extends Error {}
export class TransferRequestStateError extends Error {}
export class TransferRequestSourceError extends Error {}
/** A request is answered by the one till to which the cloud gave it. */
export class TransferRequestNotClaimedError extends Error {}

/** The goods are no article of this till, because another one here bears their code. */
export class TransferProductClashError extends Error {
  /** The one that bears it. */
  readonly productName: string;

  constructor(sent: string, holder: { sku: string; nameFr: string }) {
    super(`${sent}: its code already belongs to product ${holder.sku} of this till`);
    this.productName = holder.nameFr;
  }
}
