export class CafeHandoverRefusedError extends Error {
  readonly orderId: string;
  /** Ours, or the word of the till that holds the order. */
  readonly reason: string;

  constructor(orderId: string, reason: string) {
    super(`handover of café order ${orderId} refused (${reason})`);
    this.orderId = orderId;
    this.reason = reason;
  }
}

export class CafeHandoverTimeoutError extends Error {
  readonly orderId: string;
  readonly holderPrefix: string | null;

  constructor(orderId: string, holderPrefix: string | null) {
    super(`the till holding café order ${orderId} did not answer`);
    this.orderId = orderId;
    this.holderPrefix = holderPrefix;
  }
}
