/** A JSON object whose members are not known yet. */
export type JsonRecord = Record<string, unknown>;

/** Whether a value that came from outside is an object with members, and no list. */
export function isRecord(value: unknown): value is JsonRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function isWholeNumber(value: unknown, min: number, max: number): value is number {
  return Number.isInteger(value) && Number(value) >= min && Number(value) <= max;
}
