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
