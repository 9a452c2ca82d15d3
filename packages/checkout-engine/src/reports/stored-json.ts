import { Fixed } from '@kavru/decimal/fixed';
import { isRecord, type JsonRecord } from '@kavru/domain/json-values';

// One damaged text must not cost the owner a whole report. These readers give null for it, and the report counts it.

export function storedJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/** The members of a value; none when it is no object. */
export function membersOf(value: unknown): JsonRecord {
  return isRecord(value) ? value : {};
}

/** The entries of the list that a stored object holds under this name. */
export function storedList(text: string | null, name: string): JsonRecord[] | null {
  const list = membersOf(storedJson(text))[name];
  return Array.isArray(list) ? list.map(membersOf) : null;
}

export function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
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
