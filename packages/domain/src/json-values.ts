/** A JSON object whose members are not known yet. */
export type JsonRecord = Record<string, unknown>;

/** Whether a value that came from outside is an object with members, and no list. */
export function isRecord(value: unknown): value is JsonRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The members of a value that should be an object; none when it is anything else. */
export function membersOf(value: unknown): JsonRecord {
  return isRecord(value) ? value : {};
}

/** What a JSON text holds; null when there is no text, or one that cannot be read. */
export function jsonOrNull(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/** The objects among the entries of a value that should be a list. */
export function recordsIn(value: unknown): JsonRecord[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

/** The value if it is a text, even an empty one. */
export function stringOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

export function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

export function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((entry) => typeof entry === 'string');
}

export function isWholeNumber(value: unknown, min: number, max: number): value is number {
  return Number.isInteger(value) && Number(value) >= min && Number(value) <= max;
}

/** The texts of a list that is stored as JSON; null when what is stored cannot be read as a list. */
export function storedTexts(json: string): string[] | null {
  const value = jsonOrNull(json);
  return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : null;
}

/** Any value as its text. An object would be asked for it by a member that came with the value too. */
export function asText(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
