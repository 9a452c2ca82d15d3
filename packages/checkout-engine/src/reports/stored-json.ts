import { Fixed } from '@kavru/decimal/fixed';
import { type JsonRecord, jsonOrNull, membersOf } from '@kavru/domain/json-values';

// One damaged text must not cost the owner a whole report. These readers give null for it, and the report counts it.

/** The entries of the list that a stored object holds under this name. */
export function storedList(text: string | null, name: string): JsonRecord[] | null {
  const list = membersOf(jsonOrNull(text))[name];
  return Array.isArray(list) ? list.map(membersOf) : null;
}

/** Null for all but a decimal text with at most `scale` decimals. */
export function decimalOrNull(value: unknown, scale: number): Fixed | null {
  if (typeof value !== 'string') return null;
  try {
    return Fixed.fromString(value, scale);
  } catch {
    return null;
  }
}
