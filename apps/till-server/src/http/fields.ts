import { asText, isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { HttpError } from './http-error.ts';

/**
 * The fields of a request. Only their presence and shape are looked at here: amounts, quantities and dates stay
 * text, which the engine reads exactly and judges.
 */

/** A required text; a number is taken as its text. `name` is how the refusal calls the field. */
export function str(value: unknown, name: string): string {
  if (isEmpty(value)) throw new HttpError(400, 'missing_field', `${name} is required`);
  if (typeof value === 'string' || typeof value === 'number') return String(value);
  throw badField(`${name} must be a string`);
}

/** Several required texts of a body, read in the order in which they are named. */
export function required<Name extends string>(body: JsonRecord, ...names: Name[]): Record<Name, string> {
  return Object.fromEntries(names.map((name) => [name, str(body[name], name)])) as Record<Name, string>;
}

/** A text that may be missing: then it is undefined, and so are null and the empty text. */
export function opt(value: unknown): string | undefined {
  return isEmpty(value) ? undefined : asText(value);
}

/** The same where false and 0 mean nothing too. */
export function textIfSet(value: unknown): string | undefined {
  return isSet(value) ? opt(value) : undefined;
}

/** A field of an edit: undefined leaves what is stored, null (sent as null or as an empty text) clears it. */
export function edited(value: unknown): string | null | undefined {
  return value === undefined ? undefined : (opt(value) ?? null);
}

/** The text form of a value, empty when there is none: for what the engine judges altogether. */
export function textOf(value: unknown): string {
  return opt(value) ?? '';
}

/** The same for an amount, rate or percentage, which people also type with a comma. */
export function decimalOf(value: unknown): string {
  return textOf(value).replace(',', '.');
}

/** A number, null when the field is empty. What reads as none becomes NaN, which the engine refuses. */
export function numberOf(value: unknown): number | null {
  const text = opt(value);
  return text === undefined ? null : Number(text);
}

/** Sent at all: an empty text is there too. */
export function isPresent(value: unknown): boolean {
  return value !== undefined && value !== null;
}

/** Something that is asked for: neither empty nor false nor 0. */
export function isSet(value: unknown): boolean {
  return !isEmpty(value) && value !== false && value !== 0;
}

/** A record inside the body. Anything else reads as one without fields, so that the first required one is missed. */
export function recordOf(value: unknown): JsonRecord {
  return isRecord(value) ? value : {};
}

export function badField(message: string): HttpError {
  return new HttpError(400, 'bad_field', message);
}

function isEmpty(value: unknown): boolean {
  return !isPresent(value) || value === '';
}
