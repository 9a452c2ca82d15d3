import { Fixed } from '@kavru/decimal/fixed';
import { RECIPE_NOTE_MAX } from '@kavru/domain/input-limits';
import { type JsonRecord, membersOf } from '@kavru/domain/json-values';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { daysBetween, isCalendarDate } from '@kavru/domain/time/local-time';
import { PeriodInvalidError, RecipeRequestConflictError } from './errors.ts';

// What the requests of this floor have in common. Lengths count UTF-16 units, as the fields of the forms do.

const ID_MAX = 64;
export const BAD_REQUEST_ID = `requestId must be a non-empty id of at most ${ID_MAX} characters`;

/** An id that the screen made up. It is used as it came, untrimmed. */
export function isId(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '' && value.length <= ID_MAX;
}

/** A label or name without the blanks around it; null when it is no text or too long. */
export function trimmedText(value: unknown, maxLength: number): string | null {
  return typeof value === 'string' && value.trim().length <= maxLength ? value.trim() : null;
}

// Numbers

/** Twelve digits before the point: more is a code that was scanned into the field. */
const DECIMAL = /^[0-9]{1,12}(?:\.([0-9]{1,60}))?$/;

/** A number without a sign, with the decimals that were typed; null for anything else. */
export function decimalInput(value: unknown): Fixed | null {
  const typed = typeof value === 'string' ? DECIMAL.exec(value.trim()) : null;
  return typed && Fixed.fromString(typed[0], typed[1]?.length ?? 0);
}

/** Never rounded: a decimal too many is refused, a zero as well. */
export function exactInput(value: unknown, scale: number): Fixed | null {
  const number = decimalInput(value);
  return number && number.scale <= scale ? number.rescale(scale) : null;
}

/** A quantity or factor above zero with three decimals at most; null for anything else. */
export function positiveInput(value: unknown, max?: Fixed): Fixed | null {
  const quantity = exactInput(value, QUANTITY_SCALE);
  if (!quantity || quantity.isZero()) return null;
  return max && quantity.cmp(max) > 0 ? null : quantity;
}

// Lists

/** Null unless it is a list of `min` to `max` entries. An entry that is no record reads as one without fields. */
export function entriesOf(list: unknown, min: number, max: number): JsonRecord[] | null {
  if (!Array.isArray(list) || list.length < min || list.length > max) return null;
  return list.map(membersOf);
}

/** The texts that the entries carry under these names, before anything is known of them. */
export function idsIn(entries: readonly JsonRecord[], ...names: string[]): string[] {
  return entries.flatMap((entry) => names.map((name) => entry[name])).filter((id) => typeof id === 'string');
}

// Repeated requests

/** A list as it enters a request's hash: these fields as they came, so that "1.5" and "1.50" are two requests. */
export function asReceived(list: unknown, ...names: string[]): JsonRecord[] | null {
  const fieldsOf = (entry: JsonRecord) =>
    Object.fromEntries(names.map((name) => [name, entry[name] ?? null]));
  return entriesOf(list, 0, Number.POSITIVE_INFINITY)?.map(fieldsOf) ?? null;
}

/** A recipe or formula remembers the request of its last change, and no earlier one. */
export interface LastRequest {
  lastRequestId: string | null;
  lastRequestHash: string | null;
}

export function repeatsLastRequest(last: LastRequest | undefined, requestId: string, hash: string): boolean {
  if (last?.lastRequestId !== requestId) return false;
  if (last.lastRequestHash !== hash) throw new RecipeRequestConflictError(requestId);
  return true;
}

// Notes and periods

export function cleanNote(value: unknown, Refusal: new (message: string) => Error): string | null {
  if (value == null) return null;
  if (typeof value !== 'string') throw new Refusal('the note must be text');
  const note = trimmedText(value, RECIPE_NOTE_MAX);
  if (note === null) throw new Refusal(`the note is limited to ${RECIPE_NOTE_MAX} characters`);
  return note || null;
}

const PERIOD_DAYS_MAX = 366;

/** Business dates, both included. */
export function checkPeriod(from: string, to: string): void {
  if (![from, to].every((day) => typeof day === 'string' && isCalendarDate(day))) {
    throw new PeriodInvalidError('from and to must be dates YYYY-MM-DD');
  }
  if (from > to) throw new PeriodInvalidError('from must not be after to');
  if (daysBetween(from, to) >= PERIOD_DAYS_MAX) {
    throw new PeriodInvalidError(`a period spans at most ${PERIOD_DAYS_MAX} days`);
  }
}
