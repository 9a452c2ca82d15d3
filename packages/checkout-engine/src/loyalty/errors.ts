// Why a payment with points is refused.

export class LoyaltyRedeemDisabledError extends Error {}
/** Points are somebody's: the sale has to say whose. */
export class LoyaltyCustomerRequiredError extends Error {}

/** More of one sale than the shop lets a customer pay with points. */
export class LoyaltyRedeemCapExceededError extends Error {
  readonly cap: string;

  constructor(cap: string, amount: string) {
    super(`at most ${cap} MAD of a sale may be paid with points, got ${amount}`);
    this.cap = cap;
  }
}

export class LoyaltyRedeemBelowMinimumError extends Error {
  readonly minimum: number;
  readonly points: number;

  constructor(minimum: number, points: number) {
    super(`a redemption spends at least ${minimum} points, this one ${points}`);
    this.minimum = minimum;
    this.points = points;
  }
}

/** The customer does not have the points, or this till does not have them to spend. */
export class LoyaltyPointsInsufficientError extends Error {
  readonly spendable: number;
  readonly needed: number;
  readonly shared: boolean;

  constructor(payment: {
    amount: string;
    customerId: string;
    spendable: number;
    needed: number;
    shared: boolean;
  }) {
    const { amount, customerId, spendable, needed, shared } = payment;
    const reason = shared
      ? `this till's share of customer ${customerId}'s points is ${spendable} (the points are shared between tills)`
      : `customer ${customerId} has ${spendable}`;
    super(`paying ${amount} spends ${needed} points; ${reason}`);
    this.spendable = spendable;
    this.needed = needed;
    this.shared = shared;
  }
}
