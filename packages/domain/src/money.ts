import { Fixed } from '@kavru/decimal/fixed';

/** Scale of the default currency, for functions that take the money scale as an option. */
export const MAD_SCALE = 2;

const SCALES: ReadonlyMap<string, number> = new Map([
  ['MAD', MAD_SCALE],
  ['XOF', 0],
  ['XAF', 0],
]);

const SYMBOLS: ReadonlyMap<string, string> = new Map([
  ['MAD', 'DH'],
  ['XOF', 'F CFA'],
  ['XAF', 'F CFA'],
]);

/** Separates groups of three digits in French. */
export const NARROW_NBSP = '\u202f';
/** Marks negative amounts on display, where a hyphen could be overlooked or wrapped. */
export const MINUS_SIGN = '\u2212';

/** How many decimals an amount of this currency has. */
export function moneyScale(currency: string): number {
  return SCALES.get(currency) ?? 2;
}

export function currencySymbol(currency: string): string {
  return SYMBOLS.get(currency) ?? currency;
}

const PLAIN_AMOUNT = /^[0-9]{1,9}(?:\.[0-9]{1,2})?$/;

/** How forms and the cloud write amounts: without a sign and with two decimals at most, whatever the currency. */
export function isPlainAmount(value: unknown): value is string {
  return typeof value === 'string' && PLAIN_AMOUNT.test(value);
}

/** What an option changes in a price: a plain amount, or a reduction by one. */
export function isPriceDelta(value: unknown): value is string {
  return typeof value === 'string' && isPlainAmount(value.replace(/^-/, ''));
}

/**
 * The strict reader, for amounts that a request brings: more decimals than the currency has are refused,
 * zeros included. With a scale in hand instead of a currency, `Fixed.fromString` does the same.
 */
export function money(literal: string, currency: string): Fixed {
  return Fixed.fromString(literal, moneyScale(currency));
}

/**
 * Reads money from the store: a price, a limit, a posted amount. It may have been written when the shop used a currency
 * with more decimals: "500.00" becomes 500 where there are none, and "12.50" rounds half up to 13. It is never refused
 * for its decimals, since one row that cannot be read would lock its shift or its page for ever.
 */
export function storedAmount(text: string, scale: number): Fixed {
  return asWritten(text).rescale(scale, 'HALF_UP');
}

/**
 * Reads an amount from a sender that writes two decimals in every currency, such as a scale's label. Surplus zeros
 * vanish; any other surplus decimal is refused. Never for what is stored.
 */
export function paddedAmount(text: string, scale: number): Fixed {
  const written = asWritten(text);
  const amount = written.rescale(scale, 'DOWN');
  // The strict reader refuses the text with the message that callers know.
  return amount.rescale(written.scale).eq(written) ? amount : Fixed.fromString(text, scale);
}

/** The stored number with all the decimals that stand in the text. */
function asWritten(text: string): Fixed {
  const point = text.indexOf('.');
  return Fixed.fromString(text, point === -1 ? 0 : text.length - point - 1);
}

export interface MoneyFormat {
  currency: string;
  /** "en" shows English conventions, every other language French ones. */
  lang?: string | undefined;
  /** `false` leaves the currency out. */
  symbol?: boolean | undefined;
}

/** An amount as a person reads it: "−1 234 567,50 DH" or "−1,234,567.50 MAD". */
export function formatMoney(amount: string, { currency, lang, symbol = true }: MoneyFormat): string {
  const english = lang === 'en';
  const value = storedAmount(amount, moneyScale(currency));
  const text = value.toString();
  const [integer = '', fraction] = (value.isNegative() ? text.slice(1) : text).split('.');
  const grouped = groupThousands(integer, english ? ',' : NARROW_NBSP);
  const decimals = fraction === undefined ? '' : `${english ? '.' : ','}${fraction}`;
  const number = `${value.isNegative() ? MINUS_SIGN : ''}${grouped}${decimals}`;
  if (!symbol) return number;
  return `${number} ${english ? currency : currencySymbol(currency)}`;
}

export function groupThousands(digits: string, separator: string): string {
  return digits.replace(/\B(?=(?:[0-9]{3})+$)/g, separator);
}

/** Whether a decimal text says nothing but zero, at whatever scale. */
export function isZeroAmount(value: string): boolean {
  return /^-?0+(?:\.0+)?$/.test(value);
}
