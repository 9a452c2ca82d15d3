import type { JsonRecord } from '@kavru/domain/json-values';

/** A list of the cloud's answer. Its entries are read by whoever applies them. */
export function listIn(answer: JsonRecord, name: string, absent?: readonly unknown[]): readonly unknown[] {
  const value = answer[name] ?? absent;
  if (!Array.isArray(value)) throw new TypeError(`malformed answer of the cloud: ${name} is no list`);
  return value;
}

export function wholeNumberIn(answer: JsonRecord, name: string): number {
  const value = answer[name];
  if (!Number.isSafeInteger(value)) {
    throw new TypeError(`malformed answer of the cloud: ${name} is no whole number`);
  }
  return Number(value);
}
