import { asText } from '@kavru/domain/json-values';
import type { Reader, Sent } from './declared-fields.ts';
import { HttpError } from './http-error.ts';

// The readers of a request's fields. Only presence and shape are looked at here: amounts, quantities and dates stay
// text, which the engine reads exactly and judges.

type Maybe<Wire> = Wire | null | undefined;

// Texts

/** A number is taken as its text. */
export function requiredText(value: Sent<string>, name: string): string {
  if (isEmpty(value)) throw new HttpError(400, 'missing_field', `${name} is required`);
  if (typeof value === 'string' || typeof value === 'number') return String(value);
  throw badField(`${name} must be a string`);
}

/** A text that may be missing: then it is undefined, and so are null and the empty text. */
export function optionalText(value: Sent<Maybe<string>>): string | undefined {
  return isEmpty(value) ? undefined : asText(value);
}

/** A text that may be missing: then it is null. */
export function textOrNull(value: Sent<Maybe<string>>): string | null {
  return optionalText(value) ?? null;
}

/** `optionalText` where false and 0 mean nothing too. */
export function textIfSet(value: Sent<Maybe<string>>): string | undefined {
  return isSet(value) ? optionalText(value) : undefined;
}

/** A text as it came, also an empty one. What is no text is not there. */
export function textAsSent(value: Sent<Maybe<string>>): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** Blanks, and what is no text, count as nothing. */
export function filledOrNull(value: Sent<Maybe<string>>): string | null {
  return typeof value === 'string' && value.trim() !== '' ? value : null;
}

/** A field of an edit: undefined leaves what is stored, null (sent as null or as an empty text) clears it. */
export function edited(value: Sent<Maybe<string>>): string | null | undefined {
  return value === undefined ? undefined : textOrNull(value);
}

/** The text form of a value, empty when there is none: for what the engine judges altogether. */
export function textOf(value: Sent<Maybe<string>>): string {
  return optionalText(value) ?? '';
}

/** `textOf` an amount, rate or percentage, which people also type with a comma. */
export function decimalOf(value: Sent<Maybe<string>>): string {
  return textOf(value).replace(',', '.');
}

export function decimalOrNull(value: Sent<Maybe<string>>): string | null {
  return decimalOf(value) || null;
}

// Numbers

/** Null when the field is empty. What reads as no number becomes NaN, which the engine refuses. */
export function numberOf(value: Sent<Maybe<number | string>>): number | null {
  const text = optionalText(value);
  return text === undefined ? null : Number(text);
}

/** A number, or `usual` when none is sent, such as the limit of a list. An empty text is 0. */
export function numberOr(usual: number): Reader<Maybe<number | string>, number> {
  return (value) => (isPresent(value) ? Number(asText(value)) : usual);
}

export function wholeNumber(value: Sent<number | string>, name: string): number {
  const number = typeof value === 'number' ? value : Number(requiredText(value, name));
  if (!Number.isInteger(number)) throw badField(`${name} must be a whole number`);
  return number;
}

/** A whole number, and never the text of one. */
export function integer(value: Sent<number>, name: string): number {
  if (typeof value === 'number' && Number.isInteger(value)) return value;
  throw badField(`${name} must be a whole number`);
}

// Yes or no, and choices

export function requiredFlag(value: Sent<boolean>, name: string): boolean {
  if (typeof value === 'boolean') return value;
  throw badField(`${name} must be true or false`);
}

export function offUnlessTrue(value: Sent<boolean | undefined>): boolean {
  return value === true;
}

export function onUnlessFalse(value: Sent<boolean | undefined>): boolean {
  return value !== false;
}

/** A switch in a query, which is on as "1". */
export function queryFlag(value: Sent<'1' | undefined>): boolean {
  return value === '1';
}

/** Refuses anything else with "kind must be a, b or c". */
export function oneOf<const Choice extends string>(...choices: Choice[]): Reader<Choice, Choice> {
  return (value, name) => {
    const choice = choices.find((known) => known === value);
    if (choice !== undefined) return choice;
    throw badField(`${name} must be ${choices.slice(0, -1).join(', ')} or ${choices.at(-1)}`);
  };
}

// Any kind of field

/** Undefined for a field that is missing or null; anything else is for `reader`. */
export function optional<Wire, Value>(reader: Reader<Wire, Value>): Reader<Maybe<Wire>, Value | undefined> {
  return (value, name) => (isPresent(value) ? reader(value, name) : undefined);
}

/** The field may be left out; null is a value like any other, and for `reader` to refuse. */
export function whenSent<Wire, Value>(
  reader: Reader<Wire, Value>,
): Reader<Wire | undefined, Value | undefined> {
  return (value, name) => (value === undefined ? undefined : reader(value, name));
}

/** Goes on unchecked, and may be anything at run time. Only for what the engine checks altogether, its type too. */
export function judgedByEngine<Wire>(): Reader<Wire, Wire> {
  return (value) => value as Wire;
}

// For readers and parsers of an area's own

/** Sent at all: an empty text is there too. */
export function isPresent(value: unknown): boolean {
  return value !== undefined && value !== null;
}

/** Something that is asked for: neither empty nor false nor 0. */
export function isSet(value: unknown): boolean {
  return !isEmpty(value) && value !== false && value !== 0;
}

export function badField(message: string): HttpError {
  return new HttpError(400, 'bad_field', message);
}

function isEmpty(value: unknown): boolean {
  return !isPresent(value) || value === '';
}
