/** A returned line is not a line of the original sale. */
export class ReturnLineNotFoundError extends Error {}
/** More returned than remains returnable on the line. */
export class ReturnAllowanceExceededError extends Error {}
/** Unknown reason code, or the reason "other" without a note. */
export class ReturnReasonInvalidError extends Error {}
/** The exchange's return id or its new sale's checkout id was already used outside this exchange. */
export class ExchangeIdConflictError extends Error {}
