const QUANTITY = /^[0-9]{1,9}(?:\.[0-9]{1,3})?$/;
const MONEY = /^-?[0-9]{1,12}(?:\.[0-9]{1,2})?$/;
const FEED_POSITION = /^[0-9]{1,18}$/;

// The forms in which the cloud writes its numbers. Whatever has another form is left out, so that one malformed
// entry never holds up the others.

export function isCloudQuantity(value: unknown): value is string {
  return typeof value === 'string' && QUANTITY.test(value);
}

/** Two decimals may come whatever the currency: `storedAmount` reads them. */
export function isCloudMoney(value: unknown): value is string {
  return typeof value === 'string' && MONEY.test(value);
}

/** A place in one of the cloud's feeds: too many digits for a number. */
export function isFeedPosition(value: unknown): value is string {
  return typeof value === 'string' && FEED_POSITION.test(value);
}
