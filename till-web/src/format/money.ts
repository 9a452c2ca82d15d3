import type { Language } from '@kavru/domain/country-packs';
import {
  currencySymbol,
  groupThousands,
  isZeroAmount,
  MINUS_SIGN,
  moneyScale,
  NARROW_NBSP,
} from '@kavru/domain/money';
import { formatScaled, parseScaled, trimDecimal } from './exact-numbers.ts';

/** What stands where there is no amount. */
export const NO_AMOUNT = '—';

/** With a digit before or after the separator. */
const TYPED_DECIMAL = /^-?(?=.?[0-9])[0-9]*(?:[.,][0-9]*)?$/;

let displayScale = 2;

/** How many decimals amounts show from now on: those of the signed-in shop's currency. */
export function setMoneyScale(scale: number): void {
  displayScale = scale;
}

export function defaultMoneyScale(currency: string): number {
  return moneyScale(currency);
}

/** An amount or rate as every screen shows it, in every language: "1 234 567,50". Surplus decimals are cut. */
export function formatDecimal(text: string | null | undefined, scale = displayScale): string {
  if (!text) return NO_AMOUNT;
  const [whole = '', fraction = ''] = text.replace('-', '').split('.');
  const decimals = scale > 0 ? `,${fraction.padEnd(scale, '0').slice(0, scale)}` : '';
  return `${text.startsWith('-') ? MINUS_SIGN : ''}${groupThousands(whole, NARROW_NBSP)}${decimals}`;
}

/** What one unit costs may be finer than any amount: "1850.0000" is "1 850,00", and "916.6667" stays "916,6667". */
export function formatPerUnit(amount: string): string {
  const [, fraction = ''] = trimDecimal(amount).split('.');
  return formatDecimal(amount, Math.max(displayScale, fraction.length));
}

/** A difference: what is gained has its sign too. */
export function formatSignedMoney(text: string): string {
  return text.trim().startsWith('-') ? formatDecimal(text) : `+${formatDecimal(text)}`;
}

/** A number with the decimals that it came with: "2.50" as "2,50". */
export function withComma(decimal: string): string {
  return decimal.replace('.', ',');
}

export function formatPercent(percent: string | null): string {
  return percent === null ? NO_AMOUNT : `${withComma(percent)} %`;
}

/** "1.500" as "1,5". */
export function formatQuantity(text: string): string {
  return withComma(trimDecimal(text)).replace(/^-/, MINUS_SIGN);
}

/** An amount in the conventions of a language, with its currency unless told otherwise. Zero has no sign. */
export function formatAmount(
  amount: string | null | undefined,
  currency: string,
  language: Language,
  withSymbol = true,
): string {
  const given = amount?.trim();
  if (!given) return NO_AMOUNT;
  const scale = moneyScale(currency);
  const english = language === 'en';
  const [whole = '', fraction = ''] = given.replace(/^-/, '').split('.');
  const digits = groupThousands(whole.replace(/^0+(?=.)/, '') || '0', english ? ',' : NARROW_NBSP);
  const decimals = scale > 0 ? `${english ? '.' : ','}${fraction.padEnd(scale, '0').slice(0, scale)}` : '';
  const sign = given.startsWith('-') && /[1-9]/.test(digits + decimals) ? MINUS_SIGN : '';
  return `${sign}${digits}${decimals}${withSymbol ? ` ${currencySymbolIn(currency, language)}` : ''}`;
}

export function currencySymbolIn(currency: string, language: Language): string {
  return language === 'en' ? currency : currencySymbol(currency);
}

export function isZeroDecimal(value: unknown): boolean {
  return typeof value === 'string' && isZeroAmount(value.trim());
}

/** A decimal text as whole minor units, surplus decimals cut. Typed text is checked with `isDecimalInput` first. */
export function toMinorUnits(text: string, scale = 2): bigint {
  if (!TYPED_DECIMAL.test(text.trim())) throw new Error(`not a decimal: ${text}`);
  return parseScaled(normalizeDecimalInput(text), scale);
}

export function fromMinorUnits(units: bigint, scale = 2): string {
  return formatScaled(units, scale);
}

/** Whether somebody typed a number without a sign and with at most so many decimals. "5," is on its way to "5,50". */
export function isDecimalInput(text: string, decimals = 2): boolean {
  const parts = /^[0-9]+(?:[.,]([0-9]*))?$/.exec(text.trim());
  return parts !== null && (parts[1] ?? '').length <= decimals;
}

function normalizeDecimalInput(text: string): string {
  return text.trim().replace(',', '.');
}

/** What a typed number is sent as: "12,5" as "12.5", and "12," as "12", since the engine takes no lone point. */
export function decimalToSend(text: string): string {
  return normalizeDecimalInput(text).replace(/\.$/, '');
}

/**
 * What a field is filled with: "500.00" as "500". With its zeros an untouched amount would be refused in a
 * currency without decimals.
 */
export function decimalForField(text: string | null | undefined): string {
  return withComma(trimDecimal(text ?? ''));
}

/** A typed amount above zero in minor units, or `null` for anything else. */
export function positiveMinorUnits(text: string, scale: number): bigint | null {
  const typed = normalizeDecimalInput(text);
  if (!isDecimalInput(typed, scale)) return null;
  const units = toMinorUnits(typed, scale);
  return units > 0n ? units : null;
}
