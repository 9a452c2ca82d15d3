/** What somebody typed for a document, trimmed; null when nothing is left. Line breaks stay. */
export function documentText(value: unknown, name: string, max: number): string | null {
  if (value === undefined || value === null) return null;
  if (typeof value !== 'string') throw new RangeError(`${name} must be text`);
  const text = value.trim();
  if (text.length > max) throw new RangeError(`${name} is at most ${max} characters`);
  return text || null;
}
