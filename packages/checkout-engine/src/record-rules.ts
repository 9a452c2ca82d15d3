import { isRecord, isWholeNumber } from '@kavru/domain/json-values';

// What another till sends is described field by field, and judged before anything reads it.

export type Rule<Value> = (value: unknown) => value is Value;
export type Fields = Readonly<Record<string, Rule<unknown>>>;
export type RecordOf<Of extends Fields> = {
  -readonly [Name in keyof Of]: Of[Name] extends Rule<infer Value> ? Value : never;
};

export const isText = (value: unknown): value is string => typeof value === 'string';

export const orNull =
  <Value>(rule: Rule<Value>): Rule<Value | null> =>
  (value): value is Value | null =>
    value === null || rule(value);

export const oneOf =
  <const Value>(values: readonly Value[]): Rule<Value> =>
  (value): value is Value =>
    values.some((allowed) => allowed === value);

export const matching =
  (pattern: RegExp): Rule<string> =>
  (value): value is string =>
    typeof value === 'string' && pattern.test(value);

export const whole =
  (min: number, max: number): Rule<number> =>
  (value): value is number =>
    isWholeNumber(value, min, max);

/** Counted as people count: an emoji is one. */
export const text =
  (most: number): Rule<string> =>
  (value): value is string =>
    typeof value === 'string' && value.length <= 2 * most && [...value].length <= most;

/** A text from which `read` gets its value, and does not throw. */
export const readableBy =
  (read: (text: string) => unknown): Rule<string> =>
  (value): value is string => {
    try {
      return typeof value === 'string' && read(value) !== undefined;
    } catch {
      return false;
    }
  };

export const listOf =
  <Entry>(rule: Rule<Entry>): Rule<Entry[]> =>
  (value): value is Entry[] =>
    Array.isArray(value) && value.every(rule);

/** An absent member counts as null. */
export function recordOf<Of extends Fields>(fields: Of): Rule<RecordOf<Of>> {
  const rules = Object.entries(fields);
  return (value): value is RecordOf<Of> =>
    isRecord(value) && rules.every(([name, rule]) => rule(value[name] ?? null));
}
