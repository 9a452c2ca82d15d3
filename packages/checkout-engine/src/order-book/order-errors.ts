export class CafeOrderNotFoundError extends Error {
  readonly orderId: string;

  constructor(orderId: string) {
    super(`café order ${orderId} not found`);
    this.orderId = orderId;
  }
}

export class CafeOrderNotOpenError extends Error {
  readonly orderId: string;
  readonly status: string;

  constructor(orderId: string, status: string) {
    super(`café order ${orderId} is ${status}, not open`);
    this.orderId = orderId;
    this.status = status;
  }
}

export type PriceChange = 'unit_price' | 'tax' | 'combo_share' | 'total';

/** The prices that an open order was sent with can no longer be charged. */
export class CafeOrderPriceChangedError extends Error {
  readonly orderId: string;
  readonly reason: PriceChange;
  /** Counted from 0; null when no single line is to blame. */
  readonly lineIndex: number | null;

  constructor(orderId: string, reason: PriceChange, lineIndex: number | null = null) {
    const change =
      reason === 'tax'
        ? `the tax of line ${(lineIndex ?? 0) + 1} changed since the order was sent`
        : `the frozen price snapshot does not reproduce its total (${reason})`;
    super(`café order ${orderId}: ${change} — revise the order before payment`);
    this.orderId = orderId;
    this.reason = reason;
    this.lineIndex = lineIndex;
  }
}

/** A sale that paid a café order is refunded from the order, never through a plain return. */
export class CafeSaleUseCafeRefundError extends Error {
  readonly saleId: string;
  readonly orderId: string;

  constructor(saleId: string, orderId: string) {
    super(
      `sale ${saleId} belongs to café order ${orderId}: refund it from the order (Commandes › Payées › Rembourser)`,
    );
    this.saleId = saleId;
    this.orderId = orderId;
  }
}

export class IdempotencyKeyReusedError extends Error {
  readonly requestId: string;

  constructor(requestId: string) {
    super(`request id ${requestId} was already used for a different request`);
    this.requestId = requestId;
  }
}

export class CafeOrderLineMoneyForbiddenError extends Error {
  readonly lineIndex: number;

  constructor(lineIndex: number) {
    super(
      `line ${lineIndex + 1}: an open café order line cannot carry a discount, a price override or a lot — ` +
        'adjust at payment with the basket discount',
    );
    this.lineIndex = lineIndex;
  }
}

/** Somebody else changed the order since this till read it. */
export class CafeOrderRevisionConflictError extends Error {
  readonly orderId: string;
  readonly currentRevision: number;
  readonly baseRevision: number;

  constructor(orderId: string, currentRevision: number, baseRevision: number) {
    super(`café order ${orderId} is at revision ${currentRevision}, not ${baseRevision} — reload it`);
    this.orderId = orderId;
    this.currentRevision = currentRevision;
    this.baseRevision = baseRevision;
  }
}

export class CafeOrderOtherTillError extends Error {
  readonly orderId: string;
  readonly holderPrefix: string | null;

  constructor(orderId: string, holderPrefix: string | null) {
    super(`café order ${orderId} is held by another till${holderPrefix ? ` (${holderPrefix})` : ''}`);
    this.orderId = orderId;
    this.holderPrefix = holderPrefix;
  }
}

export class CafeOrderLinesNotAllowedError extends Error {
  constructor() {
    super("paying an open café order takes no lines: they come from the order's revision");
  }
}

export class CafeLineIdUnknownError extends Error {
  readonly cafeLineId: string;

  constructor(cafeLineId: string) {
    super(`cafeLineId ${cafeLineId} is not a line of this order`);
    this.cafeLineId = cafeLineId;
  }
}

export class CafeOrderGuestsPayingError extends Error {
  readonly orderId: string;

  constructor(orderId: string) {
    super(`guests have paid a part of café order ${orderId}`);
    this.orderId = orderId;
  }
}

export class CafeOrderNoChangeError extends Error {
  readonly orderId: string;

  constructor(orderId: string) {
    super(`café order ${orderId}: nothing changed`);
    this.orderId = orderId;
  }
}

export class CafeOrderReasonRequiredError extends Error {
  constructor() {
    super('cancelling a café order needs a reason');
  }
}

export class CompedLineChangedError extends Error {
  readonly cafeLineId: string;

  constructor(cafeLineId: string) {
    super(`line ${cafeLineId} is « offert »: cancel the comp before changing it`);
    this.cafeLineId = cafeLineId;
  }
}

// Orders that are paid

export type PaidChange = 'lines' | 'product' | 'quantity' | 'combo' | 'delta';

function paidChangeText(reason: PaidChange, lineIndex: number | null): string {
  if (reason === 'lines') return 'adding or removing lines';
  const line = `line ${(lineIndex ?? 0) + 1}`;
  return reason === 'delta' ? `the options of ${line} change its price` : `changing the ${reason} of ${line}`;
}

export class CafeOrderPaidChangeNeedsRefundError extends Error {
  readonly orderId: string;
  readonly reason: PaidChange;
  readonly lineIndex: number | null;

  constructor(orderId: string, reason: PaidChange, lineIndex: number | null = null) {
    super(
      `café order ${orderId} is paid: ${paidChangeText(reason, lineIndex)} needs a refund (or a new order)`,
    );
    this.orderId = orderId;
    this.reason = reason;
    this.lineIndex = lineIndex;
  }
}

export class CafeOrderNotPaidError extends Error {
  readonly orderId: string;
  readonly status: string;

  constructor(orderId: string, status: string) {
    const advice = status === 'open' ? 'cancel it instead' : 'nothing is left to refund';
    super(`café order ${orderId} is ${status}, not paid — ${advice}`);
    this.orderId = orderId;
    this.status = status;
  }
}

const ADDITION_REFUSALS = {
  not_paid: 'is not paid: add items to an open order with « Modifier », a cancelled order takes none',
  other_register: 'was taken on another register: add the items there',
  other_day: 'was paid on another business day: open a new order',
};

export class CafeOrderAdditionRefusedError extends Error {
  readonly orderId: string;
  readonly reason: keyof typeof ADDITION_REFUSALS;

  constructor(orderId: string, reason: keyof typeof ADDITION_REFUSALS) {
    super(`café order ${orderId} ${ADDITION_REFUSALS[reason]}`);
    this.orderId = orderId;
    this.reason = reason;
  }
}

export class CafeRefundSaleRequiredError extends Error {
  readonly orderId: string;

  constructor(orderId: string) {
    super(`café order ${orderId} was paid in several sales: refund one sale at a time (saleId)`);
    this.orderId = orderId;
  }
}

export class CafeOrderSaleUnknownError extends Error {
  readonly orderId: string;
  readonly saleId: string;

  constructor(orderId: string, saleId: string) {
    super(`sale ${saleId} is not a sale of café order ${orderId}`);
    this.orderId = orderId;
    this.saleId = saleId;
  }
}
